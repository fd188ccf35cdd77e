// For tests: stands in for every feature that a test does not connect itself. What is called there
// does nothing and answers nothing, except where the caller needs an answer to go on.
import { connectFeatures as connectAll, type Features, ROUTE_NAMES } from "./features";

type SomeFeatures = { [Group in keyof Features]?: Partial<Features[Group]> };

const drawNothing = { classic: async () => {} };

const connected: { [Group in keyof Features]: Partial<Features[Group]> } = {
  views: Object.fromEntries(ROUTE_NAMES.map((name) => [name, drawNothing])),
  navigation: {
    applySidebarWidth: (px) => px,
    applyD4NotesColumnWidth: (px) => px,
    buildSelectionCheckboxHtml: () => "",
    loadIncomingWithSidebarCount: async () => [],
    confirmRenameDespiteLinks: async () => true,
  },
  search: { rebuildIndex: async () => ({ applied: false }) },
  note: {
    saveTextElsewhere: async () => false,
    resolveIconLibraryPath: () => null,
    showTemplatePickerModal: async () => null,
  },
  overview: {
    lastEditedNote: () => null,
    quickAccessNotes: () => [],
    countKnowledgeCareIssues: async () => 0,
    runBackupBeforeTagBatch: async () => ({ ok: false, message: "" }),
  },
  inbox: { buildIncomingViewModel: () => ({ totalCount: 0, entries: [] }) },
  lock: {},
  sync: {},
  backup: {},
  plugins: {},
  pluginRuns: {},
  settings: {},
  system: {},
};

/**
 * Writes into the same member objects that the proxies below read, so it takes effect even though
 * everything was connected on import. Groups are merged member by member: giving
 * `overview.lastEditedNote` leaves the other members of `overview` alone. Nothing is taken back,
 * so what one test connects holds for the later tests that share this module.
 */
export function connectFeatures(given: SomeFeatures): void {
  for (const [group, members] of Object.entries(given)) {
    Object.assign(connected[group as keyof Features], members);
  }
}

// Runs on import, before a test can call `connectFeatures`.
connectAll(
  Object.fromEntries(
    Object.entries(connected).map(([group, members]) => [
      group,
      new Proxy(members as Record<string | symbol, unknown>, {
        // Looks the member up at each access, which is how later additions are seen. A member that
        // is absent, null or undefined becomes a function returning undefined; `lock`, `sync` and
        // the other empty groups consist of nothing else.
        get: (own, member) => own[member] ?? (() => undefined),
      }),
    ]),
  ) as unknown as Features,
);
