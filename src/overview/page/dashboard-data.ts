// What the start pages, the status bar and the quick-access keys read of the open wiki.
import { inOwnFrame } from "../../basics/common/steps";
import { vrelkaAPI } from "../../bridge/page/api";
import { flattenNotes, textsRevision } from "../../frame/page/filesystem";
import { state } from "../../frame/page/state";
import type { NoteNode, ProjectConfig } from "../../wiki/common/records";
import type { DashboardTipContext } from "../common/dashboard-tips";
import {
  buildDashboardViewModel,
  D2_QUICK_ACCESS_MAX,
  type DashboardViewModel,
  dashboardConfigForDesign,
  SAVED_LAYOUT_KEYS,
} from "../common/dashboard-view-model";

export interface DashboardData {
  config: ProjectConfig;
  model: DashboardViewModel;
  /** The main categories, whatever notes they hold. */
  topicCount: number;
  tipContext: DashboardTipContext;
}

/** Kept, so that a page drawn again has its excerpts at once. */
const excerpts = new Map<string, string>();
/** Of the current state of the texts. */
let asked = { revision: 0, relPaths: new Set<string>() };
let wanted: string[] = [];
let showAnswers = () => {};

/** Going through ten thousand notes takes longer than a frame, and often none has changed. */
let lastRead: { of: unknown[]; model: DashboardViewModel } | null = null;

export function readDashboard(): DashboardData {
  const config = state.project.config ?? {};
  const model = readModel(config);
  const { customTemplates, backupPath } = config;
  return {
    config,
    model,
    topicCount: state.tree.filter(({ type }) => type === "folder").length,
    tipContext: {
      noteCount: model.notes.length,
      tagCount: model.stats.tagCount,
      customTemplateCount: Array.isArray(customTemplates) ? customTemplates.length : 0,
      backupConfigured: Boolean(backupPath),
    },
  };
}

/**
 * While the page before still stands. Also for the pages from which one goes back to the start: their
 * status bar names the last edited note anyway.
 */
export async function prepareDashboard(): Promise<void> {
  await inOwnFrame(readDashboard);
  await inOwnFrame(() => void readDashboard().model.allFirst);
}

function readModel(config = state.project.config ?? {}): DashboardViewModel {
  const designed = dashboardConfigForDesign(config);
  const layout = JSON.stringify(SAVED_LAYOUT_KEYS.map((key) => designed[key]));
  const of = [state.tree, layout];
  if (!lastRead || of.some((part, index) => part !== lastRead?.of[index])) {
    const model = buildDashboardViewModel({
      notes: flattenNotes(state.tree),
      config: designed,
    });
    lastRead = { of, model };
  }
  return lastRead.model;
}

/** What is known of it. The newest text is asked for, and `showExcerptsLater` shows it. */
export function excerptOf({ relPath }: Pick<NoteNode, "relPath">): string {
  const revision = textsRevision();
  if (asked.revision !== revision) {
    asked = { revision, relPaths: new Set() };
    wanted = [];
  }
  if (!asked.relPaths.has(relPath)) {
    asked.relPaths.add(relPath);
    // Rows are drawn many at a time.
    if (wanted.push(relPath) === 1) setTimeout(loadExcerpts);
  }
  return excerpts.get(relPath) ?? "";
}

export const isExcerptKnown = ({ relPath }: Pick<NoteNode, "relPath">): boolean =>
  excerpts.has(relPath);

async function loadExcerpts(): Promise<void> {
  const relPaths = wanted;
  wanted = [];
  if (relPaths.length === 0) return;
  const { revision } = asked;
  // Without an answer the rows keep what they show, and the next page asks again.
  const answers = await vrelkaAPI.texts.readExcerpts(revision, relPaths).catch(() => null);
  if (!answers) asked.relPaths.clear();
  if (!answers || revision !== asked.revision) return;
  for (const [index, relPath] of relPaths.entries()) excerpts.set(relPath, answers[index] ?? "");
  showAnswers();
}

/** `show` runs whenever texts have come, for the rows that were drawn by then. */
export function whenExcerptsCome(isCurrent: () => boolean, show: () => void): void {
  showAnswers = () => {
    if (isCurrent()) show();
  };
}

/** For the rows of a page, also those that are drawn later. The page is complete without them. */
export function showExcerptsLater(
  page: HTMLElement,
  isCurrent: () => boolean,
  selector: string,
  noText = "",
): void {
  whenExcerptsCome(isCurrent, () => {
    for (const excerpt of page.querySelectorAll(selector)) {
      const note = {
        relPath: excerpt.closest<HTMLElement>("[data-relpath]")?.dataset.relpath ?? "",
      };
      const text = excerptOf(note) || (isExcerptKnown(note) ? noText : "");
      // An unchanged text written again would cost a layout of the page.
      if (excerpt.textContent !== text) excerpt.textContent = text;
    }
  });
}

export const lastEditedNote = (): NoteNode | null => readModel().recent[0] ?? null;

/** The pinned notes that were changed last. */
export const quickAccessNotes = (): NoteNode[] =>
  readModel().pinnedAll.slice(0, D2_QUICK_ACCESS_MAX);
