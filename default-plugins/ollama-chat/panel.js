// A conversation with a model: what was said, the next question, and what goes with it.

const CONVERSATION = "conversation";
const DRAFT = "draft";
const MODEL = "model";
/** In bytes, within what the application keeps for a plugin. */
const MAX_STORED = 200_000;
const LOOK_AGAIN_MS = 3000;
const DRAW_EVERY_MS = 50;
/** A closed panel that is silent for minutes is ended, and with it an answer that is still growing. */
const SAVE_EVERY_MS = 60_000;

/**
 * A question has `content` for the model, `text` as the user wrote it and `sources`, what went with it.
 * An answer has `content` and, when it isn't whole, its `ending`.
 */
let messages = [];
/** The conversation before this one. */
let previous = [];
let models = [];
/**
 * Stays as it is when the list lacks this model, so `drawModels` selects it again once it turns
 * up.
 */
let wantedModel = "";
/** Text from a note that goes with the next question. */
let selection = "";
let isAnswering = false;
/** The answer that more may be added to. */
let growing = null;
let isShown = false;
let lookAgain = 0;
let lastSaved = 0;

// The models

async function findModels() {
  // Calls can overlap, from the timer, a change of language or a failed answer. The timer is
  // cleared here and again after the waiting, so that only one is left.
  clearTimeout(lookAgain);
  let problem = "";
  try {
    models = await listModels();
    if (models.length === 0) problem = t("loadModel");
  } catch (error) {
    // `stopAnswer` cancels all requests, perhaps this one too. That says nothing about the server,
    // so models and notice stay.
    if (error.code === "CANCELLED") return;
    models = [];
    problem = error.code === "NETWORK_ERROR" ? t("start") : error.message;
  }
  // An empty `problem` clears only a notice about the server. The error of a failed answer stays,
  // although `ask` calls this right after showing it.
  if (problem || byId("notice").dataset.about === "server") tell(problem, "server");
  drawModels();
  clearTimeout(lookAgain);
  if (isShown && models.length === 0) lookAgain = setTimeout(findModels, LOOK_AGAIN_MS);
}

function drawModels() {
  const options = models.map((name) => new Option(shortName(name), name));
  const select = byId("model");
  select.replaceChildren(...(models.length > 0 ? options : [new Option(t("noModel"), "")]));
  select.disabled = models.length === 0;
  if (models.includes(wantedModel)) select.value = wantedModel;
  drawSend();
}

const shortName = (name) => name.replace(/:latest$/, "");

// What was said

function draw() {
  const list = byId("messages");
  list.replaceChildren(...(messages.length > 0 ? messages.map(drawMessage) : [drawWelcome()]));
  list.scrollTop = list.scrollHeight;
  drawSend();
}

function drawWelcome() {
  // `change` puts the present conversation into `previous`, so this swaps the two.
  const bringBack = button({ onclick: () => change(previous) }, t("bringBack"));
  return make(
    "div",
    { className: "welcome" },
    make("p", {}, t("welcome")),
    make("p", { className: "muted" }, t("private")),
    ...(previous.length > 0 ? [bringBack] : []),
  );
}

function drawMessage(message) {
  const { role, content, text, sources, model } = message;
  if (role === "user") {
    const about = [t("you"), ...sources.map(({ key, note }) => t(key, { note }))].join(" · ");
    return make(
      "article",
      { className: "question" },
      make("small", {}, about),
      make("p", {}, text),
    );
  }
  const answer = make("div", { className: "answer" });
  drawAnswer(answer, content);
  if (!content) answer.append(make("p", { className: "muted" }, t("thinking")));
  // A growing answer has no bar yet; `ask` hands it to `drawGrowth` at the end.
  const end = message === growing ? [] : [drawEnd(message)];
  return make("article", {}, make("small", {}, model), answer, ...end);
}

function drawEnd(message) {
  const toNote = button({ onclick: () => proposeNote(message) }, t("toNote"));
  const ending = message.ending ? t(message.ending) : "";
  return make("div", { className: "bar" }, toNote, make("small", {}, ending));
}

/** Follows the text as long as the user hasn't scrolled away from its end. */
function drawGrowth({ content }, ...end) {
  const list = byId("messages");
  // Measured before drawing, since new text raises `scrollHeight` and the end would seem further
  // away than the user left it.
  const isAtEnd = list.scrollHeight - list.scrollTop - list.clientHeight < 40;
  drawAnswer(list.querySelector("article:last-child .answer"), content);
  list.lastElementChild.append(...end);
  if (isAtEnd) list.scrollTop = list.scrollHeight;
}

function tell(message, about = "") {
  byId("notice").textContent = message;
  byId("notice").hidden = message === "";
  byId("notice").dataset.about = about;
}

// The next question

function fillForm({ text, chosen, withNote }) {
  byId("question").value = text;
  byId("withNote").checked = withNote;
  // Comes last: `select` calls `drawSend`, which reads the question, and setting a value by script
  // fires no `input` event.
  select(chosen);
}

function select(text) {
  selection = text;
  byId("selection").hidden = text === "";
  byId("selection").firstElementChild.textContent = text;
  byId("question").placeholder = t(text ? "selectionHint" : "questionHint");
  drawSend();
}

function drawSend() {
  const isAsked = byId("question").value.trim() !== "" || selection.trim() !== "";
  byId("send").textContent = t(isAnswering ? "stop" : "send");
  // While an answer grows this button stops it, so it is enabled then even with an empty question.
  byId("send").disabled = !isAnswering && (models.length === 0 || !isAsked);
  byId("new").disabled = isAnswering || messages.length === 0;
  byId("messages").ariaBusy = String(isAnswering);
}

async function send() {
  // Enter calls this directly, so the state of the button has to be checked here as well.
  if (byId("send").disabled || isAnswering) return;
  // Set before the first waiting, so that a second Enter while the note is being read sends
  // nothing.
  isAnswering = true;
  drawSend();
  tell("");
  // After an error `tell` gives undefined: nothing is asked, and the form keeps what was entered.
  const question = await readQuestion().catch((error) => tell(error.message));
  if (question) await ask(question);
  isAnswering = false;
  drawSend();
}

/** Raises when no note can be read or all of it is too much. */
async function readQuestion() {
  const text = byId("question").value.trim();
  const sources = [];
  const parts = [];
  if (byId("withNote").checked) {
    const { title, body } = await VrelkaPlugin.notes.getCurrent();
    sources.push({ key: "noteGiven", note: title });
    parts.push(`${t("noteForModel", { note: title })}\n\n${body}`);
  }
  // A selection without a typed question becomes the question itself, and then isn't named as a
  // source.
  if (selection && text) {
    sources.push({ key: "selectionGiven" });
    parts.push(`${t("selectionForModel")}\n\n${selection}`);
  }
  const content = [...parts, text || selection].join("\n\n---\n\n");
  // `whatFits` would leave out a question above this length, and the model would get no messages
  // at all.
  if (content.length > MAX_CONTEXT) throw new Error(t("tooLong"));
  return { role: "user", content, text: text || selection, sources };
}

async function ask(question) {
  const model = byId("model").value;
  const answer = { role: "assistant", content: "", model: shortName(model) };
  // Taken before the form is emptied, to be put back if nothing is answered.
  const given = {
    text: byId("question").value,
    chosen: selection,
    withNote: byId("withNote").checked,
  };
  // Without the empty answer, so that the question is the last message the model gets.
  const conversation = [...messages, question];
  messages = [...conversation, answer];
  growing = answer;
  fillForm({ text: "", chosen: "", withNote: false });
  draw();
  let drawing = 0;
  const grow = (text) => {
    answer.content += text;
    // One timer at a time: pieces that arrive within the same 50 ms are drawn together.
    drawing ||= setTimeout(() => {
      drawing = 0;
      drawGrowth(answer);
      if (Date.now() - lastSaved > SAVE_EVERY_MS) save();
    }, DRAW_EVERY_MS);
  };
  try {
    answer.ending = await streamAnswer(model, conversation, grow);
  } catch (error) {
    answer.ending = "cut";
    tell(error.message);
    findModels();
  }
  // The text is complete in `answer.content` and drawn below. A late timer could otherwise write
  // into a list that no longer shows this answer.
  clearTimeout(drawing);
  growing = null;
  if (answer.content.trim()) {
    drawGrowth(answer, drawEnd(answer));
  } else {
    // Nothing was said, so the question is the user's again.
    messages = conversation.slice(0, -1);
    draw();
    // What the user has entered meanwhile goes before the old question.
    if (!byId("question").value && !selection) fillForm(given);
    // An error has its notice already, and who stopped the answer needs none.
    if (byId("notice").hidden && answer.ending !== "stopped") tell(t("silent"));
  }
  save();
}

async function proposeNote(message) {
  const [first] = readBlocks(message.content);
  // Undefined when `save` had dropped the question but kept its answer; the title then comes from
  // the answer's first block.
  const question = messages[messages.indexOf(message) - 1];
  const title = first.kind === "heading" || !question ? first.lines[0] : question.text;
  tell("");
  const note = { title: title.replace(/[*`\s]+/g, " ").slice(0, 80), body: message.content };
  await VrelkaPlugin.notes.create(note).catch((error) => tell(error.message));
}

// What is kept

function change(conversation) {
  // Held in memory only: `save` stores `messages`, so the conversation before can't be brought
  // back after a reload.
  previous = messages;
  messages = conversation;
  tell("");
  draw();
  save();
  byId("question").focus();
}

function save() {
  lastSaved = Date.now();
  // A copy, so that the oldest messages go from what is stored but stay on the screen. The size is
  // taken from a Blob because it counts bytes: `ü` is one character but two bytes.
  const kept = [...messages];
  while (new Blob([JSON.stringify(kept)]).size > MAX_STORED) kept.shift();
  keep(CONVERSATION, kept);
}

function keep(key, value) {
  VrelkaPlugin.storage.set(key, value).catch(() => {});
}

const keepDraft = () => keep(DRAFT, byId("question").value);

/**
 * Completes even when reading fails, so `onShow` can wait for it without an error and starts with
 * an empty conversation.
 */
const restored = VrelkaPlugin.storage.get().then(
  (stored) => {
    messages = stored[CONVERSATION] ?? [];
    wantedModel = stored[MODEL] ?? "";
    // Text typed before the storage answered is kept.
    byId("question").value ||= stored[DRAFT] ?? "";
  },
  () => {},
);

// Events

// Its text can be scrolled with the keys.
byId("messages").tabIndex = 0;
byId("new").onclick = () => change([]);
byId("dropSelection").onclick = () => {
  select("");
  byId("question").focus();
};
byId("model").onchange = ({ target }) => {
  wantedModel = target.value;
  keep(MODEL, wantedModel);
};
byId("question").oninput = drawSend;
byId("question").onchange = keepDraft;
byId("question").onkeydown = (event) => {
  // Shift and Enter makes a new line, and an Enter that confirms the composition of an input
  // method isn't meant to send.
  if (event.key !== "Enter" || event.shiftKey || event.isComposing) return;
  event.preventDefault();
  send();
};
byId("composer").onsubmit = (event) => {
  event.preventDefault();
  if (isAnswering) stopAnswer();
  else send();
};
document.addEventListener("keydown", (event) => {
  if (event.key !== "Escape" || !isAnswering) return;
  event.preventDefault();
  stopAnswer();
});

function drawAll() {
  translate(document);
  // The same selection again, for the placeholder in the present language.
  select(selection);
  drawModels();
  draw();
}

VrelkaPlugin.on("prompt", ({ text }) => {
  select(text);
  byId("question").focus();
});
VrelkaPlugin.onLanguage(() => {
  // A hidden panel is drawn in full by `onShow`, so nothing is missed here.
  if (!isShown) return;
  tell("");
  drawAll();
  findModels();
});
VrelkaPlugin.panel.onShow(async () => {
  await restored;
  // Before `findModels`, which plans another look only while the panel is shown.
  isShown = true;
  drawAll();
  byId("question").focus();
  await findModels();
});
VrelkaPlugin.panel.onHide(() => {
  // A `findModels` still waiting sees this and sets no new timer after the present one is cleared.
  isShown = false;
  clearTimeout(lookAgain);
  keepDraft();
});
