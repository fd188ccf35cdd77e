/*
 * Describes, as types alone, the messages about plugins: one map for requests and one for events,
 * both keyed by channel name. A request's parameters are what is sent and its return type is the
 * reply; an event has just a payload. Some exchanges span both maps: an event such as
 * `plugins:confirmPlan` asks something, and the answer comes back as a request that repeats its
 * `planId`.
 */
import type {
  ActivityEntry,
  NoteProposal,
  NoteProposalDecision,
  OpenDirtyQuery,
  PlanAppliedInfo,
  PlanApprovalRequest,
  PlanDecision,
  PluginAccessOverview,
  PluginAccessRules,
  PluginCommand,
  PluginInstallResult,
  PluginInvokeResult,
  PluginLimits,
  PluginLimitViolation,
  PluginListEntry,
  PluginPanel,
  PluginResourceReport,
  PluginSettingsView,
  PluginStreamEvent,
  PluginTaskSummary,
  SettingResult,
  SettingValue,
  ShownChanges,
  SwitchResult,
  UndoResult,
  UninstallResult,
} from "./records";

/**
 * Check `ok` first: `error` exists only on the failed branch.
 */
export type Opened = { ok: true } | { ok: false; error: string };

/**
 * Foreseen failures are part of the reply, as `ok: false` with a code or a message, so callers
 * have to look at `ok` even when the request itself succeeds. `plugins:getSettings` may give null
 * instead. A successful `plugins:setAccess` already contains the new overview, which saves a
 * second request.
 */
export interface PluginsRequests {
  "dashboard:taskSummary": () => PluginTaskSummary;
  "plugins:list": () => { pluginsDir: string; plugins: PluginListEntry[] };
  "plugins:setEnabled": (id: string, enabled: boolean) => SwitchResult;
  "plugins:uninstall": (id: string) => UninstallResult;
  "plugins:openFolder": () => Opened;
  "plugins:openDocs": () => Opened;
  "plugins:install": () => PluginInstallResult;
  "plugins:commands": () => PluginCommand[];
  "plugins:panels": () => PluginPanel[];
  "plugins:getSettings": (id: string) => PluginSettingsView | null;
  "plugins:setSetting": (id: string, key: string, value: SettingValue) => SettingResult;
  "plugins:resetSettings": (id: string) => SettingResult;
  /** The parameters are JSON text, or its bytes. */
  "plugins:invoke": (
    pluginId: string,
    method: string,
    params: string | Uint8Array,
  ) => PluginInvokeResult;
  /** No page of it runs any more. */
  "plugins:ended": (pluginId: string) => void;
  "plugins:confirmPlanResult": (planId: string, decision: PlanDecision) => { ok: boolean };
  /** The lines behind the first `start` that the dialog shows of an item. */
  "plugins:moreChanges": (planId: string, index: number, start: number) => ShownChanges;
  /** Completes once a plan that the user isn't asked about is carried out. */
  "plugins:openDirtyReply": (planId: string, dirty: boolean) => { ok: boolean };
  "plugins:setWriteAccess": (enabled: boolean) => { ok: true; enabled: boolean };
  "plugins:emergencyStop": () => { ok: true };
  "plugins:getActivity": () => { enabled: boolean; log: ActivityEntry[] };
  /** Takes one change of the plan back. */
  "plugins:undo": (planId: string, change: number) => UndoResult;
  "plugins:undoPlan": (planId: string) => UndoResult;
  "plugins:resources": () => PluginResourceReport;
  "plugins:setLimits": (
    memoryMB: number,
  ) => { ok: true; limits: PluginLimits } | { ok: false; error: "invalid-value" };
  "plugins:getAccess": () => PluginAccessOverview;
  "plugins:setAccess": (
    rules: PluginAccessRules,
  ) =>
    | ({ ok: true /** A new rule hides no note. */; isIdle: boolean } & PluginAccessOverview)
    | { ok: false; error: "no-project" | "too-many" };
  "plugins:confirmCreateResult": (
    requestId: string,
    decision: NoteProposalDecision,
  ) => { ok: boolean };
}

/**
 * `plugins:queryOpenDirty` is answered by `plugins:openDirtyReply`, and `plugins:confirmCreate` by
 * `plugins:confirmCreateResult`; the identifier in the payload ties the two together. The
 * cancelling events carry nothing but that identifier. `plugins:settingsChanged` names the plugin
 * without its values.
 */
export interface PluginsEvents {
  "plugins:changed": { id: string };
  "plugins:settingsChanged": { id: string };
  "plugins:openNote": { pluginId: string; relPath: string };
  "plugins:confirmPlan": PlanApprovalRequest;
  "plugins:confirmPlanCancel": { planId: string };
  "plugins:planApplied": PlanAppliedInfo;
  "plugins:queryOpenDirty": OpenDirtyQuery;
  "plugins:emergencyStopped": Record<string, never>;
  "plugins:limitExceeded": PluginLimitViolation;
  "plugins:confirmCreate": NoteProposal;
  "plugins:confirmCreateCancel": { requestId: string };
  "plugins:notesChanged": {
    /**
     * Both the identifier and the name are sent, so a notice can name the plugin without looking
     * it up.
     */
    pluginId: string;
    pluginName: string;
    title: string;
    relPath: string;
  };
  /** An approved note could not be created. */
  "plugins:createFailed": { pluginName: string; title: string };
  "plugins:stream": PluginStreamEvent;
}
