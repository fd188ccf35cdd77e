/** A plugin used more than it may. */
export interface PluginLimitViolation {
  pluginId: string;
  pluginName: string;
  reason: string;
  value: number;
  limit: number;
}

export interface PluginsRequests {
  "dashboard:taskSummary": () => unknown;
  "plugins:list": () => unknown;
  "plugins:setEnabled": (id: string, enabled: boolean) => unknown;
  "plugins:uninstall": (id: string) => unknown;
  "plugins:openFolder": () => unknown;
  "plugins:openDocs": () => unknown;
  "plugins:install": () => unknown;
  "plugins:commands": () => unknown;
  "plugins:panels": () => unknown;
  "plugins:getSettings": (id: string) => unknown;
  "plugins:setSetting": (id: string, key: string, value: unknown) => unknown;
  "plugins:resetSettings": (id: string) => unknown;
  "plugins:invoke": (pluginId: string, method: string, params: unknown) => unknown;
  "plugins:confirmPlanResult": (planId: string, decision: unknown) => unknown;
  "plugins:openDirtyReply": (queryId: number, dirty: boolean) => unknown;
  "plugins:setWriteAccess": (enabled: boolean) => unknown;
  "plugins:emergencyStop": () => unknown;
  "plugins:getActivity": () => unknown;
  "plugins:undo": (undoId: string) => unknown;
  "plugins:undoPlan": (planId: string) => unknown;
  "plugins:resources": () => unknown;
  "plugins:setLimits": (memoryMB: number) => unknown;
  "plugins:getAccess": () => unknown;
  "plugins:setAccess": (rules: unknown) => unknown;
  "plugins:confirmCreateResult": (requestId: string, decision: unknown) => unknown;
}

export interface PluginsEvents {
  "plugins:changed": { id: string };
  "plugins:settingsChanged": unknown;
  "plugins:openNote": { relPath: string };
  "plugins:confirmPlan": unknown;
  "plugins:confirmPlanCancel": unknown;
  "plugins:planApplied": unknown;
  "plugins:queryOpenDirty": unknown;
  "plugins:emergencyStopped": Record<string, never>;
  "plugins:limitExceeded": PluginLimitViolation;
  "plugins:confirmCreate": unknown;
  "plugins:confirmCreateCancel": unknown;
  "plugins:notesChanged": unknown;
  "plugins:stream": unknown;
}
