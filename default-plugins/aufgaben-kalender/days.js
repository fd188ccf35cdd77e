// Days, written "YYYY-MM-DD", the month that shows them, and the choice of a date.

const dateOf = (day) => new Date(`${day}T12:00:00`);

/**
 * Built from local parts, as toISOString would give the UTC day. The padding makes days compare
 * and sort correctly as plain strings.
 */
function dayOf(date) {
  const parts = [date.getFullYear(), date.getMonth() + 1, date.getDate()];
  return parts.map((part) => String(part).padStart(2, "0")).join("-");
}

const today = () => dayOf(new Date());

/**
 * setDate carries over the month's end: 2026-01-31 plus 1 becomes January 32, which is 2026-02-01.
 * Negative counts work too. Starting from noon keeps a clock change from shifting the day.
 */
function addDays(day, count) {
  const date = dateOf(day);
  date.setDate(date.getDate() + count);
  return dayOf(date);
}

/** The same day of another month, or that month's last one. */
function addMonths(day, count) {
  const date = dateOf(day);
  const wanted = date.getDate();
  // The first exists in every month. From January 31, setMonth would otherwise run past February
  // into March.
  date.setDate(1);
  date.setMonth(date.getMonth() + count);
  // Day 0 of the following month is the last of this one: 2026-01-31 plus one month finds 28 and
  // gives 2026-02-28.
  const last = new Date(date.getFullYear(), date.getMonth() + 1, 0).getDate();
  date.setDate(Math.min(wanted, last));
  return dayOf(date);
}

/** Making one takes longer than drawing a task. */
const formats = new Map();

function formatDay(day, options) {
  // The locale is part of the key, so a change of language doesn't bring back formats of the old
  // one.
  const key = VrelkaPlugin.locale + JSON.stringify(options);
  const format = formats.get(key) ?? new Intl.DateTimeFormat(VrelkaPlugin.locale, options);
  formats.set(key, format);
  return format.format(dateOf(day));
}

function nameDay(day) {
  if (day === today()) return t("today");
  if (day === addDays(today(), 1)) return t("tomorrow");
  const isThisYear = day.slice(0, 4) === today().slice(0, 4);
  return formatDay(day, {
    day: "numeric",
    month: "short",
    year: isThisYear ? undefined : "numeric",
  });
}

/** How many days of its week lie before it. */
function placeInWeek(day) {
  const locale = new Intl.Locale(VrelkaPlugin.locale);
  // Engines offer the week's data as a method, as a property or not at all; then Monday counts as
  // first.
  const { firstDay = 1 } = locale.getWeekInfo?.() ?? locale.weekInfo ?? {};
  // getDay has Sunday as 0, firstDay as 7. With Monday first, Sunday gives (0 - 1 + 7) % 7 = 6;
  // with Sunday first, (0 - 7 + 7) % 7 = 0.
  return (dateOf(day).getDay() - firstDay + 7) % 7;
}

/**
 * A month around one day. `countOf` answers how many tasks a day has; `onMove` hears of the day that
 * the keyboard or another month leads to, `onPick` of a chosen one.
 */
function createMonth({ name, onPick, onMove = () => {}, countOf = () => 0 }) {
  const element = make("div", { className: "month" });
  let current = today();

  // Doesn't call onMove, so the panel can set the day without being called back.
  function show(day = current) {
    current = day;
    redraw(element, [drawHead(), drawDays()]);
  }

  function move(day) {
    show(day);
    onMove(day);
  }

  function drawHead() {
    const step = (key, day, sign) =>
      button(
        { id: `${name}-${key}`, title: t(key), ariaLabel: t(key), onclick: () => move(day) },
        sign,
      );
    const title = formatDay(current, { month: "long", year: "numeric" });
    return make(
      "div",
      { className: "month-head" },
      make("strong", { ariaLive: "polite" }, title),
      ...(isInMonth(today()) ? [] : [step("today", today(), t("today"))]),
      step("previousMonth", addMonths(current, -1), "‹"),
      step("nextMonth", addMonths(current, 1), "›"),
    );
  }

  function drawDays() {
    const first = `${current.slice(0, 8)}01`;
    const start = addDays(first, -placeInWeek(first));
    // Six weeks hold any month, as at most 6 + 31 days are needed. May 2026 begins on a Friday:
    // with Monday first, the grid starts on 2026-04-27, and the sixth week, all June, is dropped.
    const weeks = Array.from({ length: 6 }, (_, week) =>
      Array.from({ length: 7 }, (_, day) => addDays(start, week * 7 + day)),
    ).filter((days) => days.some(isInMonth));
    // Taken from the first week drawn, so the names follow the locale's first day.
    const names = weeks[0].map((day) => make("span", {}, formatDay(day, { weekday: "short" })));
    return make(
      "div",
      { className: "days", onkeydown: followKeys },
      ...names,
      ...weeks.flat().map(drawDay),
    );
  }

  const isInMonth = (day) => day.slice(0, 7) === current.slice(0, 7);

  function drawDay(day) {
    const count = countOf(day);
    const classes = {
      outside: !isInMonth(day),
      today: day === today(),
      past: day < today(),
    };
    const title = formatDay(day, { weekday: "long", day: "numeric", month: "long" });
    return button(
      {
        id: `${name}-${day}`,
        className: Object.keys(classes)
          .filter((key) => classes[key])
          .join(" "),
        tabIndex: day === current ? 0 : -1,
        ariaLabel: count ? t("openTasks", { day: title, count }) : title,
        ariaPressed: String(day === current),
        // A click reports through onPick alone, not through onMove.
        onclick: () => {
          show(day);
          onPick(day);
        },
      },
      String(dateOf(day).getDate()),
      ...(count ? [make("small", {}, String(count))] : []),
    );
  }

  function followKeys(event) {
    const steps = {
      ArrowLeft: () => addDays(current, -1),
      ArrowRight: () => addDays(current, 1),
      ArrowUp: () => addDays(current, -7),
      ArrowDown: () => addDays(current, 7),
      Home: () => addDays(current, -placeInWeek(current)),
      End: () => addDays(current, 6 - placeInWeek(current)),
      PageUp: () => addMonths(current, -1),
      PageDown: () => addMonths(current, 1),
    };
    // Other keys keep their effect, so Enter and Space still press the focused day.
    if (!Object.hasOwn(steps, event.key)) return;
    event.preventDefault();
    move(steps[event.key]());
    // Only after move, which has changed current and drawn its button, perhaps in another month.
    byId(`${name}-${current}`).focus();
  }

  return { element, show, focus: () => byId(`${name}-${current}`).focus() };
}

/** Asks for a date: the usual ones at once, every other in a month. Null is no date. */
function createDateChoice({ name, day, onPick }) {
  // Without onMove, walking through the days with the keyboard chooses nothing yet.
  const month = createMonth({ name, onPick });
  // createMonth draws nothing until show is called. The focus returned below also needs the
  // element to be in the document, because it looks the day up by id.
  month.show(day ?? today());
  const usual = [
    ["today", today()],
    ["tomorrow", addDays(today(), 1)],
    ["nextWeek", addDays(today(), 7)],
    ["noDate", null],
  ];
  const buttons = usual.map(([key, value]) => button({ onclick: () => onPick(value) }, t(key)));
  const element = make(
    "div",
    { className: "date-choice" },
    make("div", { className: "bar" }, ...buttons),
    month.element,
  );
  return { element, focus: month.focus };
}
