// What is new in a version: the application's own notes at once, and as published when they can be had.
// Those are fetched once for each version while the page lives.

import { escapeHtml } from "../../basics/common/escape-html";
import { vrelkaAPI } from "../../bridge/page/api";
import { getLanguage, t } from "../../i18n/page/i18n";
import { getReleaseNotesForVersion, normalizeVersion } from "../../system/common/release-notes";
import type { LiveReleaseNotes, ReleaseNotes } from "../../system/common/update-status";

/** Drawing the section again must not ask again each time. */
const LIVE_NOTES_RETRY_MS = 5 * 60_000;

const liveReleaseNotesCache = new Map<string, LiveReleaseNotes>();
const liveReleaseNotesFailedAt = new Map<string, number>();

export function releaseNotesHtml(version: string | null): string {
  const notes = notesFor(version);
  if (!notes) {
    return `<p>${escapeHtml(t("settingsWin.updates.notesUnavailable"))}</p>`;
  }
  const sections = notes.sections.map(({ title, items }) => {
    const list = items.map((item) => `<li>${escapeHtml(item)}</li>`).join("");
    return `<h3>${escapeHtml(title)}</h3><ul>${list}</ul>`;
  });
  return (notes.intro && `<p>${escapeHtml(notes.intro)}</p>`) + sections.join("");
}

export const hasReleaseNotes = (version: string | null): boolean => notesFor(version) !== null;

export function shouldTryLiveReleaseNotes(version: string | null): boolean {
  const key = normalizeVersion(version);
  if (!key || liveReleaseNotesCache.has(key)) return false;
  return Date.now() - (liveReleaseNotesFailedAt.get(key) ?? 0) > LIVE_NOTES_RETRY_MS;
}

/** Answers whether there are notes now. */
export async function loadLiveReleaseNotes(version: string | null): Promise<boolean> {
  const key = normalizeVersion(version);
  const notes = await vrelkaAPI.getReleaseNotes(key).catch((error) => {
    console.error("Release Notes konnten nicht live geladen werden:", error);
    return null;
  });
  if (!notes?.de.sections.length) {
    liveReleaseNotesFailedAt.set(key, Date.now());
    return false;
  }
  liveReleaseNotesCache.set(key, notes);
  return true;
}

function notesFor(version: string | null): ReleaseNotes | null {
  const key = normalizeVersion(version);
  const live = liveReleaseNotesCache.get(key);
  if (!live) return getReleaseNotesForVersion(key, getLanguage());
  return getLanguage() === "de" ? live.de : (live.en ?? live.de);
}
