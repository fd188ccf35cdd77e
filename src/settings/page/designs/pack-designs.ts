// The designs from packs that have no card: each can be tried, and further ones can be downloaded.
import { vrelkaAPI } from "../../../bridge/page/api";
import { changeDesign, chosenDesign, packChoice } from "../../../frame/page/design-choice";
import { type MessageKey, t } from "../../../i18n/page/i18n";
import type { DesignList, DesignOffer, DesignPackRecord } from "../../../looks/common/packs";
import { activePackKey } from "../../../looks/page/pack-overlay";
import {
  block,
  button2,
  card,
  feedbackLine,
  inlineGroup,
  row,
  stateWord,
} from "../settings-controls";
import type { SectionContext, SectionLifecycle } from "../settings-section";
import { find, onClick, setFeedback, whileBusy } from "../settings-wiring";
import { failureText, hasCard } from "./design-cards";
import { openGallery } from "./design-gallery";
import { showThumbsOnHover } from "./design-thumb";
import { askKeepDesign } from "./keep-design";

const FEEDBACK = "stPdFeedback";

const ERRORS: readonly (readonly [codes: string, message: MessageKey])[] = [
  ["network", "settingsWin.designs.errNetwork"],
  ["http", "settingsWin.designs.errHttp"],
  ["bad-archive bad-manifest not-design-only bad-css bad-image", "settingsWin.designs.errInvalid"],
  ["mismatch too-large", "settingsWin.designs.errBroken"],
  ["bad-index", "settingsWin.designs.errIndex"],
  ["conflict downgrade", "settingsWin.designs.errConflict"],
];

/** What one settings window shows here, whatever is drawn anew in between. */
interface PacksView {
  /** Null until the user asks for them. */
  offers: DesignOffer[] | null;
  message: string;
  isError: boolean;
}
const views = new WeakMap<HTMLElement, PacksView>();

export async function loadPackDesigns(): Promise<DesignList> {
  try {
    return await vrelkaAPI.designs.list();
  } catch {
    return { ok: true, masterEnabled: false, hasCatalogue: false, designs: [] };
  }
}

export function packDesigns(el: HTMLElement, list: DesignList): string {
  const { offers = null, message = "", isError = false } = views.get(el) ?? {};
  const rows = list.designs.filter(({ key }) => !hasCard(key)).map(designRow);
  if (list.hasCatalogue) {
    const browse = button2("stPdCatalogue", t("settingsWin.designs.catalogButton"));
    rows.push(row(t("settingsWin.designs.catalogLabel"), "", browse));
    if (offers?.length === 0) rows.push(block(`<p>${t("settingsWin.designs.catalogNone")}</p>`));
    else rows.push(...(offers ?? []).map(offerRow));
  }
  const isShown = list.masterEnabled && rows.length > 0;
  if (!isShown) return "";
  return `<div id="stPackDesignsHost">${card(rows.join(""))}${feedbackLine(FEEDBACK, message, isError)}</div>`;
}

function designRow({ key, label, description }: DesignPackRecord): string {
  const isOn = key === activePackKey();
  const control = isOn
    ? inlineGroup(
        stateWord(t("settingsWin.designs.isActive")) +
          button2("stPdBack", t("settingsWin.designs.backToBuiltin")),
      )
    : button2(`stPdApply-${key}`, t("settingsWin.designs.apply"));
  return row(label, description, control, {
    labelButton: `stPdName-${key}`,
    title: t("settingsWin.designs.mineHint"),
  });
}

function offerRow(offer: DesignOffer): string {
  const { pluginId, label, description, version, size, installedVersion, enabled } = offer;
  const texts = {
    new: t("settingsWin.designs.meta", { version, size: formatSize(size) }),
    update: t("settingsWin.designs.updateAvailable", { version }),
    installed: t(enabled ? "settingsWin.designs.installed" : "settingsWin.designs.installedOff", {
      version: installedVersion ?? "",
    }),
  };
  const state = stateOf(offer);
  const note = [description, texts[state]].filter(Boolean).join(" · ");
  const action = downloadLabel(offer);
  return row(label, note, action ? button2(`stPdDownload-${pluginId}`, action) : "", {
    labelButton: `stPdOffer-${pluginId}`,
    title: t("settingsWin.designs.mineHint"),
  });
}

export function wirePackDesigns(
  el: HTMLElement,
  list: DesignList,
  context: SectionContext,
  { isCurrent }: SectionLifecycle,
): void {
  const host = find(el, "stPackDesignsHost");
  const view: PacksView = views.get(el) ?? { offers: null, message: "", isError: false };
  views.set(el, view);
  let isBusy = false;

  const say = (message = "", isError = false) => {
    Object.assign(view, { message, isError });
    setFeedback(el, FEEDBACK, message, isError);
  };
  /** One at a time; the section is drawn anew at the end, and with it every button comes back. */
  const run = async (change: () => Promise<string>) => {
    if (isBusy) return;
    isBusy = true;
    for (const button of host?.querySelectorAll("button") ?? []) button.disabled = true;
    say();
    say(await change(), true);
    isBusy = false;
    await context.redraw();
  };
  const tryOn = (design: DesignPackRecord) => run(() => tryDesign(design));

  onClick(el, "stPdBack", () =>
    run(async () => {
      const { uiDesign, pack } = chosenDesign();
      const former = { uiDesign: pack?.previous ?? uiDesign, pack: null };
      return failureText(await changeDesign(former));
    }),
  );
  for (const design of list.designs) {
    const { key, label, previewCount: count } = design;
    onClick(el, `stPdApply-${key}`, () => tryOn(design));
    onClick(el, `stPdName-${key}`, () =>
      openGallery({
        title: label,
        count,
        load: (place) => vrelkaAPI.designs.getImage(key, place),
        ...(key !== activePackKey() && {
          action: { label: t("settingsWin.designs.apply"), run: () => tryOn(design) },
        }),
      }),
    );
  }

  onClick(el, "stPdCatalogue", async (button) => {
    say(t("settingsWin.designs.loading"));
    const answer = await whileBusy(button, null, () => settle(vrelkaAPI.designs.listAvailable()));
    view.offers = answer.ok ? answer.designs : view.offers;
    say(answer.ok ? "" : errorText(answer.error), !answer.ok);
    await context.redraw();
  });
  for (const offer of view.offers ?? []) {
    const { pluginId, label, previewCount: count } = offer;
    const download = async (button: HTMLButtonElement) => {
      say(t("settingsWin.designs.loading"));
      const answer = await whileBusy(button, null, () =>
        settle(vrelkaAPI.designs.download(pluginId)),
      );
      if (!answer.ok) return say(errorText(answer.error), true);
      const done = answer.enabled ? "downloadDone" : "downloadDoneOff";
      const offers = await settle(vrelkaAPI.designs.listAvailable());
      if (offers.ok) view.offers = offers.designs;
      say(t(`settingsWin.designs.${done}`, { label: answer.label }));
      await context.redraw();
    };
    onClick(el, `stPdDownload-${pluginId}`, download);
    const action = downloadLabel(offer);
    onClick(el, `stPdOffer-${pluginId}`, () =>
      openGallery({
        title: label,
        count,
        load: (place) => vrelkaAPI.designs.catalogImage(pluginId, place),
        ...(action && {
          action: {
            label: action,
            run: () => find(el, `stPdDownload-${pluginId}`)?.click(),
          },
        }),
      }),
    );
  }
  if (host) showThumbsOnHover(host, list.designs, view.offers ?? []);

  const followChanges = () => {
    if (!isCurrent()) end();
    else if (!isBusy) void context.redraw();
  };
  const endPlugins = vrelkaAPI.pluginsApi.onChanged(followChanges);
  document.addEventListener("vrelka-wiki:pack-design-changed", followChanges);
  const end = () => {
    endPlugins();
    document.removeEventListener("vrelka-wiki:pack-design-changed", followChanges);
  };
}

/** Answers what went wrong; empty also when the user went back. */
async function tryDesign({ key, label }: DesignPackRecord): Promise<string> {
  const before = chosenDesign();
  const choice = packChoice(key);
  const { uiDesign, pack } = choice;
  // Ends the application now, the next start goes back.
  const outcome = await changeDesign({ uiDesign, pack: pack && { ...pack, pending: true } });
  if (outcome !== "saved") return failureText(outcome);
  const keeps = await askKeepDesign(label);
  if (activePackKey() !== key) return "";
  return failureText(await changeDesign(keeps ? choice : before, { stays: true }));
}

function stateOf({ version, installedVersion }: DesignOffer): "new" | "update" | "installed" {
  if (installedVersion === null) return "new";
  const numeric = { numeric: true } as const;
  return version.localeCompare(installedVersion, "en", numeric) > 0 ? "update" : "installed";
}

function downloadLabel(offer: DesignOffer): string {
  const state = stateOf(offer);
  if (state === "installed") return "";
  return t(state === "new" ? "settingsWin.designs.download" : "settingsWin.designs.update");
}

function formatSize(bytes: number): string {
  const kibibytes = bytes / 1024;
  if (kibibytes < 1024) return `${Math.max(1, Math.round(kibibytes))} KB`;
  return `${(kibibytes / 1024).toFixed(1)} MB`;
}

function settle<Answer>(request: Promise<Answer>): Promise<Answer | { ok: false; error: string }> {
  return request.catch(() => ({ ok: false, error: "failed" }) as const);
}

function errorText(code: string): string {
  const [, key = "settingsWin.designs.errFailed" as const] =
    ERRORS.find(([codes]) => codes.split(" ").includes(code)) ?? [];
  return t(key);
}
