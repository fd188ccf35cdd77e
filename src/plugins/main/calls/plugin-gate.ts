// The one place where a plugin's request is admitted or refused. Nothing is remembered: each call is
// judged by the plugin's folder and the user's decisions as they stand at this moment.
import { tMain } from "../../../i18n/main/i18n-main";
import type { PluginInvokeResult, PluginStatus } from "../../common/records";
import { createPluginPace, type PluginPace } from "./plugin-pace";
import { PluginGateError, type PluginGateInfo, type PluginMethodTable } from "./plugin-services";

/** Length of the parameters' JSON text in UTF-16 code units. */
export const MAX_INVOKE_BYTES = 1024 * 1024;

export interface PluginGate {
  /** The parameters are JSON text. */
  invoke(pluginId: string, methodName: unknown, params: string): Promise<unknown>;
}

export function createPluginGate({
  getPlugin,
  methods = {},
  pace = createPluginPace(),
}: {
  getPlugin(id: string): PluginGateInfo | null;
  methods?: PluginMethodTable;
  pace?: PluginPace;
}): PluginGate {
  function admit(pluginId: string, methodName: unknown) {
    const info = getPlugin(pluginId);
    if (!info) throw new PluginGateError("PLUGIN_UNKNOWN", tMain("err.pl.unknownPlugin"));
    refuseInactive(info.status);
    const method =
      typeof methodName === "string" && Object.hasOwn(methods, methodName)
        ? methods[methodName]
        : undefined;
    if (!method) throw new PluginGateError("METHOD_UNKNOWN", tMain("err.pl.unknownMethod"));
    const { permission } = method;
    const { permissions, networkHosts, plugin } = info;
    if (permission !== null && !permissions.includes(permission)) {
      const message = tMain("err.gate.permissionDenied", { permission });
      throw new PluginGateError("PERMISSION_DENIED", message);
    }
    const pluginName = plugin.manifest?.name || pluginId;
    return { method, context: { pluginId, pluginName, permissions, networkHosts } };
  }

  return {
    async invoke(pluginId, methodName, params) {
      // The window lets one such dialog at a time through, to whoever works with the plugin at this moment.
      const isAwaited = methodName === "files.save";
      const leave = isAwaited ? () => {} : await pace.enter(pluginId);
      try {
        pace.countMessage(pluginId, params);
        const { isPatient, answer } = pace.measure(pluginId, () => {
          const { method, context } = admit(pluginId, methodName);
          const answer = method.handler(context, JSON.parse(params));
          return { isPatient: method.isPatient, answer };
        });
        if (isPatient) leave();
        const result = await answer;
        pace.countMessage(pluginId, result);
        return result;
      } finally {
        leave();
      }
    },
  };
}

/** The answer to a page. What went wrong inside stays in the log, since it may hold paths. */
export async function answerPluginCall(
  gate: PluginGate,
  pluginId: unknown,
  method: unknown,
  params: unknown,
): Promise<PluginInvokeResult> {
  const refuse = (code: string, message: string): PluginInvokeResult => ({
    ok: false,
    error: { code, message },
  });
  if (typeof pluginId !== "string" || typeof method !== "string" || typeof params !== "string") {
    return refuse("BAD_REQUEST", tMain("err.plugin.badRequest"));
  }
  if (params.length > MAX_INVOKE_BYTES) return refuse("TOO_LARGE", tMain("err.plugin.tooLarge"));
  try {
    return { ok: true, result: await gate.invoke(pluginId, method, params) };
  } catch (error) {
    if (error instanceof PluginGateError) return refuse(error.code, error.message);
    console.error("[Vrelka Wiki] Plugin-Aufruf fehlgeschlagen:", error);
    return refuse("INTERNAL", tMain("err.plugin.internal"));
  }
}

function refuseInactive(status: PluginStatus): void {
  switch (status) {
    case "enabled":
      return;
    case "invalid":
      throw new PluginGateError("PLUGIN_INVALID", tMain("err.pl.pluginInvalid"));
    case "incompatible":
      throw new PluginGateError("PLUGIN_INCOMPATIBLE", tMain("err.pl.pluginIncompatible"));
    case "disabled":
      throw new PluginGateError("PLUGIN_DISABLED", tMain("err.pl.pluginDisabled"));
    case "needs-approval":
      throw new PluginGateError("PLUGIN_NEEDS_APPROVAL", tMain("err.gate.needsApproval"));
  }
}
