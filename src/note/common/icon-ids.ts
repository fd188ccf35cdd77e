// Tells the ids of the icon library from other icons, such as emoji.

const NAMES = {
  os: "windows tux debian ubuntu fedora archlinux opensuse apple android",
  dev: "file-json javascript typescript git-fork terminal terminal-square gnubash git git-branch git-commit git-merge git-pull-request github docker kubernetes nodedotjs python rust mysql postgresql nginx code brackets function-square database server bug",
  network: "wifi globe rss router network cloud shield signal radio satellite plug",
  hardware:
    "hard-drive smartphone printer cpu monitor laptop battery usb keyboard mouse camera speaker headphones raspberrypi",
  security:
    "shield-check shield-alert key-round badge-check lock key fingerprint scan eye eye-off user-check alert-triangle bell",
  docs: "file-code file-spreadsheet file-archive file-signature folder-git folder-archive book book-open notebook file-text file files folder clipboard clipboard-list bookmark tag tags",
  projects:
    "kanban milestone list-todo target wrench settings check-square list-checks calendar clock lightbulb layout-dashboard package box archive flag star trophy rocket zap sparkles users user hexagon layers",
  media: "music volume-2 mic camera video play film image",
  tools: "wrench settings search trash download upload cloud battery zap",
  office: "chart-bar chart-pie mail calculator credit-card wallet percent file-check",
  lifestyle: "compass map plane car coffee heart star flame",
  ai: "sparkles bot brain-circuit cpu wand message-square-code neural-network ollama openai",
};

/**
 * The category is part of each id, so a name may occur in several of them: "wrench" gives both
 * "tools/wrench" and "projects/wrench". Splitting at single spaces means that a doubled space in a
 * list would add an id with an empty name.
 */
const ICON_LIBRARY_IDS = new Set(
  Object.entries(NAMES).flatMap(([category, names]) =>
    names.split(" ").map((name) => `${category}/${name}`),
  ),
);

/** Null for everything but an exact id: icons come from notes that others may have written. */
export function resolveIconLibraryPath(iconId: string): string | null {
  // The whole string is compared, without trimming, changing case or resolving dots. So "os/tux"
  // gives "assets/icon-library/os/tux.svg", while "OS/tux", " os/tux" and "os/../os/tux" give
  // null. An icon added to the table of the icon library stays null here until its name is in the
  // lists above too.
  return ICON_LIBRARY_IDS.has(iconId) ? `assets/icon-library/${iconId}.svg` : null;
}
