// The small line drawings of the overview pages, as markup. Those of the classic start page come in a
// rounded and an angular form; the style sheet shows the one that suits the design.

const NOTE = "M14 2H6a2 2 0 0 0-2 2v16a2 2 0 0 0 2 2h12a2 2 0 0 0 2-2V8zM14 2v6h6M8 13h8M8 17h5";
/**
 * Used by the classic start page and by D4_ICONS, so a change shows in both.
 */
const STAR = "m12 2.5 2.9 6 6.6.9-4.8 4.6 1.2 6.5-5.9-3.1-5.9 3.1L7.3 14 2.5 9.4l6.6-.9z";
/**
 * Serves the rounded and the angular set alike; there only the ends and joins of the lines differ.
 */
const DRUM =
  "M21 5c0 1.7-4 3-9 3S3 6.7 3 5s4-3 9-3 9 1.3 9 3M3 5v14c0 1.7 4 3 9 3s9-1.3 9-3V5M3 12c0 1.7 4 3 9 3s9-1.3 9-3";

/**
 * The keys of this set define DashboardIcon. Calling drawings above its definition works because
 * function declarations are hoisted; the path constants have to stand before this line.
 */
export const CLASSIC_DASH_ICONS = drawings("stat-svg-icon", "round", {
  notes: NOTE,
  week: "M12 20h9M16.5 3.5a2.1 2.1 0 0 1 3 3L7 19l-4 1 1-4z",
  topics:
    "M12 7v14M3 18a1 1 0 0 1-1-1V4a1 1 0 0 1 1-1h5a4 4 0 0 1 4 4 4 4 0 0 1 4-4h5a1 1 0 0 1 1 1v13a1 1 0 0 1-1 1h-6a3 3 0 0 0-3 3 3 3 0 0 0-3-3z",
  tags: "M12.6 2.6A2 2 0 0 0 11.2 2H4a2 2 0 0 0-2 2v7.2a2 2 0 0 0 .6 1.4l8.7 8.7a2.4 2.4 0 0 0 3.4 0l6.6-6.6a2.4 2.4 0 0 0 0-3.4zM8.5 7.5a1 1 0 1 1-2 0 1 1 0 0 1 2 0",
  pinned: STAR,
  tip: "M15 14c.2-1 .7-1.7 1.5-2.5 1-.9 1.5-2.2 1.5-3.5A6 6 0 0 0 6 8c0 1 .2 2.2 1.5 3.5.7.7 1.3 1.5 1.5 2.5M9 18h6M10 22h4",
  backup: DRUM,
  tasks:
    "M5 3h14a2 2 0 0 1 2 2v14a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2V5a2 2 0 0 1 2-2M8.5 12l2.5 2.5 5-5",
});

/**
 * A name added to the classic set becomes valid here by itself.
 */
export type DashboardIcon = keyof typeof CLASSIC_DASH_ICONS;

/**
 * The satisfies clause makes the compiler demand the same names as in the classic set: an icon
 * added there without an angular form here fails the type check.
 */
export const TECH_DASH_ICONS = drawings("stat-svg-icon", "square", {
  notes: "M4 2h10l6 6v14H4zM14 2v6h6M8 12h8M8 15h8M8 18h8",
  week: "M2 12h4l3-8 6 16 3-8h4",
  topics: "M3 3h7v7H3zM14 3h7v7h-7zM14 14h7v7h-7zM3 14h7v7H3z",
  tags: "M3 3h9l9.5 9.5-9 9L3 12zM7 7h1.5v1.5H7z",
  pinned: "m12 2 2.8 7.2L22 12l-7.2 2.8L12 22l-2.8-7.2L2 12l7.2-2.8z",
  tip: "M8 2.5h8l3.5 6L16 15H8L4.5 8.5zM9 18.5h6M12 18.5V22",
  backup: DRUM,
  tasks: "M3 3h18v18H3zM8 12l3 3 5-6",
} satisfies Record<DashboardIcon, string>);

/**
 * Two calls are spread into one flat object because the plus sign is drawn with a width of 2
 * instead of the default 1.8. A name used in both would take the later drawing.
 */
export const D4_ICONS = {
  ...drawings("d4-icon", "round", {
    document: NOTE,
    link: "M10 13a5 5 0 0 0 7.5.5l3-3a5 5 0 0 0-7-7l-1.7 1.7M14 11a5 5 0 0 0-7.5-.5l-3 3a5 5 0 0 0 7 7l1.7-1.7",
    inbox:
      "M22 12h-6l-2 3h-4l-2-3H2M5.5 5.1 2 12v6a2 2 0 0 0 2 2h16a2 2 0 0 0 2-2v-6l-3.5-6.9A2 2 0 0 0 16.8 4H7.2a2 2 0 0 0-1.7 1.1",
    shieldCheck:
      "M20 13c0 5-3.5 7.5-7.7 8.9a1 1 0 0 1-.6 0C7.5 20.5 4 18 4 13V6a1 1 0 0 1 1-1c2 0 4.5-1.2 6.2-2.7a1.2 1.2 0 0 1 1.6 0C14.5 3.8 17 5 19 5a1 1 0 0 1 1 1zM9 12l2 2 4-4",
    clock: "M22 12a10 10 0 1 1-20 0 10 10 0 0 1 20 0M12 6v6l4 2",
    star: STAR,
    folder:
      "M20 20a2 2 0 0 0 2-2V8a2 2 0 0 0-2-2h-7.9a2 2 0 0 1-1.7-.9l-.8-1.2A2 2 0 0 0 7.9 3H4a2 2 0 0 0-2 2v13a2 2 0 0 0 2 2z",
    flash: "M13 2 4 14h7l-1 8 9-12h-7z",
    search: "m21 21-4.3-4.3M19 11a8 8 0 1 1-16 0 8 8 0 0 1 16 0",
    trash:
      "M3 6h18M8 6V4a2 2 0 0 1 2-2h4a2 2 0 0 1 2 2v2M19 6v14a2 2 0 0 1-2 2H7a2 2 0 0 1-2-2V6M10 11v6M14 11v6",
    archive:
      "M3 3h18a1 1 0 0 1 1 1v3a1 1 0 0 1-1 1H3a1 1 0 0 1-1-1V4a1 1 0 0 1 1-1M4 8v11a2 2 0 0 0 2 2h12a2 2 0 0 0 2-2V8M10 12h4",
    refresh:
      "M3 12a9 9 0 0 1 9-9 9.8 9.8 0 0 1 6.7 2.7L21 8M21 3v5h-5M21 12a9 9 0 0 1-9 9 9.8 9.8 0 0 1-6.7-2.7L3 16M8 16H3v5",
    restore: "M3 12a9 9 0 1 0 9-9 9.7 9.7 0 0 0-6.7 2.7L3 8M3 3v5h5",
  }),
  ...drawings("d4-icon", "round", { plus: "M5 12h14M12 5v14" }, 2),
};

/**
 * Puts both forms into the slot, so a change of design needs no new markup, only other style
 * rules. Screen readers skip the slot, so the meaning has to be in the text beside it.
 */
export function renderDashboardIcon(name: DashboardIcon): string {
  // A name that gets past the type check and is in neither set gives an empty slot instead of the
  // word "undefined".
  const rounded = CLASSIC_DASH_ICONS[name] ?? "";
  const angular = TECH_DASH_ICONS[name] ?? "";
  return `<span class="stat-icon-slot stat-icon-${name}" aria-hidden="true"><span class="stat-icon-classic">${rounded}</span><span class="stat-icon-tech">${angular}</span></span>`;
}

/**
 * Wraps each path in an svg element and keeps its name as the key. Paths must be drawn for a field
 * of 24 by 24; the class decides the size on the page. One path may hold several strokes, each
 * begun with M or m.
 */
function drawings<Name extends string>(
  className: string,
  ends: "round" | "square",
  paths: Record<Name, string>,
  width = 1.8,
): Record<Name, string> {
  // Of the path: the width of the whole drawing would grow twice with large text.
  const joins = ends === "round" ? "round" : "miter";
  // The colour is that of the surrounding text. SVG knows no "square" join, so the angular form
  // takes "miter", which keeps corners pointed.
  const pen = `fill="none" stroke="currentColor" stroke-linecap="${ends}" stroke-linejoin="${joins}"`;
  const markup = Object.entries(paths).map(([name, path]) => [
    name,
    `<svg class="${className}" viewBox="0 0 24 24" ${pen}><path stroke-width="${width}" d="${path}"/></svg>`,
  ]);
  // Object.fromEntries forgets the names in its type. The cast holds because each entry of paths
  // gives one entry here.
  return Object.fromEntries(markup) as Record<Name, string>;
}
