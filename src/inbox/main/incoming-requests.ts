// The requests by which pages read the open wiki's inbox and delete its entries.
import { type AnswersTo, type ArgumentRule, anyValue, inWiki } from "../../bridge/main/registry";
import { plainRecord, text } from "../../wiki/main/argument-rules";
import type { KeptDraft } from "../common/records";
import { deleteIncoming, getIncomingImagePreview, loadIncoming } from "./incoming-store";
import { getIncomingWithDraft, keepIncomingDraft } from "./kept-draft";
import { receiveWebClip } from "./receive-clip";

/**
 * Title and content must be texts but may be empty, as a draft can be unfinished. The rules are
 * called only for their refusal; the value itself is handed on, not a copy.
 */
const keptDraft: ArgumentRule<KeptDraft> = (value) => {
  const draft = plainRecord("draft")(value);
  text("draft.title", { mayBeEmpty: true })(draft.title);
  text("draft.content", { mayBeEmpty: true })(draft.content);
  return value as KeptDraft;
};

/**
 * Each function takes the wiki's path first, and the rules in brackets stand for the arguments
 * after it: none for the list, two for keepDraft. Ids may pass as anyValue where the store checks
 * their form.
 */
export const INCOMING_REQUESTS: AnswersTo<`incoming:${string}`> = {
  "incoming:list": inWiki([], loadIncoming),
  "incoming:get": inWiki([anyValue], getIncomingWithDraft),
  "incoming:keepDraft": inWiki([text("id"), keptDraft], keepIncomingDraft, { mayBeAway: true }),
  "incoming:receiveWebClip": inWiki([anyValue], receiveWebClip),
  "incoming:getImagePreview": inWiki([anyValue], getIncomingImagePreview),
  "incoming:delete": inWiki([anyValue], deleteIncoming),
};
