// Reads the notes of a version as they are published, as plain text. The text comes from outside and may
// be made to keep a pattern busy: it is cut before it is searched, and no pattern tries a place twice.

import { isRecord } from "../../basics/common/objects";
import { type FetchLimits, fetchLimited } from "../../shell/main/fetch-limited";
import { normalizeVersion } from "../common/release-notes";
import type { LiveReleaseNotes, ReleaseNotes } from "../common/update-status";
import { getReleaseFeed, getUpdateReleaseUrl } from "./release-address";

const MAX_BYTES = 256 * 1024;
const TIMEOUT_MS = 8000;
const VERSION_PATTERN = /^\d+\.\d+\.\d+$/;
const MAX_SECTIONS = 30;
const MAX_ITEMS = 100;
const MAX_LINES = 5000;
const MAX_TEXT = 800;
/** Room for the addresses of links, which are left out. */
const MAX_LINE = 4 * MAX_TEXT;

/** Null when there are none or they can't be had; never fails. */
export async function fetchReleaseNotes(
  given: string,
  limits: Partial<FetchLimits> = {},
): Promise<LiveReleaseNotes | null> {
  const version = normalizeVersion(given);
  const feed = VERSION_PATTERN.test(version) && getReleaseFeed(`tags/v${version}`);
  if (!feed) return null;
  try {
    const options = { maxBytes: MAX_BYTES, timeoutMs: TIMEOUT_MS, ...limits };
    const release: unknown = JSON.parse((await fetchLimited(feed, options)).toString("utf8"));
    if (!isRecord(release) || typeof release.body !== "string" || release.draft === true) {
      return null;
    }
    const notes = parseBody(release.body);
    return notes && { version, url: getUpdateReleaseUrl() ?? "", ...notes };
  } catch {
    return null;
  }
}

/** The German part comes first, then a rule and the heading "English". */
export function parseBody(body: string): Pick<LiveReleaseNotes, "de" | "en"> | null {
  const lines = body.split(/\r?\n/, MAX_LINES).map((line) => line.slice(0, MAX_LINE).trim());
  const heading = lines.findIndex(
    (line, index) => /^#{2,4}\s+english$/i.test(line) && followsRule(lines, index),
  );
  const de = parseSections(heading < 0 ? lines : lines.slice(0, heading));
  const en = heading < 0 ? null : parseSections(lines.slice(heading + 1));
  return de && { de, en };
}

function followsRule(lines: string[], index: number): boolean {
  let before = index - 1;
  while (lines[before] === "") before -= 1;
  return before > 0 && /^-{3,}$/.test(lines[before] ?? "");
}

/** Null when no section holds anything. */
function parseSections(lines: string[]): ReleaseNotes | null {
  const intro: string[] = [];
  const sections: ReleaseNotes["sections"] = [];
  for (const line of lines) {
    if (line === "" || /^([-*_])\1{2,}$/.test(line)) continue;
    const [, level, title] = /^(#{1,6})\s+(.*)$/.exec(line) ?? [];
    if (level === "#") continue;
    if (title !== undefined) {
      if (sections.length === MAX_SECTIONS) break;
      sections.push({ title: toPlainText(title), items: [] });
      continue;
    }
    const bullet = /^[-*+]\s+(.*)$/.exec(line)?.[1];
    const texts = sections.at(-1)?.items ?? (bullet === undefined ? intro : []);
    const text = texts.length < MAX_ITEMS && toPlainText(bullet ?? line);
    if (text) texts.push(text);
  }
  const whole = sections.filter(({ title, items }) => title && items.length > 0);
  if (whole.length === 0) return null;
  return {
    intro: intro
      .join(" ")
      .trim()
      .slice(0, 2 * MAX_TEXT),
    sections: whole,
  };
}

/** Links and images leave their label. */
function toPlainText(markdown: string): string {
  return markdown
    .replace(/!?\[([^[\]]*)\]\((?:[^()]|\([^()]*\))*\)/g, "$1")
    .replace(/\*\*([^*]+)\*\*|__([^_]+)__/g, "$1$2")
    .replace(/`([^`]+)`/g, "$1")
    .replace(/\s+/g, " ")
    .trim()
    .slice(0, MAX_TEXT);
}
