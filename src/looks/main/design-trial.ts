// A pack's design that the page has just put on is on trial. When the page ends before it has lived with it for a
// moment, the next page leaves the design out.
import type { ProjectConfig } from "../../wiki/common/records";
import { readAppState, writeAppState } from "../../wiki/main/app-state";
import { readPackConfig } from "../common/packs";
import { resolveUiDesign } from "../common/ui-design";

/** Only what this run has begun tells what the page wears now. */
let triedNow: string | null = null;

/** Answers the design that was on trial before. */
export function setDesignTrial(key: string | null): string | null {
  const { designOnTrial } = readAppState();
  const former = typeof designOnTrial === "string" ? designOnTrial : null;
  if (former !== key) writeAppState({ designOnTrial: key });
  triedNow = key;
  return former;
}

/**
 * For a page that hangs: the next one comes without the design that it wears. Answers false when that is none of
 * a pack.
 */
export function leaveDesign(config: ProjectConfig | null): boolean {
  const stored = resolveUiDesign(config?.uiDesign) === "classic" ? readPackConfig(config) : null;
  const worn = triedNow ?? stored?.key;
  if (!worn) return false;
  setDesignTrial(worn);
  triedNow = null;
  return true;
}
