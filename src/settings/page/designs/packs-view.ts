// What a settings window shows of packs, whatever is drawn anew in between.
import type { DesignOffer } from "../../../looks/common/packs";
import { feedbackLine } from "../settings-controls";

export interface PacksView {
  /** Null until the user asks for them. */
  offers: DesignOffer[] | null;
  message: PacksMessage | null;
}

interface PacksMessage {
  /** The row that it is about, by the id of its name or button. */
  row: string;
  text: string;
  isError: boolean;
}

/** One change at a time, while every button waits. It answers what its row says afterwards. */
export type RunChange = (
  row: string,
  change: () => Promise<Omit<PacksMessage, "row">>,
) => Promise<void>;

const views = new WeakMap<HTMLElement, PacksView>();

/** `el` is the body of the window, which stays while it is open. */
export function viewOf(el: HTMLElement): PacksView {
  const view = views.get(el) ?? { offers: null, message: null };
  views.set(el, view);
  return view;
}

export function messageOf({ message }: PacksView, row: string): string {
  const own = message?.row === row ? message : null;
  return feedbackLine(`${row}-feedback`, own?.text, own?.isError);
}
