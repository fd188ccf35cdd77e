// The catalogue of designs: what it offers, and how a design comes from there.

import { escapeHtml } from "../../../basics/common/escape-html";
import { vrelkaAPI } from "../../../bridge/page/api";
import { type MessageKey, t } from "../../../i18n/page/i18n";
import type { DesignOffer } from "../../../looks/common/packs";
import { block, button2, row } from "../settings-controls";
import { find, onClick, whileBusy } from "../settings-wiring";
import { openGallery } from "./design-gallery";
import { messageOf, type PacksView, type RunChange } from "./packs-view";

/**
 * Draws the catalogue's rows in the settings and wires their buttons. The offers live on the
 * shared `PacksView`: loading puts them there, and they show once `run` has the section drawn
 * again. Markup and wiring meet only through the element ids, so both have to build them alike,
 * and `wireOffers` needs the rows of `offerRows` in the page. An offer's two versions decide its
 * note and whether it has a download button.
 */
const CATALOGUE = "stPdCatalogue";

/** A build setting; without an address there is nothing to download. */
declare const APPLICATION_DESIGN_CATALOGUE: string;

/**
 * A code without an entry, such as the `failed` that `settle` makes, gets the general text in
 * `failure`.
 */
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

export function offerRows(view: PacksView): string[] {
  if (!APPLICATION_DESIGN_CATALOGUE) return [];
  const { offers } = view;
  const browse = button2(CATALOGUE, t("settingsWin.designs.catalogButton"));
  const below = messageOf(view, CATALOGUE);
  const head = row(t("settingsWin.designs.catalogLabel"), "", browse, { below });
  // Before the first loading `offers` is null and only the head appears, since undefined is not 0.
  // A filled list adds a row for each offer; only a loaded but empty list reaches the line that
  // says so.
  if (offers?.length !== 0) return [head, ...(offers ?? []).map((offer) => offerRow(offer, view))];
  return [head, block(`<p>${escapeHtml(t("settingsWin.designs.catalogNone"))}</p>`)];
}

function offerRow(offer: DesignOffer, view: PacksView): string {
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
    below: messageOf(view, `stPdOffer-${pluginId}`),
  });
}

export function wireOffers(el: HTMLElement, view: PacksView, run: RunChange): void {
  const loadOffers = async () => {
    const answer = await settle(vrelkaAPI.designs.listAvailable());
    if (answer.ok) view.offers = answer.designs;
    return answer;
  };
  /** The button says that it is being loaded, so that nothing moves meanwhile. */
  const load = <Answer>(button: HTMLButtonElement, request: () => Promise<Answer>) =>
    whileBusy(button, t("settingsWin.designs.loading"), request);
  onClick(el, CATALOGUE, (button) =>
    run(CATALOGUE, async () => {
      const answer = await load(button, loadOffers);
      return answer.ok ? { text: "", isError: false } : failure(answer.error);
    }),
  );
  // `offer` keeps the two versions that `downloadLabel` needs.
  for (const { pluginId, label, previewCount: count, ...offer } of view.offers ?? []) {
    const downloadId = `stPdDownload-${pluginId}`;
    onClick(el, downloadId, (button) =>
      run(`stPdOffer-${pluginId}`, async () => {
        const answer = await load(button, () => settle(vrelkaAPI.designs.download(pluginId)));
        if (!answer.ok) return failure(answer.error);
        // The list still holds the old `installedVersion`; loaded afresh, the row can show the
        // design as installed. Should that fail, the message still tells of the finished download.
        await loadOffers();
        const done = answer.enabled ? "downloadDone" : "downloadDoneOff";
        return {
          text: t(`settingsWin.designs.${done}`, { label: answer.label }),
          isError: false,
        };
      }),
    );
    // The gallery's action clicks the row's own button, so both ways share one handler. An
    // installed design has no such button and hands over an empty label.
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
  // Compared by number, 1.10.0 counts as newer than 1.9.0; as plain text it would come before it.
  // An equal or older offer counts as installed.
  return version.localeCompare(installedVersion, "en", numeric) > 0 ? "update" : "installed";
}

function downloadLabel(offer: Versions): string {
  const state = stateOf(offer);
  if (state === "installed") return "";
  return t(state === "new" ? "settingsWin.designs.download" : "settingsWin.designs.update");
}

function formatSize(bytes: number): string {
  const kibibytes = bytes / 1024;
  // 300 bytes round to 0 and are raised to 1 KB; 1,572,864 bytes are 1536 kibibytes and become 1.5
  // MB.
  if (kibibytes < 1024) return `${Math.max(1, Math.round(kibibytes))} KB`;
  return `${(kibibytes / 1024).toFixed(1)} MB`;
}

function settle<Answer>(request: Promise<Answer>): Promise<Answer | { ok: false; error: string }> {
  // A rejected call becomes an answer like a refused one, so callers need to check only `ok`, and
  // `run` gets a result to show.
  return request.catch(() => ({ ok: false, error: "failed" }) as const);
}

const failure = (code: string) => ({
  text: t(ERRORS[code] ?? "settingsWin.designs.errFailed"),
  isError: true,
});
