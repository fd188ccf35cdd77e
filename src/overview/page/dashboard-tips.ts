// The light-bulb button of every start page: each click shows the next tip in a bubble below it.
import { vrelkaAPI } from "../../bridge/page/api";
import { element } from "../../frame/page/element";
import { setProjectSetting } from "../../frame/page/filesystem";
import { state } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import { renderDashboardIcon } from "../common/dashboard-icons";
import {
  DASHBOARD_FEATURE_TIPS,
  type DashboardTip,
  type DashboardTipContext,
  type DashboardTipState,
  nextDashboardTip,
} from "../common/dashboard-tips";

/**
 * Pixels between the button's lower edge and the bubble.
 */
const GAP = 8;

let appVersion: Promise<string | undefined> | undefined;
/** Ends the watchers of the open bubble and removes it. */
let closeBubble: (() => void) | null = null;
/**
 * True from a click until its tip is saved or has failed. Clicks in between are ignored, so two
 * choices can't run side by side and open two bubbles.
 */
let isChoosing = false;

/** For the page that was just drawn. */
export function bindDashboardTipButton(context: DashboardTipContext): void {
  const button = tipButton();
  if (!button) return;
  // The bubble hangs on the body and can outlast a redraw of the page, so a new button takes its
  // state from closeBubble.
  button.setAttribute("aria-expanded", String(closeBubble !== null));
  button.addEventListener("click", async (event) => {
    // Keeps the click from document, where an open bubble listens for clicks beside it; the button
    // does its own closing.
    event.stopPropagation();
    if (closeBubble) {
      closeBubble();
      return;
    }
    if (isChoosing) return;
    isChoosing = true;
    try {
      const tip = await chooseDashboardTip(context);
      // The page may have been drawn anew during the wait. A button outside the document has no
      // position to place a bubble by.
      if (tip && button.isConnected) openBubble(button, t(`app.tip.${tip.id}`));
    } catch (error) {
      console.warn("[Vrelka Wiki] Der nächste Tipp konnte nicht vermerkt werden:", error);
    } finally {
      isChoosing = false;
    }
  });
}

/** Fails when the wiki can't remember the tip: the same one would come again and again. */
export async function chooseDashboardTip(
  context: DashboardTipContext,
): Promise<DashboardTip | null> {
  const version = DASHBOARD_FEATURE_TIPS.length > 0 ? await getDashboardAppVersion() : undefined;
  const chosen = nextDashboardTip(state.project.config ?? {}, context, version);
  if (!chosen) return null;
  // Awaited before the return, so the caller receives a tip only once it is recorded.
  await persistDashboardTipState(chosen.changes);
  return chosen.tip;
}

async function persistDashboardTipState(changes: Partial<DashboardTipState>): Promise<void> {
  // Saved one after another; a failure ends the loop with the earlier keys already stored.
  for (const [key, value] of Object.entries(changes)) {
    await setProjectSetting(key as keyof DashboardTipState, value);
  }
}

function getDashboardAppVersion(): Promise<string | undefined> {
  // Keeps the promise, not its result, so later calls share one request. A failure counts as an
  // unknown version and is kept as well.
  appVersion ??= vrelkaAPI.getVersion().catch(() => undefined) as Promise<string | undefined>;
  return appVersion;
}

const tipButton = (): HTMLElement | null => document.getElementById("dashboardTipBtn");

function openBubble(button: HTMLElement, text: string): void {
  const bubble = element("div", { class: "dashboard-tip-popover", role: "status" });
  // The drawing goes in first, because setting innerHTML replaces whatever the bubble holds.
  bubble.innerHTML = renderDashboardIcon("tip");
  bubble.append(element("span", {}, text));
  const { bottom, right } = button.getBoundingClientRect();
  // With the button's lower edge at 40 the bubble starts at 48px. Its right edge lines up with the
  // button's: at a width of 1000 and an edge at 980 it keeps 20px.
  bubble.style.top = `${bottom + GAP}px`;
  bubble.style.right = `${document.documentElement.clientWidth - right}px`;
  document.body.append(bubble);
  button.setAttribute("aria-expanded", "true");

  // One signal for both listeners, so a single abort ends them together.
  const watchers = new AbortController();
  const { signal } = watchers;
  closeBubble = () => {
    watchers.abort();
    bubble.remove();
    closeBubble = null;
    // Looked up again, as the button that opened the bubble may have been replaced since.
    tipButton()?.setAttribute("aria-expanded", "false");
  };
  document.addEventListener("keydown", ({ key }) => key === "Escape" && closeBubble?.(), {
    signal,
  });
  document.addEventListener(
    "click",
    ({ target }) => {
      if (!bubble.contains(target as Node)) closeBubble?.();
    },
    { signal },
  );
}
