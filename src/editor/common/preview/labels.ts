// Texts of the preview in the page's language. The editor session defines the global.

const FALLBACKS = {
  missingLink: "Notiz existiert noch nicht — klicken zum Anlegen",
  codeCopy: "Kopieren",
  codeCopyAria: "Code kopieren",
  tableEdit: "Doppelklick oder Enter zum Bearbeiten",
  kanbanPrev: "In vorherige Spalte verschieben",
  kanbanNext: "In nächste Spalte verschieben",
  task: "Aufgabe",
  barChart: "Balkendiagramm",
  columnChart: "Säulendiagramm",
  flowChart: "Ablaufdiagramm",
  kanbanBoard: "Kanban-Board",
  kanbanTasks: "Aufgaben",
  sumChecklist: "SUMMEN-CHECKLISTE",
  sumPaidShare: "bezahlt",
  sumPaid: "Bezahlt",
  sumOpen: "Noch offen",
  sumTotal: "Gesamtsumme",
};

/**
 * Taken from the fallbacks, so a new text needs an entry there before it can be asked for.
 */
export type PreviewLabels = typeof FALLBACKS;

declare global {
  // Only a var becomes a property of globalThis for the type checker; let or const would not.
  var __vrelkaWikiPreviewLabels: Partial<PreviewLabels> | undefined;
}

/**
 * Looks the text up on each call, so labels set later still take effect. A missing, empty or
 * non-string label gives the German fallback.
 */
export function previewLabel(key: keyof PreviewLabels): string {
  const label = globalThis.__vrelkaWikiPreviewLabels?.[key];
  return typeof label === "string" && label ? label : FALLBACKS[key];
}
