// The designs from packs that have no card: each can be looked at and tried.
import { vrelkaAPI } from "../../../bridge/page/api";
import { changeDesign, chosenDesign, packChoice } from "../../../frame/page/design-choice";
import { t } from "../../../i18n/page/i18n";
import type { DesignList, DesignPackRecord } from "../../../looks/common/packs";
import { activePackKey } from "../../../looks/page/pack-overlay";
import { button2, card, controlLine, row, stateWord } from "../settings-controls";
import type { SectionContext, SectionLifecycle } from "../settings-section";
import { find, onClick } from "../settings-wiring";
import { failureText, hasCard } from "./design-cards";
import { openGallery } from "./design-gallery";
import { offerRows, wireOffers } from "./design-offers";
import { showThumbsOnHover } from "./design-thumb";
import { askKeepDesign } from "./keep-design";
import { messageOf, type PacksView, type RunChange, viewOf } from "./packs-view";

/**
 * Loads, draws and wires the designs that come from packs, with the catalogue's offers below them.
 * `packDesigns` makes the markup, and `wirePackDesigns` attaches to it once it stands in `el`;
 * both take the same view for `el`, so offers and messages outlast a redraw. Changes go through
 * `run`, one at a time, which ends by drawing the section again. Trying a design saves it as
 * pending, asks whether it stays, and then saves either the choice or the former design.
 */
export async function loadPackDesigns(): Promise<DesignList> {
  try {
    // The `await` matters: without it a rejection would pass by this `catch`. The answer below has
    // packs switched off, so `packDesigns` draws nothing.
    return await vrelkaAPI.designs.list();
  } catch {
    return { ok: true, masterEnabled: false, designs: [] };
  }
}

/** Nothing at all while packs are switched off. */
export function packDesigns(el: HTMLElement, { masterEnabled, designs }: DesignList): string {
  const view = viewOf(el);
  const own = designs.filter(({ key }) => !hasCard(key)).map((design) => designRow(design, view));
  const rows = [...own, ...offerRows(view)];
  if (!masterEnabled || rows.length === 0) return "";
  return `<div id="stPackDesignsHost">${card(rows.join(""))}</div>`;
}

function designRow({ key, label, description }: DesignPackRecord, view: PacksView): string {
  const isOn = key === activePackKey();
  const control = isOn
    ? controlLine(
        stateWord(t("settingsWin.designs.isActive")) +
          button2("stPdBack", t("settingsWin.designs.backToBuiltin")),
      )
    : button2(`stPdApply-${key}`, t("settingsWin.designs.apply"));
  return row(label, description, control, {
    labelButton: `stPdName-${key}`,
    title: t("settingsWin.designs.mineHint"),
    below: messageOf(view, `stPdName-${key}`),
  });
}

export function wirePackDesigns(
  el: HTMLElement,
  { designs }: DesignList,
  context: SectionContext,
  { whenOver }: SectionLifecycle,
): void {
  const host = find(el, "stPackDesignsHost");
  const view = viewOf(el);
  let isBusy = false;
  /** The section is drawn anew at the end, and with it every button comes back. */
  const run: RunChange = async (row, change) => {
    if (isBusy) return;
    // Set before the first `await`, so a second click during a change is turned away above.
    isBusy = true;
    for (const button of host?.querySelectorAll("button") ?? []) button.disabled = true;
    // `change` has to resolve even when it fails: the lock is lifted and the section redrawn only
    // after it. The message goes to the view, because the redraw replaces the row.
    view.message = { row, ...(await change()) };
    isBusy = false;
    // Looked up by id each time, as the redraw may put a new element in its place. A row at 400
    // before and 460 after adds 60 to `scrollTop` and is back at 400.
    const top = () => find(el, row)?.getBoundingClientRect().top ?? 0;
    const before = top();
    await context.redraw();
    // A design that has come or gone above it moves the row from under the pointer.
    if (find(el, row)) el.scrollTop += top() - before;
  };
  const runDesign = (key: string | null, change: () => Promise<string>) =>
    run(`stPdName-${key}`, async () => ({ text: await change(), isError: true }));
  onClick(el, "stPdBack", () => runDesign(activePackKey(), leaveDesign));
  for (const design of designs) {
    const { key, label, previewCount: count } = design;
    const tryOn = () => runDesign(key, () => tryDesign(design));
    onClick(el, `stPdApply-${key}`, tryOn);
    onClick(el, `stPdName-${key}`, () =>
      openGallery({
        title: label,
        count,
        load: (place) => vrelkaAPI.designs.getImage(key, place),
        action: {
          label: key === activePackKey() ? "" : t("settingsWin.designs.apply"),
          run: tryOn,
        },
      }),
    );
  }
  wireOffers(el, view, run);
  if (host) showThumbsOnHover(host, designs, view.offers ?? []);

  // While `run` is at work, its own redraw at the end is enough.
  const followChanges = () => {
    if (!isBusy) context.redrawWhenFree();
  };
  whenOver(vrelkaAPI.pluginsApi.onChanged(followChanges));
  document.addEventListener("vrelka-wiki:pack-design-changed", followChanges);
  whenOver(() => document.removeEventListener("vrelka-wiki:pack-design-changed", followChanges));
}

/** Answers what went wrong; empty also when the user went back. */
async function tryDesign({ key, label }: DesignPackRecord): Promise<string> {
  // Taken before the first change, else it would hold the design being tried.
  const before = chosenDesign();
  const choice = packChoice(key);
  const { uiDesign, pack } = choice;
  // Ends the application now, the next start goes back.
  const outcome = await changeDesign({ uiDesign, pack: pack && { ...pack, pending: true } });
  if (outcome !== "saved") return failureText(outcome);
  const keeps = await askKeepDesign(label);
  // The pack's design may have ended while the question stood; then there is nothing to save or
  // take back.
  if (activePackKey() !== key) return "";
  // Keeping saves `choice` again, now without the pending mark added above.
  return failureText(await changeDesign(keeps ? choice : before, { stays: true }));
}

async function leaveDesign(): Promise<string> {
  const { uiDesign, pack } = chosenDesign();
  // Where the pack notes no `previous`, the `uiDesign` chosen with it stays.
  return failureText(await changeDesign({ uiDesign: pack?.previous ?? uiDesign, pack: null }));
}
