// On paper a note stands dark on white, whatever the window looks like.

const LIGHT = "theme-light";
let wasDark = false;

window.addEventListener("beforeprint", () => {
  wasDark = !document.body.classList.contains(LIGHT);
  document.body.classList.add(LIGHT);
});
window.addEventListener("afterprint", () => {
  if (wasDark) document.body.classList.remove(LIGHT);
});
