// What the inbox gives to the main window.
import type { Features, InboxFeatures } from "../../frame/page/features";
import { renderIncomingNoteDraft } from "./draft-page";
import { renderIncomingDesign4 } from "./incoming-design4";
import { renderIncomingEntry } from "./incoming-entry";
import { prepareInbox, renderIncoming, renderIncomingDesign2 } from "./incoming-list";
import { saveIncomingNoteDraft } from "./save-draft";

/**
 * With satisfies the views are checked against the frame's type but keep their own, narrower
 * types. The entry and the draft have one drawing each, listed as classic.
 */
export const inboxViews = {
  incoming: {
    classic: renderIncoming,
    design2: renderIncomingDesign2,
    design4: renderIncomingDesign4,
    // The result of prepareInbox is passed on under ready without being awaited here.
    prepare: () => ({ ready: prepareInbox() }),
  },
  "incoming/": { classic: renderIncomingEntry },
  "incoming-draft/": { classic: renderIncomingNoteDraft },
} satisfies Partial<Features["views"]>;

export const inboxFeatures = { saveIncomingNoteDraft } satisfies Partial<InboxFeatures>;
