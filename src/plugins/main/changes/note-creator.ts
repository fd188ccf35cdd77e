// Notes that plugins propose. The user sees each one, may change title and tags, and picks its place;
// the text is always the one that was checked here.

import { isRecord } from "../../../basics/common/objects";
import { tMain } from "../../../i18n/main/i18n-main";
import type { FrontMatter, OpenProject } from "../../../wiki/common/records";
import type { NoteProposal, NoteProposalDecision } from "../../common/records";
import { shownText } from "../../common/shown-text";
import { type PluginCallContext, PluginGateError } from "../calls/plugin-services";
import type { ProposalRequest } from "./approvals";
import { writeDisabled } from "./plan-engine";
import { createProposalLimits, DEFAULT_PROPOSAL_LIMITS } from "./proposal-limits";

/**
 * Counted in UTF-16 code units, after the clean-up in cleanTitle; a longer title is shortened
 * there, not refused.
 */
export const MAX_TITLE = 120;
/**
 * 204,800 bytes of UTF-8, not characters: a text of 102,400 letters "ä", at two bytes each, just
 * fits.
 */
export const MAX_BODY_BYTES = 200 * 1024;
export const MAX_TAGS = 10;
const MAX_TAG_LENGTH = 40;
/** Finds such notes again among a thousand others. The user can take it away. */
export const PLUGIN_NOTE_TAG = "KI";
/**
 * Takes the shared limits and sets its own number per hour. What the services pass as limits is
 * spread over it later and wins.
 */
export const DEFAULT_LIMITS = Object.freeze({ ...DEFAULT_PROPOSAL_LIMITS, perHour: 20 });

// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is replaced
const CONTROL = /[\x00-\x1f\x7f]+/g;
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is replaced
const CONTROL_OR_COMMA = /[\x00-\x1f\x7f,]+/g;

type Proposal = Pick<NoteProposal, "title" | "body" | "tags">;

export interface CreatorServices {
  requestConfirmation(request: ProposalRequest): Promise<NoteProposalDecision>;
  createNote(
    projectPath: string,
    targetRelPath: string,
    title: string,
    body: string,
    options: Record<string, unknown>,
  ): { relPath: string; frontmatter: FrontMatter };
  getProject(): OpenProject | null | undefined;
  onCreated?(report: {
    pluginId: string;
    pluginName: string;
    title: string;
    relPath: string;
  }): void;
  /** The user approved, and has not got the note. */
  onFailed?(report: { pluginName: string; title: string }): void;
  isWriteEnabled?(): boolean;
  now?(): number;
  limits?: Partial<typeof DEFAULT_LIMITS>;
}

/**
 * The returned request method runs one proposal from the check to the created note, and hasPending
 * tells whether a plugin still has one open. The limits live in this closure, so they are counted
 * per creator and start anew with another one.
 */
export function createPluginNoteCreator(services: CreatorServices) {
  const { getProject, isWriteEnabled = () => true } = services;
  const limits = createProposalLimits({
    ...DEFAULT_LIMITS,
    ...services.limits,
    now: services.now ?? Date.now,
    // A function, so that the texts are looked up when they are asked for and not when the creator
    // is built.
    messages: () => ({
      pending: tMain("err.plan.tooManyRequests"),
      denied: tMain("err.plan.deniedRecentlySuggestions"),
      tooMany: tMain("err.plan.rateLimitedSuggestions"),
    }),
  });

  return {
    hasPending: limits.isPending,

    // Errors tell the plugin that nothing could be done, while { created: false } means a refusal,
    // a dialog that failed or a switch of the wiki. The title in the answer is the one that the
    // user left, which may differ from the proposed one.
    async request({ pluginId, pluginName }: PluginCallContext, args: unknown) {
      if (!isWriteEnabled()) throw writeDisabled();
      const wiki = getProject()?.path;
      if (!wiki) throw new PluginGateError("NO_PROJECT", tMain("err.plugin.noWiki"));
      const proposal = withOwnTag(validateProposal(args));
      // Comes after the checks above, so a malformed proposal or a missing wiki is refused before
      // the limits hear of it.
      limits.admit(pluginId);
      // A dialog that fails is taken as a refusal, and further down it counts as one.
      const decision = await limits
        .whilePending(pluginId, () =>
          services.requestConfirmation({ pluginId, pluginName, proposal }),
        )
        .catch((): NoteProposalDecision => ({ approved: false }));
      // Another wiki, or the same one elsewhere: the user has answered nothing.
      if (getProject()?.path !== wiki) return { created: false };
      // Only a real true approves; a missing or merely truthy value is a refusal.
      if (decision.approved !== true) {
        // If write access went off while the dialog was open, the plugin gets that error and no
        // denial is counted against it.
        if (!isWriteEnabled()) throw writeDisabled();
        limits.countDenial(pluginId);
        return { created: false };
      }
      limits.forgetDenials(pluginId);
      // Asked again after an approval, since the dialog may have been open for long and the next
      // step writes.
      if (!isWriteEnabled()) throw writeDisabled();

      // A title that the user emptied, or that cleans up to nothing, falls back to the checked
      // one, which is never empty.
      const title = cleanTitle(decision.title) || proposal.title;
      // An empty list is truthy and stays empty, so the user can remove every tag, the added one
      // included. Only a decision without tags keeps the proposed ones.
      const tags = decision.tags ? cleanTags(decision.tags) : proposal.tags;
      const { targetRelPath } = decision;
      if (!targetRelPath) throw new PluginGateError("NO_TARGET", tMain("err.plan.noTarget"));
      let relPath: string;
      try {
        // The body comes from the proposal and not from the decision, so an answer of the dialog
        // can't bring in another text.
        ({ relPath } = services.createNote(wiki, targetRelPath, title, proposal.body, {
          literalBody: true,
          tags,
          frontmatterPatch: { origin: { type: "plugin", pluginId } },
        }));
      } catch (error) {
        console.error("[Vrelka Wiki] Plugin-Notiz konnte nicht angelegt werden:", error);
        services.onFailed?.({ pluginName, title });
        throw new PluginGateError("CREATE_FAILED", tMain("err.pl.createFailed"));
      }
      try {
        services.onCreated?.({ pluginId, pluginName, title, relPath });
      } catch {
        // The note is there, whoever hears of it.
      }
      return { created: true, title };
    },
  };
}

/**
 * Throws at the first thing that is wrong and otherwise returns cleaned values. Title and tags are
 * repaired where possible; the body is refused or kept, apart from its line ends.
 */
export function validateProposal(args: unknown): Proposal {
  const bad = (message: string) => new PluginGateError("BAD_REQUEST", message);
  if (!isRecord(args)) throw bad(tMain("err.plugin.badRequest"));
  const { title, body, tags } = args;
  if (typeof title !== "string") throw bad(tMain("err.pl.createTitleText"));
  const cleaned = cleanTitle(title);
  if (!cleaned) throw bad(tMain("err.pl.createTitleMissing"));
  if (typeof body !== "string") throw bad(tMain("err.pl.createBodyText"));
  if (body.includes("\0")) throw bad(tMain("err.pl.badChars"));
  // Measured before the line ends are unified, which can only make the text shorter, so the result
  // stays within the limit too.
  if (Buffer.byteLength(body) > MAX_BODY_BYTES) {
    throw new PluginGateError("TOO_LARGE", tMain("err.pl.createBodyTooLarge"));
  }
  if (tags !== undefined && !Array.isArray(tags)) throw bad(tMain("err.pl.createTagsList"));
  // A pair of \r\n is matched as one, so "a\r\nb\rc" becomes "a\nb\nc" without an extra empty
  // line.
  return { title: cleaned, body: body.replace(/\r\n?/g, "\n"), tags: cleanTags(tags) };
}

export function cleanTitle(value: unknown): string {
  // Composing first makes a letter with a separate accent count once where a composed form exists.
  // Line breaks become spaces before runs of spaces shrink, so "A\n\tB  C" ends as "A B C".
  const line = shownText(value).normalize("NFC").replace(CONTROL, " ").replace(/\s+/g, " ").trim();
  return cut(line, MAX_TITLE);
}

/**
 * Anything but a list gives no tags. Tags that differ only in case are one, and the first spelling
 * stays: "#Rezept", "rezept" and "a,b" give "Rezept" and "a b".
 */
export function cleanTags(value: unknown): string[] {
  const tags = new Map<string, string>();
  for (const entry of Array.isArray(value) ? value : []) {
    // Counts the tags that were kept, so empty entries and duplicates don't use up places.
    if (tags.size === MAX_TAGS) break;
    const text = shownText(entry).normalize("NFC").replace(CONTROL_OR_COMMA, " ").trim();
    // The second trim is for "# Name"; an entry of nothing but # signs becomes empty and is
    // dropped below.
    const tag = cut(text.replace(/^#+/, "").trim(), MAX_TAG_LENGTH);
    if (tag && !tags.has(tag.toLowerCase())) tags.set(tag.toLowerCase(), tag);
  }
  return [...tags.values()];
}

/**
 * Puts the tag in front, so that with ten tags the last one gives way and not this one. A proposal
 * that has it in any spelling, such as "ki", stays as it is.
 */
function withOwnTag(proposal: Proposal): Proposal {
  const own = PLUGIN_NOTE_TAG.toLowerCase();
  if (proposal.tags.some((tag) => tag.toLowerCase() === own)) return proposal;
  return { ...proposal, tags: [PLUGIN_NOTE_TAG, ...proposal.tags].slice(0, MAX_TAGS) };
}

/** Never leaves half of a character that takes two code units. */
function cut(text: string, max: number): string {
  // If an emoji starts at the 120th unit of a title, the slice keeps only its first half; the
  // pattern removes that, and 119 units remain.
  return text.slice(0, max).replace(/[\ud800-\udbff]$/, "");
}
