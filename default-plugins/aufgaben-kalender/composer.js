// The form for a new task: what, when, and in which note it is to stand.

const LAST_NOTE = "lastNote";
const MAX_FOUND = 8;
/** The application bears only a few questions at once. */
const TYPING_PAUSE = 150;

/** `suggest` answers notes to choose from before anything is typed; `onAdded` gets the note. */
function createComposer({ form, suggest, onAdded }) {
  // Null as long as no note is chosen, even while text stands in the field; submit refuses then.
  let note = null;
  let day = null;
  let found = [];
  // Each search takes the next number and gives up once a later one has started, so a slow answer
  // can't replace a newer one.
  let lastSearch = 0;

  const what = make("input", { required: true, maxLength: 500, autocomplete: "off" });
  const where = make("input", {
    role: "combobox",
    autocomplete: "off",
    oninput: search,
    onkeydown: followKeys,
  });
  where.setAttribute("aria-controls", "found");
  const results = make("ul", { id: "found", role: "listbox", hidden: true });
  const date = button({ onclick: chooseDate });
  const dateChoice = make("div", { hidden: true });
  const problem = make("p", { role: "alert", className: "problem", hidden: true });
  const add = make("button", { className: "primary" });
  const cancel = button({ onclick: close });
  form.onsubmit = submit;
  // Escape goes back one step at a time: followKeys closes the open list and prevents the default,
  // so the event is passed over here; the next press closes the date choice, the one after it the
  // form.
  form.onkeydown = (event) => {
    if (event.key !== "Escape" || event.defaultPrevented) return;
    event.preventDefault();
    if (dateChoice.hidden) close();
    else chooseDate();
  };
  // Without an event, search offers the suggestions and leaves the chosen note as it is.
  where.onfocus = () => {
    where.select();
    search();
  };
  // A chosen note gets its title back in the field; text without a chosen note stays as typed.
  where.onblur = () => {
    results.hidden = true;
    where.value = note?.title ?? where.value;
  };

  // Asked again while the form is open, it only moves the focus, so nothing typed is lost and the
  // day stays.
  async function open(forDay) {
    if (!form.hidden) {
      what.focus();
      return;
    }
    day = forDay;
    what.value = "";
    const field = (key, ...inputs) => make("label", {}, make("span", {}, t(key)), ...inputs);
    where.placeholder = t("noteHint");
    add.textContent = t("add");
    cancel.textContent = t("cancel");
    form.replaceChildren(
      field("what", what),
      field("note", where),
      results,
      make("div", { className: "bar" }, make("span", {}, t("due")), date, add, cancel),
      dateChoice,
      problem,
    );
    tell("");
    showDate();
    form.hidden = false;
    what.focus();
    // The form can be used while the suggestions are on their way, so the first one is filled in
    // only if no note was chosen and nothing typed meanwhile.
    const [first] = await suggest();
    if (note || !first || where.value !== "") return;
    note = first;
    where.value = first.title;
  }

  function close() {
    form.hidden = true;
    // Both are emptied here, as open doesn't do it and fills in a suggestion only when they are
    // empty.
    note = null;
    where.value = "";
    byId("new").focus();
  }

  function tell(message) {
    problem.textContent = message;
    problem.hidden = message === "";
  }

  function nameChosenDay() {
    date.textContent = day ? nameDay(day) : t("noDate");
  }

  function showDate() {
    nameChosenDay();
    date.ariaExpanded = "false";
    dateChoice.hidden = true;
  }

  function chooseDate() {
    if (!dateChoice.hidden) {
      showDate();
      date.focus();
      return;
    }
    // Null is a pick too and leaves the task without a date.
    const onPick = (picked) => {
      day = picked;
      showDate();
      date.focus();
    };
    const choice = createDateChoice({ name: "new-date", day, onPick });
    dateChoice.replaceChildren(choice.element);
    dateChoice.hidden = false;
    date.ariaExpanded = "true";
    choice.focus();
  }

  function choose(chosen) {
    note = chosen;
    where.value = chosen?.title ?? "";
    results.hidden = true;
    where.ariaExpanded = "false";
  }

  // Typing passes an event and thereby drops the chosen note; focus passes none. An empty query
  // brings the suggestions back.
  async function search(event) {
    if (event) {
      note = null;
      // What is still shown answers another question.
      found = [];
    }
    lastSearch += 1;
    const turn = lastSearch;
    const query = event ? where.value.trim() : "";
    if (query) await new Promise((resolve) => setTimeout(resolve, TYPING_PAUSE));
    // Of three letters typed quickly, turns 1 and 2 end here after their pause and only turn 3
    // asks the application.
    if (turn !== lastSearch) return;
    const notes = query ? await findNotes(query) : await suggest();
    // A later letter has asked anew, or the user has gone on.
    if (turn !== lastSearch || document.activeElement !== where) return;
    found = notes;
    showFound(0);
  }

  async function findNotes(query) {
    const options = { query: query.slice(0, 200), limit: MAX_FOUND };
    // A failed search counts as one without results, so the list says that there are no notes.
    const answer = await VrelkaPlugin.notes.suggestLinkTargets(options).catch(() => null);
    return answer?.suggestions ?? [];
  }

  function showFound(active) {
    const entries = found.map((one, index) =>
      make(
        "li",
        {
          id: `found-${index}`,
          role: "option",
          ariaSelected: String(index === active),
          // The field keeps the focus, so that leaving it doesn't close the list first.
          onmousedown: (event) => event.preventDefault(),
          onclick: () => choose(one),
        },
        one.title,
        make("small", {}, one.category),
      ),
    );
    const nothing = make("li", { className: "muted" }, t("noNotes"));
    results.replaceChildren(...(entries.length > 0 ? entries : [nothing]));
    results.hidden = false;
    where.ariaExpanded = "true";
    where.setAttribute("aria-activedescendant", entries.length > 0 ? `found-${active}` : "");
    entries[active]?.scrollIntoView({ block: "nearest" });
  }

  function followKeys(event) {
    if (results.hidden) return;
    // The active entry is read from the drawn list. With nothing found it is -1, which is why the
    // keys below ask for a count first.
    const active = found.findIndex((_, index) => byId(`found-${index}`)?.ariaSelected === "true");
    const count = found.length;
    // Who types a title and goes on means the first that was found.
    if (event.key === "Tab" && count && !note) choose(found[active]);
    if (event.key === "Tab") return;
    // The ends are joined: of three entries, ArrowDown on index 2 gives 0 and ArrowUp on index 0
    // gives 2.
    if (event.key === "ArrowDown" && count) showFound((active + 1) % count);
    else if (event.key === "ArrowUp" && count) showFound((active + count - 1) % count);
    else if (event.key === "Enter" && count) choose(found[active]);
    else if (event.key === "Escape") results.hidden = true;
    else return;
    // Keeps Enter from submitting the form and Escape from closing it.
    event.preventDefault();
  }

  async function submit(event) {
    event.preventDefault();
    const text = what.value.trim();
    // The disabled button marks a submission under way, so Enter can't add the task twice.
    if (!text || add.disabled) return;
    if (!note) {
      tell(t("chooseNote"));
      where.focus();
      return;
    }
    tell("");
    add.disabled = true;
    try {
      // Read afresh, because additionTo places the line by what the note's body ends with.
      const target = await VrelkaPlugin.notes.read(note.path);
      // With a day this gives "- [ ] Call 📅 2026-05-01", without one just "- [ ] Call".
      const line = `- [ ] ${text}${day ? ` 📅 ${day}` : ""}`;
      const status = await propose(additionTo(target, line));
      // Only an applied change closes the form. After a refusal it stays open with its input and
      // without a message.
      if (status === "applied") {
        VrelkaPlugin.storage.set(LAST_NOTE, target.path).catch(() => {});
        close();
        onAdded(target);
      } else if (status !== "denied") {
        tell(t("failed", { note: target.title }));
      }
    } catch (error) {
      tell(error.message);
    } finally {
      add.disabled = false;
    }
  }

  // The panel calls nameDay when the date or the language changes, since the button may say
  // "today".
  return { open, nameDay: nameChosenDay };
}
