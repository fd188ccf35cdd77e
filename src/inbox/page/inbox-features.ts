// What the inbox gives to the main window.
import type { InboxFeatures } from "../../frame/page/features";
import { renderIncomingNoteDraft } from "./draft-page";
import { renderIncoming } from "./incoming-classic";
import { buildIncomingViewModel } from "./incoming-data";
import { renderIncomingDesign2 } from "./incoming-design2";
import { renderIncomingDesign4 } from "./incoming-design4";
import { renderIncomingEntry } from "./incoming-entry";
import { saveIncomingNoteDraft } from "./save-draft";

export const inboxFeatures: InboxFeatures = {
  renderIncoming,
  renderIncomingDesign2,
  renderIncomingDesign4,
  renderIncomingEntry,
  renderIncomingNoteDraft,
  saveIncomingNoteDraft,
  buildIncomingViewModel,
};
