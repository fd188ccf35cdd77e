// Writes the open note, or the whole wiki, to a file that the user chooses.

import { escapeHtml } from "../../basics/common/escape-html";
import { vrelkaAPI } from "../../bridge/page/api";
import { renderPreview } from "../../editor/page/editor";
import { getEditorContent } from "../../editor/page/open-text";
import { loadPreviewLibraries } from "../../editor/page/preview/lazy-library";
import { showMessageDialog } from "../../frame/page/dialogs/dialog";
import { showFailure } from "../../frame/page/entry-mutation";
import { svgIcon } from "../../frame/page/icons";
import { commandsFor, runCommand } from "../../frame/page/menus/commands";
import { chooseFromMenu } from "../../frame/page/menus/menu-button";
import { renderSimpleContextMenuItems } from "../../frame/page/menus/menu-items";
import { state } from "../../frame/page/state";
import { noteIndex } from "../../frame/page/writing-page";
import { type MessageKey, t, tLines } from "../../i18n/page/i18n";
import { buildStandaloneNoteHtml } from "../common/standalone-html";
import { parseTags } from "../common/tags";
import { signedLabel } from "./button-menu";
import { fieldText, firstHeading, printShownNote, shownTitle } from "./print";

/**
 * Offers the export formats and the export commands of plugins in one menu, and carries out the
 * choice. Each format pairs its labels with a function that writes the file, and one runner calls
 * that function and reports success or failure. Markdown and HTML take the text from the editor,
 * so changes that are not saved yet are included. For HTML the note is rendered again and then
 * stripped of what works only inside the application.
 */
interface Export {
  label: MessageKey;
  /** Names the file that was written. */
  done: MessageKey;
  /** Asks for the file and writes it; the suggested name has no ending yet. */
  write: (name: string) => Promise<unknown>;
}

/**
 * The keys serve as the choices of the menu, and their order here is the order shown there.
 */
const EXPORTS = {
  md: {
    label: "export.markdown",
    done: "app.ed.exportMdDone",
    write: (name) => vrelkaAPI.exportApi.saveMarkdown(getEditorContent(), `${name}.md`),
  },
  html: {
    label: "export.html",
    done: "app.ui.exportHtmlDone",
    write: async (name) => vrelkaAPI.exportApi.saveHtml(await standaloneHtml(), `${name}.html`),
  },
  pdf: {
    label: "export.pdf",
    done: "app.ui.exportPdfDone",
    // The PDF is written from within printShownNote, which is handed the export as a callback.
    write: (name) => printShownNote(() => vrelkaAPI.exportApi.notePdf(`${name}.pdf`)),
  },
  zip: {
    label: "export.zip",
    done: "app.ed.exportWikiDone",
    // Concerns the whole wiki, so the name suggested for the note is not used.
    write: () => vrelkaAPI.exportApi.projectZip(),
  },
} as const satisfies Record<string, Export>;

export async function triggerExportMenuFlow(button: HTMLElement): Promise<void> {
  const choice = await showExportMenu(button);
  // Export commands are told from formats by their prefix: an id must begin with "plugin:", since
  // any other choice is looked up in EXPORTS. A dismissed menu gives null and does neither.
  if (choice?.startsWith("plugin:")) await runCommand(choice);
  else if (choice) await runExport(EXPORTS[choice as keyof typeof EXPORTS]);
}

/** Completes with the choice, or with null when the menu was dismissed. */
export async function showExportMenu(anchor: HTMLElement): Promise<string | null> {
  const formats = Object.entries(EXPORTS).map(([choice, { label }]) => ({
    label: signedLabel(t(label)),
    data: { choice },
  }));
  // Titles of commands come from elsewhere and go into HTML, so they are escaped; a command
  // without a title gets an empty label.
  const commands = commandsFor("export").map(({ id, title }) => ({
    label: `<span class="plugin-menu-label">${escapeHtml(title?.() ?? "")}</span>`,
    data: { choice: id },
  }));
  // The line is drawn only if commands follow it.
  const separator = commands.length > 0 ? [{ separator: true as const }] : [];
  const items = renderSimpleContextMenuItems([...formats, ...separator, ...commands]);
  const hint = tLines("export.securityHint").map(escapeHtml).join("<br>");
  const chosen = await chooseFromMenu(anchor, {
    label: t("export.label"),
    html: `${items}<p class="export-security-hint">${hint}</p>`,
  });
  return chosen?.choice ?? null;
}

async function runExport({ done, write }: Export): Promise<void> {
  try {
    const result = (await write(suggestedName())) as { saved?: boolean; filePath?: string } | null;
    // A result of null, or one without saved, ends quietly with no message.
    if (!result?.saved) return;
    await showMessageDialog({
      title: t("app.ed.exportDoneTitle"),
      message: t(done, { path: result.filePath ?? "" }),
    });
  } catch (error) {
    console.error("[Vrelka Wiki] Export fehlgeschlagen:", error);
    await showFailure(t("app.ui.exportFailedTitle"), error);
  }
}

/** As the page shows it now, with changes that are not saved yet. */
async function standaloneHtml(): Promise<string> {
  // The same title is used for the file's heading and for finding the note's own heading, which
  // would otherwise repeat it.
  const title = shownTitle() || t("app.ed.noteFallbackTitle");
  const sanitizedBodyHtml = await renderMarkdownForExport(getEditorContent(), title);
  return buildStandaloneNoteHtml({
    title,
    tags: parseTags(fieldText("noteTagsInput")),
    category: document.getElementById("noteCategoryBadge")?.textContent ?? "",
    sanitizedBodyHtml,
    mathCss: getLoadedMathCss(),
  });
}

/** Wiki links stay as plain text: their notes are not in the file. The title stands there already. */
async function renderMarkdownForExport(markdown: string, title: string): Promise<string> {
  // Rendering must wait until the preview's libraries are loaded.
  await loadPreviewLibraries();
  const projectPath = state.project.path;
  // The content of a template is inert: its pictures are not loaded and its scripts do not run
  // while it is being changed.
  const page = document.createElement("template");
  page.innerHTML = renderPreview(markdown, {
    noteIndex: noteIndex(),
    projectPath,
    standalone: true,
  });
  const heading = firstHeading(page.content);
  // Removed only if it equals the title: under the title "Plan", a heading "Plan" goes, while
  // "Plan B" stays.
  if (heading?.textContent.trim() === title) heading.remove();
  // Without its href the element keeps its text but leads nowhere.
  for (const link of page.content.querySelectorAll("a.wiki-link")) link.removeAttribute("href");
  for (const table of page.content.querySelectorAll("table")) {
    for (const name of ["title", "tabindex"]) table.removeAttribute(name);
  }
  const icons = page.content.querySelectorAll<HTMLImageElement>("img.preview-lib-icon");
  // The icons are fetched side by side, and the page is read out only when each has been replaced.
  // A fetch that rejects makes the whole export fail, which runExport reports.
  await Promise.all([...icons].map(drawIconInPlace));
  return page.innerHTML;
}

/** The pictures of the icon library lie in the application, where the file can't reach them. */
async function drawIconInPlace(image: HTMLImageElement): Promise<void> {
  const response = await fetch(image.getAttribute("src") ?? "");
  // An answer with an error status costs only the picture; its alternative text takes the place.
  if (!response.ok) {
    image.replaceWith(image.alt);
    return;
  }
  const drawing = svgIcon(await response.text());
  // In the file the drawing stands for the picture, so it must be visible to screen readers and
  // carry the picture's text as its name.
  drawing.removeAttribute("aria-hidden");
  drawing.setAttribute("role", "img");
  drawing.setAttribute("aria-label", image.alt);
  image.replaceWith(drawing);
}

/** The rules that the page shows formulas with. */
export function getLoadedMathCss(): string {
  // The sheet is found by its address; inline sheets have none, hence the optional call. Without a
  // match the result is an empty text.
  const sheet = Array.from(document.styleSheets).find(({ href }) => href?.includes("katex"));
  try {
    return Array.from(sheet?.cssRules ?? [], ({ cssText }) => cssText).join("\n");
  } catch {
    // Browsers throw when the rules of a sheet from another origin are read; the export then goes
    // on without these rules.
    return "";
  }
}

function suggestedName(): string {
  // Replaces characters that file names can't hold on common systems: "Plan: A/B?" becomes "Plan_
  // A_B_". The ending is added by the caller.
  return (shownTitle() || "notiz").replace(/[\\/:*?"<>|]/g, "_");
}
