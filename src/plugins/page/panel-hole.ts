// The clear place in the drawer through which the view of a panel is seen. The view gets the mouse there
// wherever this page covers nothing, and Tab leads into it and out again.
import type { Box, ChildViews } from "../../desktop/page/child-views";
import { element } from "../../frame/page/element";
import { focusableElements, focusElement, isTab } from "../../frame/page/focus";
import { els } from "../../frame/page/state";

/** What always stands in the page and never lies above a panel. */
const PAGE_PARTS =
  "#appTitlebar, #lockScreen, #a11yAnnouncer, #overlay, .shell, #globalStatusbar, .plugin-panel-drawer";
/** They leave the rest of the panel in use. Menus and pickers don't: a press outside closes them. */
const NOTICES = ".update-toast, .diagnostics-toast";

export interface PanelHole {
  element: HTMLElement;
  show(viewKey: string): void;
  hide(): void;
  /** Moves the keyboard's focus into the panel. */
  focus(): void;
  /** For a dialog that may take the focus from the panel. Answers what gives it back afterwards. */
  lendFocus(): Promise<() => void>;
}

export function createPanelHole(
  views: ChildViews,
  drawer: HTMLElement,
  focusBefore: () => void,
): PanelHole {
  const hole = element("div", { class: "plugin-panel-body", tabindex: 0 });
  let shownKey: string | null = null;
  let isTabBackwards = false;
  let listening = new AbortController();

  function place(): void {
    if (shownKey === null) return;
    const { top, right, bottom, width } = hole.getBoundingClientRect();
    // Without a width it is hidden, as while the application is locked.
    const insets = width > 0 && {
      top: Math.round(top),
      right: Math.round(innerWidth - right),
      bottom: Math.round(innerHeight - bottom),
      width: Math.round(width),
    };
    views.place(shownKey, insets || null, drawer.inert ? "all" : coveredParts());
  }

  const sizes = new ResizeObserver(place);
  function placeAnew(): void {
    place();
    views.redraw();
  }

  const changes = new MutationObserver(() => {
    watch();
    placeAnew();
  });
  /** Menus and notices come and go in the body; some stay there and are only hidden. */
  function watch(): void {
    changes.observe(document.body, { childList: true });
    for (const child of document.body.children) {
      const attributeFilter = ["hidden", "inert", "class"];
      if (child === drawer) changes.observe(child, { attributeFilter });
      else if (!child.matches(PAGE_PARTS)) {
        const contents = { childList: true, characterData: true, subtree: true };
        changes.observe(child, { attributeFilter, ...contents });
      }
      if (child.matches(NOTICES)) sizes.observe(child);
    }
  }

  document.addEventListener(
    "keydown",
    (event) => {
      isTabBackwards = isTab(event) && event.shiftKey;
    },
    true,
  );
  // The engine would write where the selection is, in the note, wherever the focus may be.
  drawer.addEventListener("keydown", (event) => {
    const isText = event.key.length === 1 && !event.ctrlKey && !event.altKey && !event.metaKey;
    if (event.target === drawer && isText) event.preventDefault();
  });
  hole.addEventListener("focus", () => {
    // It would get the focus back, and pass it on again, whenever the user returns to this page.
    hole.blur();
    if (shownKey !== null) views.focus(shownKey, isTabBackwards ? "after" : "before");
  });
  views.listen((event) => {
    if (event.kind !== "left" || event.key !== shownKey) return;
    const [first] = focusableElements(els.appTitlebar);
    if (event.by === "before") focusBefore();
    else if (first) focusElement(first, { byKey: true });
  });

  return {
    element: hole,
    show(viewKey) {
      shownKey = viewKey;
      sizes.observe(hole);
      watch();
      listening.abort();
      listening = new AbortController();
      const { signal } = listening;
      window.addEventListener("resize", place, { signal });
      window.addEventListener("animationend", placeAnew, { signal });
      placeAnew();
    },
    hide() {
      if (shownKey !== null) views.place(shownKey, null, []);
      shownKey = null;
      sizes.disconnect();
      changes.disconnect();
      listening.abort();
    },
    focus() {
      if (shownKey === null) return;
      // Until the view is there.
      focusElement(drawer);
      views.focus(shownKey, "before");
    },
    async lendFocus() {
      const key = shownKey;
      const hadFocus = key !== null && (await views.hasFocus(key));
      return () => {
        if (hadFocus && key === shownKey && coveredParts() !== "all") views.focus(key, "before");
      };
    },
  };
}

function coveredParts(): Box[] | "all" {
  const boxes: Box[] = [];
  for (const child of document.body.children) {
    if (child.matches(PAGE_PARTS)) continue;
    const { x, y, width, height } = child.getBoundingClientRect();
    if (width === 0 || getComputedStyle(child).pointerEvents === "none") continue;
    if (!child.matches(NOTICES)) return "all";
    boxes.push({
      x: Math.floor(x),
      y: Math.floor(y),
      width: Math.ceil(width) + 1,
      height: Math.ceil(height) + 1,
    });
  }
  return boxes;
}
