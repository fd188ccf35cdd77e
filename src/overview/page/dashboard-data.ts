// What the start pages, the status bar and the quick-access keys read of the open wiki.
import { flattenNotes, getSearchDocuments, readNote } from "../../frame/page/filesystem";
import { stripMarkdownSyntax } from "../../frame/page/markdown-text";
import { state } from "../../frame/page/state";
import type { NoteNode, ProjectConfig, SearchDocument } from "../../wiki/common/records";
import type { DashboardTipContext } from "../common/dashboard-tips";
import {
  activeNotes,
  buildDashboardViewModel,
  D2_QUICK_ACCESS_MAX,
  type DashboardViewModel,
  dashboardConfigForDesign,
  dashboardExcerptFor,
  dashboardNoteTitle,
  isPinned,
  newestFirst,
  newestNote,
} from "../common/dashboard-view-model";

export interface DashboardData {
  config: ProjectConfig;
  model: DashboardViewModel;
  /** The main categories, whatever notes they hold. */
  topicCount: number;
  tipContext: DashboardTipContext;
}

/** Every note with its text. Kept, so that a page drawn again has its excerpts at once. */
let read: SearchDocument[] = [];
let texts = new Map<string, Pick<SearchDocument, "title" | "body">>();

export function readDashboard(): DashboardData {
  const config = state.project.config ?? {};
  const model = buildDashboardViewModel({
    notes: flattenNotes(state.tree),
    config: dashboardConfigForDesign(config),
  });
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

/** Loads what `excerptOf` reads. When that fails, it goes on with what it had. */
export async function loadExcerpts(): Promise<void> {
  const documents = await getSearchDocuments().catch(() => read);
  if (documents === read) return;
  read = documents;
  texts = new Map(documents.map((document) => [document.relPath, document]));
}

/** Reads what that did not bring. A note that can't be read has no excerpt. */
export async function loadMissingTexts(notes: readonly NoteNode[]): Promise<void> {
  const missing = new Set(notes.filter(({ relPath }) => !texts.has(relPath)));
  const reads = [...missing].map(async (note) => {
    const { body } = await readNote(note.relPath);
    texts.set(note.relPath, { title: dashboardNoteTitle(note), body });
  });
  await Promise.allSettled(reads);
}

/** The texts of the notes, for excerpts. There are none until they are loaded. */
export const bodyByRelPath = { get: textBelowTitle };
export const areTextsLoaded = (): boolean => read.length > 0;

export const excerptOf = (note: Pick<NoteNode, "relPath">): string =>
  dashboardExcerptFor(note, bodyByRelPath, stripMarkdownSyntax);

/** For rows that were drawn before the texts were there. */
function showExcerpts(page: HTMLElement, selector: string, noText = ""): void {
  for (const excerpt of page.querySelectorAll(selector)) {
    const row = excerpt.closest<HTMLElement>("[data-relpath]");
    const text = excerptOf({ relPath: row?.dataset.relpath ?? "" }) || noText;
    // An unchanged text written again would cost a layout of the page.
    if (excerpt.textContent !== text) excerpt.textContent = text;
  }
}

/** A page is complete without them. */
export async function showExcerptsLater(
  page: HTMLElement,
  isCurrent: () => boolean,
  selector: string,
  noText?: string,
): Promise<void> {
  await loadExcerpts();
  if (isCurrent()) showExcerpts(page, selector, noText);
}

export const lastEditedNote = (): NoteNode | null =>
  newestNote(activeNotes(flattenNotes(state.tree))) ?? null;

/** The pinned notes that were changed last. */
export function quickAccessNotes(): NoteNode[] {
  const pinned = activeNotes(flattenNotes(state.tree)).filter(isPinned);
  return newestFirst(pinned).slice(0, D2_QUICK_ACCESS_MAX);
}

/** New notes begin with their title, which stands beside the excerpt already. */
function textBelowTitle(relPath: string): string {
  const { title = "", body = "" } = texts.get(relPath) ?? {};
  const text = body.trimStart();
  const heading = `# ${title}`;
  const isHeading = text.startsWith(heading) && /^[\r\n]?$/.test(text.charAt(heading.length));
  return isHeading ? text.slice(heading.length) : text;
}
