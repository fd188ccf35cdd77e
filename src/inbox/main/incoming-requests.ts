// The requests by which pages read the open wiki's inbox and delete its entries.
import { type AnswersTo, anyValue, inWiki } from "../../bridge/main/registry";
import {
  deleteIncoming,
  getIncoming,
  getIncomingImagePreview,
  loadIncoming,
} from "./incoming-store";
import { receiveWebClip } from "./receive-clip";

export const INCOMING_REQUESTS: AnswersTo<`incoming:${string}`> = {
  "incoming:list": inWiki([], loadIncoming),
  "incoming:get": inWiki([anyValue], getIncoming),
  "incoming:receiveWebClip": inWiki([anyValue], receiveWebClip),
  "incoming:getImagePreview": inWiki([anyValue], getIncomingImagePreview),
  "incoming:delete": inWiki([anyValue], deleteIncoming),
};
