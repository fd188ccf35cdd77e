// The tasks of all notes by day, beside a month or as one list.

const VIEW = "view";

let tasks = [];
let isCut = false;
/** By the note's path. */
let tagsOf = new Map();
let view = "month";
let selectedDay = today();
/** The task whose date is being chosen. */
let dated = null;
/** Ticked since the panel was opened: they stay in their place, so that a slip can be taken back. */
const justDone = new Set();
let lastChange = Promise.resolve();
let isHeld = false;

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
    await load();
    tell(t("added", { note: title }));
  },
});
byId("calendar").append(month.element);

// Reading and drawing

async function load() {
  try {
    const answer = await VrelkaPlugin.notes.getTasks();
    const isSame = JSON.stringify(answer.tasks) === JSON.stringify(tasks);
    tasks = answer.tasks;
    isCut = answer.truncated === true;
    // Nothing may move between pressing and releasing the mouse.
    if (!isSame && !isHeld) draw();
  } catch (error) {
    tell(error.message);
  }
}

/** Only notes know their tags, and a big wiki has many notes. */
async function loadTags() {
  const notes = await VrelkaPlugin.notes.list().catch(() => []);
  const withTasks = new Set(tasks.map(({ path }) => path));
  tagsOf = new Map(
    notes.filter(({ path }) => withTasks.has(path)).map(({ path, tags }) => [path, tags]),
  );
  drawFilters();
}

function draw() {
  drawFilters();
  byId("month").ariaPressed = String(view === "month");
  byId("list").ariaPressed = String(view === "list");
  byId("calendar").hidden = view === "list";
  month.show(selectedDay);
  byId("more").hidden = !isCut;
  byId("more").textContent = t("more", { count: tasks.length });
  drawTasks();
}

function drawFilters() {
  const places = tasks.flatMap(({ category }) => {
    const [main] = category.split(" / ");
    return main === category ? [category] : [main, category];
  });
  fillFilter(byId("category"), "allCategories", places);
  const tags = [...tagsOf.values()].flat();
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
    (!tag || tagsOf.get(task.path)?.includes(tag))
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
  if (view === "month") {
    return [
      ...(selectedDay === today() ? [{ title: t("overdue"), tasks: overdue, isLate: true }] : []),
      { title: nameGroup(selectedDay), tasks: on(selectedDay), isAlwaysShown: true },
      { title: t("done"), tasks: done.filter(({ due }) => due === selectedDay) },
    ];
  }
  const days = new Set(open.map(({ due }) => due).filter((due) => due && due >= today()));
  return [
    { title: t("overdue"), tasks: overdue, isLate: true },
    ...[...days].sort().map((day) => ({ title: nameGroup(day), tasks: on(day) })),
    { title: t("noDate"), tasks: open.filter(({ due }) => !due) },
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
  redraw(byId("tasks"), [...groups.map(drawGroup), ...(isEmpty ? [nothing] : [])]);
  const boxes = [...byId("tasks").querySelectorAll("li > input")];
  if (!boxes.includes(document.activeElement) && boxes[0]) boxes[0].tabIndex = 0;
}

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
      for (const other of byId("tasks").querySelectorAll("li > input")) other.tabIndex = -1;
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
  return change(task, { completed }, (line) => withBox(line, completed));
}

function setDate(task, day) {
  chooseDate(task);
  if (day === task.due) return undefined;
  return change(task, { due: day }, (line) => withDate(line, task.due, day));
}

/** The list shows the change at once, and what the note really holds when it didn't come to pass. */
function change(task, values, rewrite) {
  const before = { ...task };
  Object.assign(task, values);
  draw();
  tell("");
  lastChange = lastChange.then(async () => {
    // An earlier change may have rewritten the same line.
    const { path, lineIndex: line, rawLine: find, noteTitle: note } = task;
    const replace = rewrite(find);
    try {
      const [{ status }] = (
        await propose({ type: "edit", path, changes: [{ line, find, replace }] })
      ).results;
      if (status === "applied") {
        task.rawLine = replace;
        return;
      }
      await restore();
      if (status === "text-not-found" || status === "conflict") tell(t("stale", { note }));
      else if (status !== "denied") tell(t("failed", { note }));
    } catch (error) {
      await restore();
      tell(error.message);
    }
  });
  return lastChange;

  async function restore() {
    Object.assign(task, before);
    draw();
    await load();
  }
}

const propose = (action) => VrelkaPlugin.plan.propose({ actions: [action] });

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
  if (!event.target.matches("li > input")) return;
  const boxes = [...byId("tasks").querySelectorAll("li > input")];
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
  if (event.ctrlKey || event.altKey || event.metaKey || !Object.hasOwn(actions, event.key)) return;
  event.preventDefault();
  actions[event.key]();
});

document.addEventListener("keydown", (event) => {
  if (event.key === "Escape" && dated) {
    event.preventDefault();
    chooseDate({ id: dated });
  }
  const isTyping = event.target.matches("input:not([type='checkbox']), select");
  if (event.key !== "n" || event.ctrlKey || event.altKey || event.metaKey || isTyping) return;
  event.preventDefault();
  newTask();
});

document.addEventListener("pointerdown", () => {
  isHeld = true;
});
document.addEventListener("pointerup", () => {
  isHeld = false;
});
// Notes change beside the panel: it looks again when the user comes back to it.
document.documentElement.addEventListener("pointerenter", load);
window.addEventListener("focus", load);

VrelkaPlugin.on("open-composer", newTask);
VrelkaPlugin.onLanguage(() => {
  translate(document);
  draw();
});
VrelkaPlugin.panel.onShow(async () => {
  translate(document);
  justDone.clear();
  selectedDay = today();
  tell("");
  const [stored] = await Promise.all([VrelkaPlugin.storage.get().catch(() => ({})), load()]);
  if (stored[VIEW] === "list") view = "list";
  draw();
  await loadTags();
});
