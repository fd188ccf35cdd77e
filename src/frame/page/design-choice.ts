// The design that the wiki has chosen: a built-in one, or a pack's over the classic one. Shows it, saves
// it, and keeps the page in line with what is saved.
import { afterNextFrame } from "../../basics/common/steps";
import { vrelkaAPI } from "../../bridge/page/api";
import { type MessageKey, t } from "../../i18n/page/i18n";
import { type DesignSheet, type PackDesignState, readPackConfig } from "../../looks/common/packs";
import { resolveUiDesign, type UiDesign } from "../../looks/common/ui-design";
import { activePackKey, applyPackOverlay, clearPackOverlay } from "../../looks/page/pack-overlay";
import * as looks from "../../looks/page/theme";
import { applyUiDesign } from "../../looks/page/ui-design";
import type { ProjectConfig } from "../../wiki/common/records";
import { showUpdateToast, TRANSIENT_TOAST_VISIBLE_MS } from "./dialogs/toast";
import { restoreUpdateToastAfterTransientToast } from "./dialogs/update-toast";
import { setProjectSetting } from "./filesystem";
import { wikiSetting } from "./live-config";
import { runWithViewTransition } from "./motion";
import { isPageLocked } from "./page-lock";
import { setSidebarCollapsed } from "./sidebar";
import { setProjectConfig, state } from "./state";

export interface DesignChoice {
  uiDesign: UiDesign;
  pack: PackDesignState | null;
}

/** "unchanged": the design was on already, or a later choice decides. There is nothing to tell. */
export type ChoiceOutcome = "saved" | "refused" | "too-slow" | "unsaved" | "unchanged";

/** Counts the changes of the design: only the latest one may still touch the page or the wiki. */
let latestChange = 0;
let changesUnderWay = 0;
/** A choice that the page shows already, and that can only be saved once the wiki is unlocked. */
let unsavedStart: {
  config: ProjectConfig;
  choice: DesignChoice;
  notice: MessageKey | null;
} | null = null;
/** As long as it runs, an end of the page counts against the design that is on. */
let trial: ReturnType<typeof setTimeout> | undefined;
const TRIAL_MS = 3000;

export function chosenDesign(): DesignChoice {
  const { config } = state.project;
  const uiDesign = resolveUiDesign(config?.uiDesign);
  const pack = uiDesign === "classic" ? readPackConfig(config) : null;
  // The question whether it stays was never answered, or the answer could not be saved.
  if (pack?.pending && activePackKey() !== pack.key) return { uiDesign: pack.previous, pack: null };
  return { uiDesign, pack };
}

/** The choice of a pack's design, from which the built-in one that is on now leads back. */
export function packChoice(key: string): DesignChoice {
  const { uiDesign, pack } = chosenDesign();
  return { uiDesign: "classic", pack: { key, previous: pack?.previous ?? uiDesign } };
}

/**
 * Shows a design and saves it. When either fails the design before comes back, unless this one `stays`
 * in any case, because the one before is what the user is leaving.
 */
export async function changeDesign(
  choice: DesignChoice,
  { origin, stays = false }: { origin?: { x: number; y: number }; stays?: boolean } = {},
): Promise<ChoiceOutcome> {
  const before = chosenDesign();
  const shown = activePackKey();
  const packKey = choice.pack?.key ?? null;
  const isSame = shown === packKey && JSON.stringify(choice) === JSON.stringify(before);
  if (isSame && changesUnderWay === 0) return "unchanged";
  const own = nextChange();
  changesUnderWay += 1;
  try {
    const sheet = await loadSheet(choice.pack);
    if (own !== latestChange) return "unchanged";
    if (sheet?.ok === false && !stays) {
      return sheet.detail === "too-slow" ? "too-slow" : "refused";
    }
    let isShown = false;
    // Shown before it is saved: what the page then does with the new configuration is no longer seen.
    await runWithViewTransition(() => {
      isShown = wear(choice.uiDesign, sheet);
    }, origin);
    const outcome = isShown || stays ? await save(choice, own) : "refused";
    if (own !== latestChange) return "unchanged";
    if (outcome === "saved") await fitSidebar(sheet, shown !== packKey);
    else if (!stays) await goBackTo(before, own);
    return outcome;
  } finally {
    changesUnderWay -= 1;
    if (changesUnderWay === 0) afterNextFrame(endDesignTrial);
  }
}

/**
 * Brings the page in line with the configuration. Runs after every saved setting, so it does nothing
 * where nothing has changed. `force` also reads the sheet again that is on.
 */
export async function syncPackDesign({ force = false } = {}): Promise<void> {
  const { uiDesign, pack } = chosenDesign();
  // The question whether it stays has its own end.
  if (changesUnderWay > 0 || pack?.pending) return;
  const shown = activePackKey();
  if (!pack) {
    if (shown !== null) wear(uiDesign, null);
    return;
  }
  if (shown === pack.key && !force) return;
  const own = nextChange();
  const sheet = await loadSheet(pack);
  if (own !== latestChange || wear(uiDesign, sheet) || mayComeBack(sheet)) return;
  await changeDesign({ uiDesign: pack.previous, pack: null }, { stays: true });
  tell(GONE);
}

/**
 * For the start, before anything is shown. What was not confirmed, or is no longer there, gives way at
 * once; the wiki learns of it from `saveStartDesign`.
 */
export async function startDesign(): Promise<void> {
  const { config } = state.project;
  if (!config?.packDesign) return;
  const { uiDesign, pack } = chosenDesign();
  const stopped = await vrelkaAPI.designs.setTrial(null).catch(() => null);
  const hasStoppedPage = pack !== null && pack.key === stopped;
  if (pack && !hasStoppedPage) {
    const sheet = await loadSheet(pack);
    if (wear("classic", sheet) || mayComeBack(sheet)) return;
  }
  const choice = { uiDesign: pack?.previous ?? uiDesign, pack: null };
  const notice = hasStoppedPage ? STOPPED : pack && GONE;
  unsavedStart = { config, choice, notice };
  setProjectConfig({ ...config, uiDesign: choice.uiDesign, packDesign: null });
}

/** Call it as soon as the wiki is unlocked. */
export async function saveStartDesign(): Promise<void> {
  const worn = activePackKey();
  // The wiki is still to be drawn with it.
  if (worn) await beginTrial(worn);
  if (!unsavedStart) return;
  const { config, choice, notice } = unsavedStart;
  unsavedStart = null;
  changesUnderWay += 1;
  await save(choice, nextChange(), config);
  changesUnderWay -= 1;
  if (notice) tell(notice);
}

/** Called once, when the page loads: whatever a design hides, Ctrl+Alt+Shift+D leaves it. */
export function wireDesignExit(): void {
  const exit = (event: KeyboardEvent) => {
    const isExit = event.ctrlKey && event.altKey && event.shiftKey && /^d$/i.test(event.key);
    const { uiDesign, pack } = chosenDesign();
    if (!isExit || isPageLocked() || !(pack || activePackKey())) return;
    event.preventDefault();
    void changeDesign({ uiDesign: pack?.previous ?? uiDesign, pack: null }, { stays: true });
  };
  // In the first phase no other listener can keep the keys from it.
  window.addEventListener("keydown", exit, true);
  // A page that can still be asked has not been stopped.
  window.addEventListener("beforeunload", endDesignTrial);
}

function nextChange(): number {
  latestChange += 1;
  return latestChange;
}

async function loadSheet(pack: PackDesignState | null): Promise<DesignSheet | null> {
  try {
    const sheet = pack && (await vrelkaAPI.designs.getCss(pack.key));
    if (sheet?.ok) await beginTrial(sheet.key);
    return sheet;
  } catch {
    return { ok: false, error: "failed" };
  }
}

async function beginTrial(key: string): Promise<void> {
  clearTimeout(trial);
  trial = setTimeout(() => afterNextFrame(endDesignTrial), TRIAL_MS);
  await vrelkaAPI.designs.setTrial(key).catch(() => {});
}

/** For a page that has drawn itself with the design, or can still be asked. */
export function endDesignTrial(): void {
  if (trial === undefined) return;
  clearTimeout(trial);
  trial = undefined;
  vrelkaAPI.designs.setTrial(null).catch(() => {});
}

/** Whatever is wrong with its files can be mended; only a design that nobody offers is gone. */
function mayComeBack(sheet: DesignSheet | null): boolean {
  return sheet?.ok === false && sheet.error !== "unknown-design";
}

/** Answers whether the wanted design is on; without its sheet the page has the built-in one alone. */
function wear(uiDesign: UiDesign, sheet: DesignSheet | null): boolean {
  applyUiDesign(uiDesign);
  const hasPack = sheet?.ok === true && applyPackOverlay(sheet);
  if (!hasPack) clearPackOverlay();
  const design = hasPack ? sheet.key : uiDesign;
  looks.applyAccentPalette(...looks.resolveAccentForDesign(state.project.config, design));
  return hasPack || sheet === null;
}

async function goBackTo(choice: DesignChoice, own: number): Promise<void> {
  const sheet = await loadSheet(choice.pack);
  if (own !== latestChange) return;
  wear(choice.uiDesign, sheet);
  await save(choice, own);
}

async function save(
  { uiDesign, pack }: DesignChoice,
  own: number,
  saved = state.project.config,
): Promise<ChoiceOutcome> {
  const settings: ["uiDesign" | "packDesign", unknown][] = [
    ["uiDesign", uiDesign],
    ["packDesign", pack],
  ];
  // A pack counts only over the classic design. In this order the file names one whole choice at any
  // moment, the former or the new one.
  if (resolveUiDesign(saved?.uiDesign) !== "classic") settings.reverse();
  try {
    for (const [key, value] of settings) {
      if (own !== latestChange) return "unchanged";
      if (JSON.stringify(saved?.[key] ?? null) !== JSON.stringify(value)) {
        await setProjectSetting(key, value);
      }
    }
    return "saved";
  } catch (error) {
    console.error("[Vrelka Wiki] Design wurde nicht gespeichert:", error);
    return "unsaved";
  }
}

/** Under the layout "sidebar-top" an open sidebar would cover the content. */
async function fitSidebar(sheet: DesignSheet | null, isNew: boolean): Promise<void> {
  const layout = sheet?.ok ? sheet.layout : null;
  const isOpen = !document.body.classList.contains("sidebar-collapsed");
  const reopens = wikiSetting("packReopenSidebar");
  try {
    if (layout === "sidebar-top" && isOpen && isNew) {
      await setProjectSetting("packReopenSidebar", true);
      await setSidebarCollapsed(true);
    } else if (layout !== "sidebar-top" && layout !== "sidebar-hidden" && reopens) {
      await setProjectSetting("packReopenSidebar", false);
      await setSidebarCollapsed(false);
    }
  } catch (error) {
    console.error("[Vrelka Wiki] Seitenleiste wurde nicht angepasst:", error);
  }
}

const GONE = "settingsWin.designs.fellBackPlain";
const STOPPED = "settingsWin.designs.stoppedPage";

function tell(notice: MessageKey): void {
  const message = t(notice);
  showUpdateToast({
    message,
    dismissLabel: t("app.update.close"),
    ariaMode: "status",
    ariaLabel: message,
    autoHideMs: TRANSIENT_TOAST_VISIBLE_MS,
    onClosed: restoreUpdateToastAfterTransientToast,
  });
}
