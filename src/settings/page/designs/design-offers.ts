// The catalogue of designs: what it offers, and how a design comes from there.

import { escapeHtml } from "../../../basics/common/escape-html";
import { vrelkaAPI } from "../../../bridge/page/api";
import { type MessageKey, t } from "../../../i18n/page/i18n";
import type { DesignOffer } from "../../../looks/common/packs";
import { block, button2, row } from "../settings-controls";
import type { SectionContext } from "../settings-section";
import { find, onClick, whileBusy } from "../settings-wiring";
import { openGallery } from "./design-gallery";
import type { PacksView } from "./packs-view";

/** A build setting; without an address there is nothing to download. */
declare const APPLICATION_DESIGN_CATALOGUE: string;

const ERRORS: Readonly<Record<string, MessageKey>> = {
  network: "settingsWin.designs.errNetwork",
  http: "settingsWin.designs.errHttp",
  "bad-archive": "settingsWin.designs.errInvalid",
  "bad-manifest": "settingsWin.designs.errInvalid",
  "not-design-only": "settingsWin.designs.errInvalid",
  "bad-css": "settingsWin.designs.errInvalid",
  "bad-image": "settingsWin.designs.errInvalid",
  mismatch: "settingsWin.designs.errBroken",
  "too-large": "settingsWin.designs.errBroken",
  "bad-index": "settingsWin.designs.errIndex",
  conflict: "settingsWin.designs.errConflict",
  downgrade: "settingsWin.designs.errConflict",
};

export function offerRows({ offers }: PacksView): string[] {
  if (!APPLICATION_DESIGN_CATALOGUE) return [];
  const browse = button2("stPdCatalogue", t("settingsWin.designs.catalogButton"));
  const head = row(t("settingsWin.designs.catalogLabel"), "", browse);
  if (offers?.length !== 0) return [head, ...(offers ?? []).map(offerRow)];
  return [head, block(`<p>${escapeHtml(t("settingsWin.designs.catalogNone"))}</p>`)];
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

export function wireOffers(el: HTMLElement, view: PacksView, context: SectionContext): void {
  const loadOffers = async () => {
    const answer = await settle(vrelkaAPI.designs.listAvailable());
    if (answer.ok) view.offers = answer.designs;
    return answer;
  };
  onClick(el, "stPdCatalogue", async (button) => {
    view.say(t("settingsWin.designs.loading"));
    const answer = await whileBusy(button, null, loadOffers);
    view.say(answer.ok ? "" : errorText(answer.error), !answer.ok);
    context.redrawWhenFree();
  });
  for (const { pluginId, label, previewCount: count, ...offer } of view.offers ?? []) {
    const downloadId = `stPdDownload-${pluginId}`;
    onClick(el, downloadId, async (button) => {
      view.say(t("settingsWin.designs.loading"));
      const request = () => settle(vrelkaAPI.designs.download(pluginId));
      const answer = await whileBusy(button, null, request);
      if (answer.ok) {
        await loadOffers();
        const done = answer.enabled ? "downloadDone" : "downloadDoneOff";
        view.say(t(`settingsWin.designs.${done}`, { label: answer.label }));
      } else {
        view.say(errorText(answer.error), true);
      }
      context.redrawWhenFree();
    });
    onClick(el, `stPdOffer-${pluginId}`, () =>
      openGallery({
        title: label,
        count,
        load: (place) => vrelkaAPI.designs.catalogImage(pluginId, place),
        action: { label: downloadLabel(offer), run: () => find(el, downloadId)?.click() },
      }),
    );
  }
}

type Versions = Pick<DesignOffer, "version" | "installedVersion">;

function stateOf({ version, installedVersion }: Versions): "new" | "update" | "installed" {
  if (installedVersion === null) return "new";
  const numeric = { numeric: true } as const;
  return version.localeCompare(installedVersion, "en", numeric) > 0 ? "update" : "installed";
}

function downloadLabel(offer: Versions): string {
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

const errorText = (code: string) => t(ERRORS[code] ?? "settingsWin.designs.errFailed");
