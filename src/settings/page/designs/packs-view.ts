// What a settings window shows of packs, whatever is drawn anew in between.
import type { DesignOffer } from "../../../looks/common/packs";

export interface PacksView {
  /** Null until the user asks for them. */
  offers: DesignOffer[] | null;
  message: string;
  isError: boolean;
  say(message?: string, isError?: boolean): void;
}

const views = new WeakMap<HTMLElement, PacksView>();

/** `el` is the body of the window, which stays while it is open. */
export function viewOf(el: HTMLElement): PacksView {
  const view = views.get(el) ?? { offers: null, message: "", isError: false, say: () => {} };
  views.set(el, view);
  return view;
}
