// The tasks of all notes by day, beside a month or as one list.

const VIEW = "view";

let tasks = [];
let isLoaded = false;
let isCut = false;
let view = "month";
let selectedDay = today();
/** The day that the panel was drawn for, which may be over. */
let drawnDay = today();
/** The task whose date is being chosen. */
let dated = null;
/** Ticked since the panel was opened: they stay in their place, so that a slip can be taken back. */
const justDone = new Set();
let lastChange = Promise.resolve();
let changeCount = 0;
let changesUnderWay = 0;
/** The question for the tasks that is not answered yet. */
let reading = null;
let isShown = false;
/** While a key or the mouse is held down. Where something moves until it is let go, the click is lost. */
let press = null;

const month = createMonth({
  name: "day",
  onPick: selectDay,
  onMove: selectDay,
  countOf: countOpen,
});
const composer = createComposer({
  form: byId("composer"),
  suggest: suggestNotes,
  async onAdded({ title }) {
    await refresh();
    tell(t("added", { note: title }));
  },
});
byId("calendar").append(month.element);

// Reading and drawing

/** Every change that ends looks again, so nothing is lost when an answer comes too late to count. */
function refresh() {
  if (changesUnderWay === 0) reading ??= read();
  return reading;
}

async function read() {
  const changes = changeCount;
  const answer = await VrelkaPlugin.notes.getTasks().catch((error) => tell(error.message));
  await press?.ended;
  if (changes !== changeCount) return;
  reading = null;
  // What is drawn changes the tasks that it was drawn from.
  if (!answer || (isLoaded && JSON.stringify(answer.tasks) === JSON.stringify(tasks))) return;
  tasks = answer.tasks;
  isCut = answer.truncated === true;
  isLoaded = true;
  if (isShown) draw();
}

function draw() {
  followDay();
  drawFilters();
  byId("month").ariaPressed = String(view === "month");
  byId("list").ariaPressed = String(view === "list");
  byId("calendar").hidden = view === "list";
  month.show(selectedDay);
  byId("more").hidden = !isCut;
  byId("more").textContent = t("more", { count: tasks.length });
  drawTasks();
}

/** Whoever looks at today goes on with the new one. */
function followDay() {
  if (drawnDay === today()) return;
  if (selectedDay === drawnDay) selectedDay = today();
  drawnDay = today();
  composer.nameDay();
}

function drawNewDay() {
  if (isShown && drawnDay !== today()) draw();
}

function drawFilters() {
  const places = tasks.flatMap(({ category }) => {
    const [main] = category.split(" / ");
    return main === category ? [category] : [main, category];
  });
  fillFilter(byId("category"), "allCategories", places);
  const tags = tasks.flatMap((task) => task.tags);
  fillFilter(byId("tag"), "allTags", tags);
  byId("tag").hidden = tags.length === 0;
}

function fillFilter(select, all, names) {
  const chosen = select.value;
  const { compare } = new Intl.Collator(VrelkaPlugin.locale);
  const known = [...new Set(names.filter(Boolean))].sort(compare);
  select.replaceChildren(new Option(t(all), ""), ...known.map((name) => new Option(name, name)));
  select.value = known.includes(chosen) ? chosen : "";
}

function isWanted(task) {
  const [category, tag] = [byId("category").value, byId("tag").value];
  return (
    (!category || task.category === category || task.category.startsWith(`${category} / `)) &&
    (!tag || task.tags.includes(tag))
  );
}

const isOpen = (task) => !task.completed || justDone.has(task.id);

function countOpen(day) {
  return tasks.filter((task) => task.due === day && !task.completed && isWanted(task)).length;
}

function groupTasks() {
  const wanted = tasks.filter(isWanted);
  const open = wanted.filter(isOpen);
  const overdue = open.filter(({ due }) => due && due < today());
  const done = byId("showDone").checked ? wanted.filter((task) => !isOpen(task)) : [];
  const on = (day) => open.filter(({ due }) => due === day);
  const undated = { title: t("noDate"), tasks: open.filter(({ due }) => !due) };
  if (view === "month") {
    const isToday = selectedDay === today();
    return [
      ...(isToday ? [{ title: t("overdue"), tasks: overdue, isLate: true }] : []),
      { title: nameGroup(selectedDay), tasks: on(selectedDay), isAlwaysShown: true },
      ...(isToday ? [undated] : []),
      { title: t("done"), tasks: done.filter(({ due }) => due === selectedDay) },
    ];
  }
  const days = new Set(open.map(({ due }) => due).filter((due) => due && due >= today()));
  return [
    { title: t("overdue"), tasks: overdue, isLate: true },
    ...[...days].sort().map((day) => ({ title: nameGroup(day), tasks: on(day) })),
    undated,
    { title: t("done"), tasks: done },
  ];
}

function nameGroup(day) {
  const name = formatDay(day, { weekday: "long", day: "numeric", month: "long", year: "numeric" });
  return day === today() || day === addDays(today(), 1) ? `${nameDay(day)}, ${name}` : name;
}

function drawTasks() {
  const groups = groupTasks().filter((group) => group.tasks.length > 0 || group.isAlwaysShown);
  const nothing = make("p", { className: "muted" }, t(tasks.length > 0 ? "nothing" : "nothingYet"));
  const isEmpty = groups.every((group) => group.tasks.length === 0);
  const place = taskBoxes().findIndex(({ parentElement }) =>
    parentElement.contains(document.activeElement),
  );
  redraw(byId("tasks"), [...groups.map(drawGroup), ...(isEmpty ? [nothing] : [])]);
  const boxes = taskBoxes();
  const isLost = place >= 0 && !byId("tasks").contains(document.activeElement);
  if (isLost) (boxes[place] ?? boxes.at(-1))?.focus();
  if (boxes.length > 0 && boxes.every(({ tabIndex }) => tabIndex < 0)) boxes[0].tabIndex = 0;
}

const taskBoxes = () => [...byId("tasks").querySelectorAll("li > input")];

function drawGroup({ title, tasks: members, isLate = false }) {
  const byDay = (one, other) => (one.due ?? "").localeCompare(other.due ?? "");
  return make(
    "section",
    { className: isLate ? "late" : "" },
    make("h2", {}, title, make("small", {}, members.length > 0 ? String(members.length) : "")),
    make("ul", {}, ...members.toSorted(byDay).map(drawTask)),
  );
}

function drawTask(task) {
  const { id, text, completed, due, noteTitle, category } = task;
  const box = make("input", {
    type: "checkbox",
    id: `task:${id}`,
    checked: completed,
    tabIndex: -1,
    ariaLabel: `${readable(text)}, ${noteTitle}${due ? `, ${nameDay(due)}` : ""}`,
    onchange: () => tick(task),
    onfocus: () => {
      for (const other of taskBoxes()) other.tabIndex = -1;
      box.tabIndex = 0;
    },
  });
  box.setAttribute("aria-keyshortcuts", "Enter D");
  const open = button(
    { className: "text", tabIndex: -1, onclick: () => openNote(task) },
    make("span", {}, readable(text) || "…"),
    make("small", {}, [noteTitle, category].filter(Boolean).join(" · ")),
  );
  const date = button(
    { className: "date", tabIndex: -1, title: t("changeDate"), onclick: () => chooseDate(task) },
    due ? nameDay(due) : t("date"),
  );
  const row = make("li", { className: completed ? "done" : "" }, box, open, date);
  if (dated === id) {
    const onPick = (day) => setDate(task, day);
    row.append(createDateChoice({ name: "date", day: due, onPick }).element);
  }
  return row;
}

// What the user does

function selectDay(day) {
  selectedDay = day;
  drawTasks();
}

function showView(chosen) {
  view = chosen;
  storedView = chosen;
  draw();
  VrelkaPlugin.storage.set(VIEW, view).catch(() => {});
}

function tell(message) {
  byId("notice").textContent = message;
  byId("notice").hidden = message === "";
}

function openNote({ path }) {
  VrelkaPlugin.invoke("notes.open", { path }).catch((error) => tell(error.message));
}

function chooseDate({ id }) {
  dated = dated === id ? null : id;
  drawTasks();
  const choice = document.querySelector(".date-choice [tabindex='0']");
  if (dated) choice?.focus();
  else byId(`task:${id}`)?.focus();
}

function tick(task) {
  const completed = !task.completed;
  if (completed) justDone.add(task.id);
  change(task, { completed }, (line) => withBox(line, completed));
}

function setDate(task, day) {
  const { due } = task;
  chooseDate(task);
  if (day !== due) change(task, { due: day }, (line) => withDate(line, due, day));
}

/** The list shows the change at once, and takes it back when it doesn't come to pass. */
function change(task, values, rewrite) {
  const before = { ...task };
  Object.assign(task, values);
  changeCount += 1;
  changesUnderWay += 1;
  reading = null;
  draw();
  tell("");
  lastChange = lastChange.then(async () => {
    // An earlier change may have rewritten the same line.
    const { path, lineIndex: line, rawLine: find, noteTitle: note } = task;
    const replace = rewrite(find);
    const action = { type: "edit", path, changes: [{ line, find, replace }] };
    let problem = "";
    // Nothing is left to do when a change was refused that the user has already taken back.
    const isDone = replace === find;
    const status = isDone
      ? "applied"
      : await propose(action).catch((error) => {
          problem = explain(error);
        });
    await press?.ended;
    if (status === "applied") {
      task.rawLine = replace;
    } else {
      Object.assign(task, before);
      draw();
      const isStale = status === "text-not-found" || status === "conflict";
      if (status && status !== "denied") problem = t(isStale ? "stale" : "failed", { note });
      tell(problem);
    }
    changesUnderWay -= 1;
    await refresh();
  });
}

/** Ticking can go on without the questions that are counted. */
const explain = ({ code, message }) => (code === "RATE_LIMITED" ? t("askedTooOften") : message);

/** Answers what became of the change. */
async function propose(action) {
  const { results } = await VrelkaPlugin.plan.propose({ actions: [action] });
  return results[0].status;
}

/** The open note, the one that got the last task, and those with the most tasks. */
async function suggestNotes() {
  const { notes, storage } = VrelkaPlugin;
  const [current, last] = await Promise.all([
    notes.getCurrent().catch(() => null),
    // It may be gone, or belong to another wiki.
    storage
      .get()
      .then((stored) => notes.read(stored[LAST_NOTE]))
      .catch(() => null),
  ]);
  const byPath = new Map();
  for (const { path, noteTitle: title, category } of tasks) {
    const known = byPath.get(path) ?? { path, title, category, count: 0 };
    known.count += 1;
    byPath.set(path, known);
  }
  const busiest = [...byPath.values()].sort((one, other) => other.count - one.count);
  const known = [current, last, ...busiest].filter(Boolean);
  return [...new Map(known.map((note) => [note.path, note])).values()].slice(0, MAX_FOUND);
}

const newTask = () =>
  composer.open(view === "month" && selectedDay >= today() ? selectedDay : null);

// Events

byId("month").onclick = () => showView("month");
byId("list").onclick = () => showView("list");
byId("new").onclick = newTask;
byId("filters").onchange = draw;

byId("tasks").addEventListener("keydown", (event) => {
  if (event.key === "Escape" && dated) {
    event.preventDefault();
    chooseDate({ id: dated });
  }
  if (!event.target.matches("li > input")) return;
  const boxes = taskBoxes();
  const index = boxes.indexOf(event.target);
  const task = tasks.find(({ id }) => `task:${id}` === event.target.id);
  const actions = {
    ArrowDown: () => boxes[index + 1]?.focus(),
    ArrowUp: () => boxes[index - 1]?.focus(),
    Home: () => boxes[0].focus(),
    End: () => boxes.at(-1).focus(),
    Enter: () => openNote(task),
    d: () => chooseDate(task),
  };
  const key = plainKey(event);
  if (!Object.hasOwn(actions, key)) return;
  event.preventDefault();
  actions[key]();
});

document.addEventListener("keydown", (event) => {
  const isTyping = event.target.matches("input:not([type='checkbox']), select");
  const isNowhere = event.target === document.body;
  const key = plainKey(event);
  if (key === "n" && !isTyping) newTask();
  else if (key === "ArrowDown" && isNowhere) taskBoxes()[0]?.focus();
  else return;
  event.preventDefault();
});

for (const type of ["pointerdown", "keydown"]) {
  document.addEventListener(type, () => {
    if (press) return;
    press = {};
    press.ended = new Promise((resolve) => {
      press.end = resolve;
    });
  });
}
function endPress() {
  press?.end();
  press = null;
}
for (const type of ["pointerup", "pointercancel", "keyup", "blur"]) {
  // The click comes right behind.
  window.addEventListener(type, () => setTimeout(endPress));
}
VrelkaPlugin.panel.onHide(endPress);
// Notes change beside the panel: it looks again when the user comes back to it.
document.documentElement.addEventListener("pointerenter", refresh);
window.addEventListener("focus", refresh);
window.addEventListener("focus", drawNewDay);
// A computer that slept through midnight has no other way to hear of it.
setInterval(drawNewDay, 60_000);

VrelkaPlugin.on("open-composer", () => composer.open(null));
VrelkaPlugin.onLanguage(() => {
  translate(document);
  if (isShown) draw();
});
VrelkaPlugin.panel.onShow(async () => {
  translate(document);
  justDone.clear();
  selectedDay = today();
  composer.nameDay();
  tell("");
  view = await storedView;
  isShown = true;
  if (isLoaded) draw();
  await refresh();
});

// Asked at once: the answers are there when the panel is to be seen.
let storedView = VrelkaPlugin.storage.get().then(
  (stored) => (stored[VIEW] === "list" ? "list" : "month"),
  () => "month",
);
refresh();
