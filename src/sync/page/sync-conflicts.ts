// The list of conflicts in the sync dialog, where the user decides each one.
import { vrelkaAPI } from "../../bridge/page/api";
import { dialogButton } from "../../frame/page/dialogs/dialog";
import { element } from "../../frame/page/element";
import { readableIpcErrorMessage } from "../../frame/page/entry-mutation";
import { formatBytes, formatDateTime } from "../../frame/page/format";
import { refreshAll } from "../../frame/page/refresh";
import { t } from "../../i18n/page/i18n";
import type { ConflictResolution, SyncConflict, SyncCredentials } from "../common/records";

/** More would only hold up the dialog; the next sync brings those that are left. */
const MOST_SHOWN = 100;

/**
 * The end of the queue for `inTurn`. It belongs to the module, so rows of a list that has been
 * rendered anew still wait for those of the one before.
 */
let lastTurn: Promise<unknown> = Promise.resolve();

interface ConflictList {
  currentCredentials: () => SyncCredentials;
  /** Hears how many are left each time one is settled. */
  onSettled: (left: number) => void;
}

/**
 * What is shown of one side of a conflict, already formatted. `text` is undefined where no
 * difference is known, and empty where this side has no line of its own.
 */
interface Version {
  label: string;
  isFolder: boolean;
  time: string;
  size: string;
  /** A line that only this version has. */
  text: string | undefined;
}

/**
 * Replaces whatever the list showed before. With 130 conflicts it shows 100 rows and a line that
 * tells of 30 more.
 */
export function renderConflicts(
  list: HTMLElement,
  conflicts: readonly SyncConflict[],
  { currentCredentials, onSettled }: ConflictList,
): void {
  // Counts all that can be decided, not only those shown. Of 130 such conflicts, the first one
  // settled reports 129.
  let left = countDecidable(conflicts);
  const settled = () => onSettled(--left);
  const rows = conflicts
    .slice(0, MOST_SHOWN)
    .map((conflict) => conflictRow(conflict, currentCredentials, settled));
  // Taken before the extra line joins `rows`, which would otherwise be counted as a conflict.
  const hidden = conflicts.length - rows.length;
  if (hidden > 0) rows.push(element("p", {}, t("app.sy.moreConflicts", { count: hidden })));
  list.replaceChildren(...rows);
  list.hidden = conflicts.length === 0;
}

/** The others only tell what has to change first. */
export function countDecidable(conflicts: readonly SyncConflict[]): number {
  return conflicts.filter(({ hasNoChoice }) => !hasNoChoice).length;
}

/**
 * Builds one card and keeps it up to date while its conflict is being settled. A conflict without
 * a choice gets its reason but no buttons.
 */
function conflictRow(
  conflict: SyncConflict,
  currentCredentials: () => SyncCredentials,
  settled: () => void,
): HTMLElement {
  const { relPath, projectPath, reason } = conflict;
  const reasonLine = element("p", { class: "sync-conflict-reason", role: "status" }, reason);
  const buttons = choicesOf(conflict).map(([resolution, label]) => {
    const button = dialogButton(resolution, label);
    button.addEventListener("click", () => void resolve(resolution));
    return button;
  });
  const row = element(
    "div",
    { class: "sync-card sync-conflict", "data-rel-path": relPath },
    // What concerns the whole server names no file.
    ...(relPath ? [element("strong", {}, relPath)] : []),
    reasonLine,
    ...versionLines(conflict),
    ...consequence(conflict),
  );
  if (buttons.length > 0) {
    row.append(element("div", { class: "sync-choices" }, ...buttons));
  }

  async function resolve(resolution: ConflictResolution): Promise<void> {
    // All of them, so that no second decision for the same file can follow while the first is
    // waiting its turn.
    for (const button of buttons) button.disabled = true;
    try {
      // The credentials are read at the click, so what was typed after the list was rendered
      // counts.
      const request = { ...currentCredentials(), relPath, projectPath, resolution };
      const answer = await inTurn(() => vrelkaAPI.syncApi.resolveConflict(request));
      // An answer that carries an error takes the same way as a rejected call: the reason line
      // shows it, the buttons come back and the conflict still counts as left.
      if ("error" in answer) throw new Error(answer.error || t("app.sy.lastFailed", { error: "" }));
    } catch (error) {
      reasonLine.textContent = readableIpcErrorMessage(error);
      for (const button of buttons) button.disabled = false;
      return;
    }
    row.classList.add("is-resolved");
    reasonLine.textContent = t("app.sy.resolved");
    // The file name is looked up before the children are replaced. It is null for a conflict
    // without a path, and then only the reason line stays.
    row.replaceChildren(
      ...[row.querySelector("strong"), reasonLine].filter((part) => part !== null),
    );
    // Comes before the refresh, so the count is right even if refreshing takes long or fails.
    settled();
    await refreshAll();
  }

  return row;
}

/** The back end settles one at a time and refuses a second. */
export function inTurn<Answer>(work: () => Promise<Answer>): Promise<Answer> {
  // The caller gets the failure of its own work, while `lastTurn` holds a promise that has
  // swallowed it. Without that, one failed turn would keep all later work from starting.
  const answer = lastTurn.then(work);
  lastTurn = answer.catch(() => {});
  return answer;
}

function choicesOf({
  localExists,
  remoteExists,
  hasNoChoice,
}: SyncConflict): [ConflictResolution, string][] {
  if (hasNoChoice) return [];
  const choices: [ConflictResolution, string][] = [
    ["keep-local", t("app.sy.keepMine")],
    ["keep-remote", t("app.sy.keepCloud")],
  ];
  // Keeping both needs two versions; where one was deleted, only the choice between the two sides
  // is left.
  if (localExists && remoteExists) choices.push(["keep-both", t("app.sy.keepBoth")]);
  return choices;
}

/** To keep a version that was deleted deletes the other one too. */
function consequence({ localExists, remoteExists, hasNoChoice }: SyncConflict): HTMLElement[] {
  if (hasNoChoice || localExists === remoteExists) return [];
  // The choice named is the one for the side where the file is gone. If it exists only here,
  // keeping the server's version deletes it here.
  const text = t(localExists ? "app.sy.keepCloudDeletes" : "app.sy.keepMineDeletes");
  return [element("p", { class: "sync-row-note" }, text)];
}

/** Where both versions are there, only what sets them apart. */
function versionLines(conflict: SyncConflict): HTMLElement[] {
  const { localExists, localMtime, localSize, remoteExists, remoteLastmod, remoteSize } = conflict;
  const { difference, folder } = conflict;
  // Without a size on either side there is nothing to compare, so the card shows no versions.
  if (localSize === null && remoteSize === null) return [];
  const here: Version = {
    label: t("app.sy.yourVersion"),
    isFolder: folder === "local",
    time: formatDateTime(localMtime),
    size: formatBytes(localSize),
    text: difference?.local,
  };
  const there: Version = {
    label: t("app.sy.cloudVersion"),
    isFolder: folder === "remote",
    time: formatDateTime(remoteLastmod),
    size: formatBytes(remoteSize),
    text: difference?.remote,
  };
  const all = ["time", "size"] as const;
  if (!remoteExists) return [versionLine(here, all)];
  if (!localExists) return [versionLine(there, all)];
  // Compares the formatted texts, so two values that look the same to the user count as equal.
  const different = all.filter((fact) => here[fact] !== there[fact]);
  // Where differing lines are known, they say more than a size, so only the time may stand beside
  // them.
  const telling = difference ? different.filter((fact) => fact === "time") : different;
  // If neither time nor size differs and no lines are known, both facts are shown after all. With
  // known lines and equal times the list stays empty, and the lines speak alone.
  const facts = telling.length > 0 || difference ? telling : all;
  return [versionLine(here, facts), versionLine(there, facts)];
}

function versionLine(version: Version, shown: readonly ("time" | "size")[]): HTMLElement {
  const { label, isFolder, text } = version;
  const facts = isFolder ? [t("app.sy.aFolder")] : shown.map((fact) => version[fact]);
  // Only the empty text gets this note, since undefined means that nothing is known about the
  // lines.
  if (text === "") facts.push(t("app.sy.nothingElse"));
  return element(
    "div",
    { class: "sync-row-note" },
    `${label} ${facts.join(" · ")}`,
    ...(text ? [element("q", { class: "sync-version" }, text)] : []),
  );
}
