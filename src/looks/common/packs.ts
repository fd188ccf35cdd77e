// What pages learn of designs and languages that come from packs.
import type { DesignLayout } from "../../plugins/common/records";
import type { ProjectConfig } from "../../wiki/common/records";
import { resolveUiDesign, type UiDesign } from "./ui-design";

export type { DesignLayout };

/** A design is known by its plugin and its own identifier, joined by a colon. */
export const DESIGN_KEY_PATTERN = /^[a-z][a-z0-9-]{1,47}:[a-z][a-z0-9-]{1,31}$/;

/** How a wiki stores the choice of a pack's design. The stored built-in design is then "classic". */
export interface PackDesignState {
  key: string;
  /** The built-in design that comes back when this one ends. */
  previous: UiDesign;
  /** The user has not said yet whether it stays. */
  pending?: true;
}

export function readPackConfig(config: ProjectConfig | null): PackDesignState | null {
  const stored = config?.packDesign as Partial<PackDesignState> | null | undefined;
  if (typeof stored?.key !== "string" || !DESIGN_KEY_PATTERN.test(stored.key)) return null;
  const { key, previous, pending } = stored;
  return { key, previous: resolveUiDesign(previous), ...(pending === true && { pending }) };
}

export interface DesignPackRecord {
  key: string;
  pluginId: string;
  id: string;
  label: string;
  description: string;
  layout: DesignLayout;
  version: string;
  previewCount: number;
  /** An address on the page's own origin. */
  thumb: string | null;
}

export interface DesignList {
  ok: true;
  /** False hides everything about packs. */
  masterEnabled: boolean;
  designs: DesignPackRecord[];
}

export interface PackRefusal {
  ok: false;
  error: string;
  detail?: string;
  message?: string;
}

export type DesignSheet =
  { ok: true; key: string; label: string; layout: DesignLayout; css: string } | PackRefusal;

export interface DesignOffer {
  pluginId: string;
  label: string;
  description: string;
  version: string;
  size: number;
  previewCount: number;
  hasThumb: boolean;
  installedVersion: string | null;
  enabled: boolean;
}

export interface LanguageOffer {
  code: string;
  label: string;
  flag: string;
  version: string;
  /** In percent. */
  coverage: number | null;
  installedVersion: string | null;
  enabled: boolean;
}

/** An installed and checked language, with its texts. */
export interface LanguagePackRecord {
  pluginId: string;
  code: string;
  label: string;
  flag: string;
  locale: string;
  spellcheck: string | null;
  /** From 0 to 1. */
  coverage: number;
  droppedCount: number;
  entryCount: number;
  totalCount: number;
  appEntries: Record<string, string>;
  mainEntries: Record<string, string>;
  pluginEntries: Record<string, string>;
}
