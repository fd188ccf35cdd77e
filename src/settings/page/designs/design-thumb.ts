// The small picture of a design that floats beside its name while the pointer or the focus is there.
import { vrelkaAPI } from "../../../bridge/page/api";
import { element } from "../../../frame/page/element";
import { t } from "../../../i18n/page/i18n";
import type { DesignOffer, DesignPackRecord } from "../../../looks/common/packs";

const GAP = 8;

export function showThumbsOnHover(
  host: HTMLElement,
  designs: readonly DesignPackRecord[],
  offers: readonly DesignOffer[],
): void {
  const loadById = new Map<string, () => Promise<string | null>>();
  for (const { key, thumb } of designs) {
    if (thumb) loadById.set(`stPdName-${key}`, async () => thumb);
  }
  for (const { pluginId, hasThumb } of offers) {
    if (hasThumb) loadById.set(`stPdOffer-${pluginId}`, () => loadOffered(pluginId));
  }
  let named: Element | null = null;
  let preview: HTMLElement | null = null;

  // Whoever draws the section anew, or closes the window, takes the name away without the pointer
  // having left it. Its size then changes to nothing.
  const watcher = new ResizeObserver(() => {
    if (!named?.isConnected) hide();
  });
  const hide = () => {
    watcher.disconnect();
    preview?.remove();
    preview = null;
    named = null;
  };
  const show = async ({ target }: Event) => {
    const name = (target as Element).closest("button");
    if (name === named) return;
    hide();
    const load = name && loadById.get(name.id);
    if (!load) return;
    named = name;
    watcher.observe(name);
    preview = element("div", { class: "pd-hover" }, t("settingsWin.designs.loading"));
    document.body.append(preview);
    place(preview, name);
    const picture = element("img", { src: (await load()) ?? "", alt: "" });
    // The address may be there and the picture not.
    const isThere = await picture.decode().then(
      () => true,
      () => false,
    );
    if (named !== name || !preview) return;
    preview.replaceChildren(isThere ? picture : t("settingsWin.designs.errFailed"));
    place(preview, name);
  };
  for (const type of ["pointerover", "focusin"]) host.addEventListener(type, show);
  for (const type of ["pointerleave", "focusout", "click"]) host.addEventListener(type, hide);
}

async function loadOffered(pluginId: string): Promise<string | null> {
  const answer = await vrelkaAPI.designs.catalogImage(pluginId, "thumb").catch(() => null);
  return answer?.ok ? answer.image : null;
}

/** Below the name where there is room, else above it. */
function place(preview: HTMLElement, name: Element): void {
  const { left, top, bottom } = name.getBoundingClientRect();
  const { offsetWidth: width, offsetHeight: height } = preview;
  const isBelow = bottom + GAP + height <= innerHeight;
  const x = Math.max(GAP, Math.min(left, innerWidth - width - GAP));
  const y = isBelow ? bottom + GAP : Math.max(GAP, top - GAP - height);
  preview.style.translate = `${x}px ${y}px`;
}
