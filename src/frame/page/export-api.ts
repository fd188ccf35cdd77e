// The page's requests that write a note or the whole wiki to a file the user chooses.
import { vrelkaAPI } from "../../bridge/page/api";

export const saveMarkdownExport = (markdown: string, suggestedName: string) =>
  vrelkaAPI.exportApi.saveMarkdown(markdown, suggestedName);
export const saveHtmlExport = (html: string, suggestedName: string) =>
  vrelkaAPI.exportApi.saveHtml(html, suggestedName);
export const exportNotePdf = (suggestedName: string) => vrelkaAPI.exportApi.notePdf(suggestedName);
export const exportProjectZip = () => vrelkaAPI.exportApi.projectZip();
