// Builds the parts of the sync dialog. What they do stands in the dialog itself.
import { dialogButton, dialogCloseX } from "../../frame/page/dialogs/dialog";
import { element } from "../../frame/page/element";
import { createDialogInlineIcon } from "../../frame/page/icons";
import { t } from "../../i18n/page/i18n";
import { DEFAULT_SYNC_INTERVAL, SYNC_INTERVAL_OPTIONS } from "../common/sync-intervals";

/**
 * Creates the dialog's elements and hands them out as one object whose type is inferred from what
 * `createSyncForm` returns, so a part added there is known to the callers at once. The elements
 * are detached and have no listeners from here. The caller fills the fields, calls `fillIntervals`
 * for the empty select, appends the overlay and wires the rest. The small helpers below give
 * fields, switches and buttons their common markup.
 */
export type SyncForm = ReturnType<typeof createSyncForm>;

/**
 * The ids are fixed, so two of these forms must not be in the document together. What depends on
 * the state starts hidden or empty: the warning, the status line, the retry row, the conflicts,
 * the history and the pill.
 */
export function createSyncForm() {
  const headline = element("strong", { id: "syncStatusHeadline" }, "WebDAV / Nextcloud");
  const subline = element("span", { id: "syncStatusSubline" }, t("app.ui.syncSubline"));
  const pill = element("span", { id: "syncStatusPill", class: "sync-pill" });
  const url = textField("syncModalUrl", { placeholder: t("app.sy.urlPlaceholder") });
  const user = textField("syncModalUser");
  const password = textField("syncModalPass", { type: "password" });
  const auto = switchRow(
    "syncModalAuto",
    "syncAutoLabel",
    t("app.sy.auto"),
    t("app.ui.syncAutoDesc"),
  );
  const remember = switchRow(
    "syncModalRemember",
    "syncRememberLabel",
    t("app.sy.remember"),
    t("app.ui.syncRememberDesc"),
  );
  const selfSigned = switchRow(
    "syncModalSelfSigned",
    "syncSelfSignedLabel",
    t("app.sy.selfSigned"),
    t("app.ui.syncSelfSignedDesc"),
  );
  selfSigned.row.title = t("app.sy.selfSignedTitle");
  const interval = element("select", { id: "syncModalInterval", class: "prompt-input" });
  const certWarning = element(
    "p",
    { id: "syncCertWarning", class: "sync-warning", role: "alert", hidden: true },
    t("app.sy.certWarning"),
  );
  // With the role `status`, screen readers announce the text when it changes, without moving the
  // focus.
  const status = element("div", {
    id: "syncModalStatus",
    class: "sync-status-line",
    role: "status",
    hidden: true,
  });
  const retryRow = element("div", { id: "syncRetryRow", class: "sync-choices", hidden: true });
  const conflicts = element("div", {
    id: "syncConflictList",
    class: "sync-conflicts",
    hidden: true,
  });
  // `aria-controls` has to match the id of the history list below.
  const historyToggle = element("button", {
    type: "button",
    class: "btn sync-history-toggle",
    id: "syncHistoryToggle",
    "aria-controls": "syncHistoryList",
  });
  const history = element("div", { id: "syncHistoryList", class: "sync-history", hidden: true });
  // Address, password, switches and the certificate warning all lie within this element. While it
  // is closed they can't be seen, and while it is open it pushes the status line and the conflicts
  // down.
  const setup = element(
    "details",
    { class: "sync-setup" },
    element("summary", {}, t("app.sy.setup")),
    element(
      "div",
      { class: "sync-card sync-fields" },
      labelled(t("app.sy.url"), url),
      labelled(t("app.sy.user"), user),
      labelled(t("app.sy.pass"), password),
    ),
    element(
      "div",
      { class: "sync-card" },
      auto.row,
      element(
        "label",
        { id: "syncIntervalRow", class: "sync-row" },
        element("span", { class: "sync-row-text" }, t("app.sy.interval")),
        interval,
      ),
      remember.row,
      selfSigned.row,
      certWarning,
    ),
  );
  const close = dialogCloseX();
  const test = actionButton("test", "network/plug", t("app.sy.test"));
  const upload = actionButton("upload", "network/cloud", t("app.sy.uploadShort"));
  upload.title = t("app.sy.uploadTitle");
  // The action name is written into the markup as `data-action`, where the tests look for it.
  const syncAll = actionButton("syncall", "dev/git-merge", t("app.sy.syncConfirm"), "primary");

  const dialog = element(
    "div",
    { class: "prompt-modal sync-modal" },
    close,
    element(
      "div",
      { class: "prompt-title sync-title" },
      createDialogInlineIcon("network/cloud"),
      t("app.sy.title"),
    ),
    element(
      "div",
      { class: "dialog-body sync-body" },
      element(
        "div",
        { id: "syncStatusCard", class: "sync-card sync-status-card" },
        element("div", { class: "sync-row-text" }, headline, subline),
        pill,
      ),
      setup,
      status,
      retryRow,
      conflicts,
      historyToggle,
      history,
    ),
    element("div", { class: "prompt-actions sync-actions" }, test, upload, syncAll),
  );
  // `auto`, `remember` and `selfSigned` are pairs of `input` and `row`, unlike the plain elements
  // beside them. The overlay already contains the dialog, so appending it puts everything in
  // place.
  return {
    overlay: element("div", { class: "prompt-overlay sync-overlay" }, dialog),
    dialog,
    close,
    setup,
    subline,
    pill,
    url,
    user,
    password,
    auto,
    remember,
    selfSigned,
    interval,
    certWarning,
    status,
    retryRow,
    conflicts,
    historyToggle,
    history,
    test,
    upload,
    syncAll,
  };
}

/** An interval that only the configuration names stays what it is. */
export function fillIntervals(list: HTMLSelectElement, selected = DEFAULT_SYNC_INTERVAL): void {
  // `map` makes a new array, so adding and sorting below leave the shared options untouched.
  const options: { minutes: number; label: string }[] = SYNC_INTERVAL_OPTIONS.map((option) => ({
    minutes: option.minutes,
    label: t(option.label),
  }));
  if (!options.some(({ minutes }) => minutes === selected)) {
    // Only the first `5` is replaced. If the text reads `5 Min.`, an unlisted interval of 45
    // becomes `45 Min.`, without a translation of its own.
    const label = t("app.syncInterval.min5").replace("5", String(selected));
    options.push({ minutes: selected, label });
    // Puts the added interval in its place by size, not at the end.
    options.sort((one, other) => one.minutes - other.minutes);
  }
  list.replaceChildren(
    ...options.map(({ minutes, label }) => element("option", { value: minutes }, label)),
  );
  // Has to come after the options are in the list, because a select takes only a value that one of
  // them has. The step above makes sure that there is one.
  list.value = String(selected);
}

function textField(id: string, attributes: Record<string, string> = {}): HTMLInputElement {
  const common = {
    id,
    type: "text",
    class: "prompt-input",
    autocomplete: "off",
    spellcheck: "false",
  };
  // The later spread wins, so the password field replaces the type `text` with its own and keeps
  // the rest.
  return element("input", { ...common, ...attributes });
}

function labelled(label: string, field: HTMLElement): HTMLLabelElement {
  // The label encloses the field, which links the two without a `for` attribute.
  return element("label", { class: "sync-field" }, element("span", {}, label), field);
}

function switchRow(id: string, rowId: string, label: string, description: string) {
  // Derived from the id of the switch, so `syncModalAuto` gets `syncModalAutoNote` and the notes
  // of several rows stay distinct.
  const noteId = `${id}Note`;
  const note = element("span", { class: "sync-row-note", id: noteId }, description);
  // The enclosing label also contains the note. `aria-label` keeps the note out of the switch's
  // name, and `aria-describedby` gives it as the description instead. It remains a checkbox, so
  // its state is read from `checked`.
  const input = element("input", {
    id,
    type: "checkbox",
    role: "switch",
    class: "sync-switch",
    "aria-label": label,
    "aria-describedby": noteId,
  });
  const text = element("span", { class: "sync-row-text" }, element("span", {}, label), note);
  return { input, row: element("label", { id: rowId, class: "sync-row" }, text, input) };
}

function actionButton(
  action: string,
  icon: string,
  label: string,
  look: "primary" | "" = "",
): HTMLButtonElement {
  const button = dialogButton(action, label, look);
  // Put before the label that `dialogButton` has already set, so the text stays.
  button.prepend(createDialogInlineIcon(icon));
  return button;
}
