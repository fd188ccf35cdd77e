// Runs in a themed dialog window, whose page has no script of its own: builds the box, and tells the
// back end how high it is and which button was chosen.
import { sendMessage } from "../desktop/page/transport";
import { refuseCalmClicks } from "../frame/page/dialogs/calm-clicks";
import {
  type ConsentDialogData,
  DIALOG_WIDTH,
  type DialogMessage,
} from "../shell/common/dialog-messages";

/** A click already on its way when the box opens must hit nothing. */
const SETTLING_TIME = 700;
/** Its own font changes the height of the box. */
const FONT_TIME = 300;
/** What doesn't fit into its line goes on below the text, not below this sign. */
const POINT = "• ";

// `start` appends to `document.body` and measures the box there, so it waits until the document
// has been parsed.
document.addEventListener("DOMContentLoaded", () => void start(), { once: true });

/**
 * The order matters: colours and language are set before the box is built, the box is in the
 * document before a button gets the focus, and the height is taken last, once the font has had its
 * chance.
 */
async function start(): Promise<void> {
  const data = (await ask({ channel: "consent:init" }).catch(
    () => null,
  )) as ConsentDialogData | null;
  // A request that fails and a reply that isn't JSON both end up as null here. The answer is then
  // null instead of a button's number, and no box is built.
  if (!data) return answer(null);
  const root = document.documentElement;
  for (const [name, value] of Object.entries(data.palette)) {
    // Names in camel case become custom properties in kebab case: a key `panelEdge` sets
    // `--panel-edge`.
    root.style.setProperty(
      `--${name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)}`,
      value,
    );
  }
  if (data.language) root.lang = data.language;
  document.title = data.texts.title;
  const box = buildBox(data);
  document.body.append(box);
  // Listens on the document, so Escape works wherever the focus is. It gives the same number as a
  // click on the cancelling button.
  document.addEventListener("keydown", (event) => {
    if (event.key === "Escape") answer(data.cancelId);
  });
  // A disabled button can't take the focus. `buildButton` leaves just the default one enabled, so
  // this works without waiting for the others.
  box.querySelector<HTMLElement>("[data-default]")?.focus();
  await waitForFont();
  void ask({ channel: "consent:size", value: naturalHeight(box) });
}

function buildBox({ texts, grave, buttons, ...ids }: ConsentDialogData): HTMLElement {
  const heading = document.createElement("h1");
  heading.id = "consentHeading";
  heading.textContent = texts.message;
  const detail = buildText("consentDetail", texts.detail, grave);
  // Takes the text up to and including the first colon, so "Careful: this stays" gives "Careful:".
  // Without a colon it is undefined, and `buildText` then marks nothing.
  const [firstWord] = /^[^:]*:/.exec(texts.warning) ?? [];
  const warning = buildText("consentWarning", texts.warning, firstWord);
  const described = [detail, warning].filter(({ hidden }) => !hidden).map(({ id }) => id);

  const actions = document.createElement("div");
  actions.className = "actions";
  const choices = buttons.map((label, index) => buildButton(label, index, ids));
  const cancel = choices[ids.cancelId];
  // Each button has kept its own number in its click listener, so moving it changes no answer.
  // With "Remove", "Keep" and `cancelId` 1, "Keep" is shown first and still answers 1.
  if (cancel && ids.cancelId > 0) choices.unshift(...choices.splice(ids.cancelId, 1));
  // The cancelling one comes first.
  refuseCalmClicks(actions, "button + button");
  actions.append(...choices);
  // Only the default button could be clicked until now; the timer enables the others.
  setTimeout(() => {
    for (const choice of choices) choice.disabled = false;
  }, SETTLING_TIME);

  const box = document.createElement("div");
  box.className = "box";
  box.setAttribute("role", "alertdialog");
  box.setAttribute("aria-modal", "true");
  box.setAttribute("aria-labelledby", heading.id);
  if (described.length > 0) box.setAttribute("aria-describedby", described.join(" "));
  box.append(heading, detail, warning, actions);
  return box;
}

/** `grave` stands out in the text. */
function buildText(id: string, text: string, grave = ""): HTMLElement {
  const paragraph = document.createElement("p");
  paragraph.id = id;
  paragraph.append(...text.split("\n").map((line) => buildLine(line, grave)));
  // An empty text still gives a paragraph, but a hidden one, which `buildBox` leaves out of the
  // description for screen readers.
  paragraph.hidden = text === "";
  return paragraph;
}

function buildLine(text: string, grave: string): HTMLElement {
  const line = document.createElement("span");
  const isPoint = text.startsWith(POINT);
  if (isPoint) {
    const point = document.createElement("span");
    point.textContent = POINT;
    line.className = "point";
    line.append(point);
  }
  // Splitting at the grave part leaves the pieces around it: "Delete 3 notes now" with "3 notes"
  // gives "Delete " and " now", and the loop puts a `strong` before each piece but the first. An
  // empty `grave` must not reach `split`, which would cut the text into single characters.
  const [first = "", ...others] = grave ? text.split(grave) : [text];
  // The point already stands in its own span, so its two characters are cut from the first piece.
  line.append(isPoint ? first.slice(POINT.length) : first);
  for (const part of others) {
    const mark = document.createElement("strong");
    mark.textContent = grave;
    line.append(mark, part);
  }
  return line;
}

function buildButton(
  label: string,
  index: number,
  { defaultId, primaryId }: Pick<ConsentDialogData, "defaultId" | "primaryId">,
): HTMLButtonElement {
  const button = document.createElement("button");
  button.type = "button";
  button.textContent = label;
  button.className = index === primaryId ? "primary" : "";
  button.disabled = index !== defaultId;
  button.toggleAttribute("data-default", index === defaultId);
  button.addEventListener("click", () => answer(index));
  return button;
}

async function waitForFont(): Promise<void> {
  const { fontSize, fontFamily } = getComputedStyle(document.body);
  const tooLate = new Promise((resolve) => {
    setTimeout(resolve, FONT_TIME);
  });
  // The size is there because `load` expects a CSS font value, not just a family. A font that
  // fails counts as done, and the box is measured with whatever font is in use by then.
  const loaded = document.fonts.load(`${fontSize} ${fontFamily}`).catch(() => undefined);
  await Promise.race([loaded, tooLate]);
}

/** The window is still hidden and has no size to lay the box out in. */
function naturalHeight(box: HTMLElement): number {
  box.classList.add("is-measured");
  box.style.width = `${DIALOG_WIDTH}px`;
  // Rounded up, since a height of 210.3 reported as 210 would cut off the last line of pixels.
  const height = Math.ceil(box.getBoundingClientRect().height);
  // Removes the whole attribute, which is fine as long as the width above is the only inline style
  // of the box.
  box.removeAttribute("style");
  box.classList.remove("is-measured");
  return height;
}

function answer(value: number | null): void {
  void ask({ channel: "consent:answer", value });
}

/**
 * Both directions carry JSON text. The promise rejects when sending fails or the reply can't be
 * parsed.
 */
async function ask(message: DialogMessage): Promise<unknown> {
  return JSON.parse(await sendMessage(JSON.stringify(message)));
}
