// The one way by which the page's controls, the history buttons and a typed address change the route.
// The latest order wins, but a note for which something was typed is opened before it. A refusal to leave
// drops all that wait.
import { insertTyped } from "../../../editor/page/open-text";
import { claimFocus } from "../attention";
import { isEditor, startEditorInputBuffer } from "../editor-input-buffer";
import { countLeftView } from "../engine-memory";
import { features } from "../features";
import { focusContentIfLost, focusedElement, isTextEntry } from "../focus";
import { state } from "../state";
import { focusCurrentWritingArea, showsOpenNote } from "../view-mode";
import {
  canLeaveCurrentRoute,
  guardTypedAhead,
  holdsUnsavedWork,
  keepWork,
  releaseWork,
} from "./leave-guard";
import { type PreparedRoute, prepareRoute, render } from "./render";
import {
  addressedHash,
  normalizeRouteHash,
  noteRelPathOf,
  renderedHash,
  restoreAddress,
  setCurrentRoute,
  shownNoteRelPath,
} from "./route";

interface NavigationRequest {
  targetHash: string;
  /** Replaces the current entry of the history instead of adding one. */
  replace: boolean;
}

interface NavigationOrder extends NavigationRequest {
  typed: TypedOnTheWay;
}

/** They haven't begun yet; only the last one may be without text for its note. */
let waitingOrders: NavigationOrder[] = [];
/** Where the orders of the moment lead; it may have begun. */
let latestOrder: NavigationOrder | null = null;
let navigationProcess: Promise<void> | null = null;
let mayTakeFocus = claimFocus();

export const isNavigating = (): boolean => navigationProcess !== null;

/** Whoever decides by the shown route waits for the one that is on its way. */
export const whenNavigated = async (): Promise<void> => {
  await navigationProcess?.catch(() => {});
};

/** The route that quick orders such as "the next note" count from. */
export const awaitedHash = (): string => latestOrder?.targetHash ?? renderedHash;

/**
 * For a view that wants the focus once it is there: it may have it once, whichever drawing comes to its
 * end, and not if the person has gone elsewhere meanwhile.
 */
export function takeViewFocus(): boolean {
  const mayTake = mayTakeFocus();
  // On the way to another view the claim is for that one, also where this one is only drawn anew.
  const isLast = waitingOrders.length === 0 && awaitedHash() === renderedHash;
  if (isLast) mayTakeFocus = () => false;
  return mayTake;
}

/**
 * Answers whether `hash` is the route shown once all orders of the moment have been carried out. Who was
 * asked for the view some time ago hands over the claim of that moment.
 */
export async function navigateTo(
  hash: string,
  { replace = false, claim = claimFocus() } = {},
): Promise<boolean> {
  const targetHash = normalizeRouteHash(hash);
  mayTakeFocus = claim;
  if (targetHash === renderedHash && !navigationProcess) {
    await goOnInShownNote();
    return true;
  }
  if (latestOrder?.typed.end() === "") {
    waitingOrders = waitingOrders.filter((order) => order !== latestOrder);
  }
  latestOrder = { targetHash, replace, typed: keepTypedOnTheWay(targetHash) };
  waitingOrders.push(latestOrder);
  navigationProcess ??= carryOutOrders();
  await navigationProcess;
  return renderedHash === targetHash;
}

/**
 * Changes the route without asking: for flows whose file operation has already removed the open note
 * or closed its editor, where a save to the old path must not start.
 */
export async function navigateAfterEntryMutation(
  hash: string,
  { replace = false } = {},
): Promise<void> {
  mayTakeFocus = claimFocus();
  await commitNavigation({ targetHash: normalizeRouteHash(hash), replace });
}

export function listenForRouteChanges(): void {
  window.addEventListener("popstate", handleExternalRouteChange);
  window.addEventListener("hashchange", handleExternalRouteChange);
}

async function carryOutOrders(): Promise<void> {
  let order = waitingOrders.shift();
  const hasText = () => [order, ...waitingOrders].some((one) => one?.typed.hasText());
  const stopGuarding = guardTypedAhead(hasText);
  try {
    for (; order; order = waitingOrders.shift()) {
      if (!(await canLeaveCurrentRoute())) return;
      order = stillWanted(order);
      const { targetHash } = order;
      const prepared = targetHash === renderedHash ? null : await prepareRoute(targetHash);
      // Something may have been typed meanwhile.
      if (holdsUnsavedWork() && !(await canLeaveCurrentRoute())) {
        prepared?.view.drop?.();
        return;
      }
      order = stillWanted(order);
      if (order.targetHash === renderedHash) {
        prepared?.view.drop?.();
        keepWork();
        await goOnInShownNote();
      } else await commitNavigation(order, prepared);
      order.typed.insert();
    }
  } finally {
    for (const { typed } of order ? [order, ...waitingOrders] : []) typed.insert();
    stopGuarding();
    waitingOrders = [];
    latestOrder = null;
    navigationProcess = null;
    if (addressedHash() !== renderedHash) restoreAddress();
  }
}

/** An order that another one has overtaken is dropped, unless something was typed for its note. */
function stillWanted(order: NavigationOrder): NavigationOrder {
  const isWanted = order === latestOrder || order.typed.end() !== "";
  const next = isWanted ? undefined : waitingOrders.shift();
  return next ? stillWanted(next) : order;
}

/**
 * For who asks for the note that is there already: any other one would have taken the focus. One that could not
 * be opened may open now.
 */
async function goOnInShownNote(): Promise<void> {
  if (shownNoteRelPath() !== null && !showsOpenNote()) await render();
  else if (showsOpenNote() && takeViewFocus()) focusCurrentWritingArea();
}

interface TypedOnTheWay {
  hasText(): boolean;
  /** What is typed from now on belongs elsewhere. Answers what was typed so far. */
  end(): string;
  /** Into the note that is open now. */
  insert(): void;
}

/**
 * What is typed on the way to a note belongs to it, whether it was asked for in another note or by a click,
 * and to the one that is open when the order comes to nothing. Who composes letters writes on in the one
 * that still stands there.
 */
function keepTypedOnTheWay(targetHash: string): TypedOnTheWay {
  const from = focusedElement();
  // Without an editor on screen it would stand in the note unseen.
  const isForEditor = noteRelPathOf(targetHash) !== null && state.viewMode !== "preview";
  const isOnTheWay = isForEditor && (isEditor(from) || !isTextEntry(from));
  let composing: Element | null = null;
  const acceptTarget = (target: EventTarget | null) => {
    if (isEditor(target)) return target !== composing;
    return !focusedElement() || (!isTextEntry(target) && mayTakeFocus());
  };
  const beforeComposing = (typed: string) => {
    if (!isEditor(document.activeElement)) return false;
    composing = document.activeElement;
    insertTyped(typed);
    return true;
  };
  let buffer = isOnTheWay ? startEditorInputBuffer({ acceptTarget, beforeComposing }) : null;
  let text = "";
  const end = () => {
    text += buffer?.stop() ?? "";
    buffer = null;
    return text;
  };
  return {
    hasText: () => text !== "" || buffer?.hasText() === true,
    end,
    insert() {
      // A note that can't be opened leaves the editor to the one before.
      if (end() && showsOpenNote()) insertTyped(text);
      text = "";
    },
  };
}

async function commitNavigation(
  { targetHash, replace }: NavigationRequest,
  prepared: PreparedRoute | null = null,
): Promise<void> {
  releaseWork();
  setCurrentRoute(targetHash, { replace });
  // An open list of results belongs to the route it was opened on.
  if (features.search.isSearchDropdownOpen()) features.search.closeSearchDropdown();
  await render(prepared);
  focusContentIfLost();
  countLeftView();
}

/**
 * The entry of the history that was stepped onto keeps its address for as long as the order runs: the
 * next step may already lead away from it.
 */
function handleExternalRouteChange(): void {
  const targetHash = addressedHash();
  if (targetHash !== awaitedHash()) void navigateTo(targetHash, { replace: true });
}
