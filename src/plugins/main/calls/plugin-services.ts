// What the services behind the plugin gate share: who calls, and how they refuse.
import type { PluginRecord, PluginStatus } from "../../common/records";

/** A refusal that the plugin may read: a code, and a message in the user's language. */
export class PluginGateError extends Error {
  override readonly name = "PluginGateError";
  readonly code: string;

  constructor(code: string, message: string) {
    super(message);
    this.code = code;
  }
}

/** Made afresh by the gate for each call; never from anything that the plugin sent. */
export interface PluginCallContext {
  pluginId: string;
  pluginName: string;
  permissions: string[];
  /** "host:port" each, all confirmed by the user. */
  networkHosts: string[];
}

/** One plugin as its folder and the stored decisions stand at this moment. */
export interface PluginGateInfo {
  plugin: PluginRecord;
  status: PluginStatus;
  permissions: string[];
  networkHosts: string[];
}

export interface PluginMethod {
  /** Null for what every enabled plugin may do. */
  permission: string | null;
  handler(context: PluginCallContext, params: unknown): unknown;
  /** It waits for the user or for a server, so the plugin's next request doesn't wait for it. */
  isPatient?: true;
}

/** Own members only: a method may not be called "constructor". */
export type PluginMethodTable = Record<string, PluginMethod>;
