// What the pickers of the note page insert, in the order in which they offer it. The texts are
// messages; all but the callouts' are written as fenced blocks that the preview draws.
import {
  ChartBar,
  ChartColumn,
  ClipboardCheck,
  CreditCard,
  Gift,
  House,
  Kanban,
  Luggage,
  RefreshCw,
  ShoppingCart,
  Workflow,
  Wrench,
} from "lucide-static";

/** The signs are emoji. */
export const CALLOUT_PICKER_TYPES = [
  { type: "note", icon: "📘", label: "editor.calloutNote" },
  { type: "tip", icon: "💡", label: "editor.calloutTip" },
  { type: "warning", icon: "⚠️", label: "editor.calloutWarning" },
  { type: "danger", icon: "🚫", label: "editor.calloutDanger" },
  { type: "abstract", icon: "📋", label: "editor.calloutAbstract" },
  { type: "example", icon: "🧩", label: "editor.calloutExample" },
  { type: "info", icon: "ℹ️", label: "editor.calloutInfo" },
] as const;

export const SUMMEN_CHECKLISTE_TEMPLATES = [
  { type: "blank", icon: ClipboardCheck, label: "editor.summenBlank" },
  { type: "fixkosten", icon: House, label: "editor.summenFixkosten" },
  { type: "abos", icon: RefreshCw, label: "editor.summenAbos" },
  { type: "raten", icon: CreditCard, label: "editor.summenRaten" },
  { type: "einkauf", icon: ShoppingCart, label: "editor.summenEinkauf" },
  { type: "projekt", icon: Wrench, label: "editor.summenProjekt" },
  { type: "reise", icon: Luggage, label: "editor.summenReise" },
  { type: "geschenke", icon: Gift, label: "editor.summenGeschenke" },
] as const;

export const BAUSTEINE_PICKER_TYPES = [
  { key: "barChart", icon: ChartBar },
  { key: "columnChart", icon: ChartColumn },
  { key: "flowchart", icon: Workflow },
  { key: "kanban", icon: Kanban },
] as const;
