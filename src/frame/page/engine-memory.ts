// The page's engine collects garbage by the size of the page's own objects. It doesn't see how much more
// the styles and layouts weigh that hang on them, and left 1.4 GB behind after two thousand notes. So it
// is made to clear up now and then: that takes some tens of milliseconds, which nobody should wait for.
import { whenHandsRest } from "./attention";

const VIEWS_BETWEEN = 100;
/** Who goes on without any rest has left so many behind that it can't wait. */
const MOST_VIEWS = 400;

/** A buffer counts as the page's own, without taking any memory while nobody writes into it. */
const BUFFER_BYTES = 16 << 20;
/** So many in a row have everything looked at, and not only what is new. */
const BUFFERS = 12;
const BUFFER_PAUSE_MS = 100;

let leftViews = 0;
let stopWaiting = () => {};

/** Call whenever a view has given way to the next one. */
export function countLeftView(): void {
  leftViews += 1;
  if (leftViews === VIEWS_BETWEEN) stopWaiting = whenHandsRest(clearUp);
  if (leftViews === MOST_VIEWS) clearUp();
}

function clearUp(): void {
  stopWaiting();
  leftViews = 0;
  forgetStyles();
  collect(BUFFERS);
}

/** What the engine has kept of earlier styles goes when a style sheet does. */
function forgetStyles(): void {
  const others = [...document.adoptedStyleSheets];
  const sheet = new CSSStyleSheet();
  sheet.replaceSync("no-such-element { color: red }");
  for (const sheets of [[...others, sheet], others]) {
    document.adoptedStyleSheets = sheets;
    // The engine looks at its sheets only when it needs them.
    document.body.getBoundingClientRect();
  }
}

function collect(times: number): void {
  if (times === 0) return;
  new ArrayBuffer(BUFFER_BYTES);
  setTimeout(collect, BUFFER_PAUSE_MS, times - 1);
}
