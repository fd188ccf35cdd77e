// Every request and event between pages and back end, in one type. A channel that is misspelt or
// answered with the wrong shape does not compile.
import type { BackupEvents, BackupRequests } from "../../backup/common/channels";
import type { I18nRequests } from "../../i18n/common/channels";
import type { InboxEvents, InboxRequests } from "../../inbox/common/channels";
import type { LooksEvents, LooksRequests } from "../../looks/common/channels";
import type { NoteRequests } from "../../note/common/channels";
import type { OverviewRequests } from "../../overview/common/channels";
import type { PluginsEvents, PluginsRequests } from "../../plugins/common/channels";
import type { SearchRequests } from "../../search/common/channels";
import type { SettingsRequests } from "../../settings/common/channels";
import type { ShellEvents, ShellRequests } from "../../shell/common/channels";
import type { SyncEvents, SyncRequests } from "../../sync/common/channels";
import type { SystemEvents, SystemRequests } from "../../system/common/channels";
import type { WikiRequests } from "../../wiki/common/channels";
import type { WizardRequests } from "../../wizard/common/channels";

/**
 * Each feature maps its channels to function types: the parameters are what a page sends, the
 * return type is the answer. A feature's requests become channels only once they have an entry
 * here, because `Requests` is built from these values.
 */
export interface RequestsByFeature {
  backup: BackupRequests;
  i18n: I18nRequests;
  inbox: InboxRequests;
  looks: LooksRequests;
  note: NoteRequests;
  overview: OverviewRequests;
  plugins: PluginsRequests;
  search: SearchRequests;
  settings: SettingsRequests;
  shell: ShellRequests;
  sync: SyncRequests;
  system: SystemRequests;
  wiki: WikiRequests;
  wizard: WizardRequests;
}

export interface Requests extends Joined<RequestsByFeature[keyof RequestsByFeature]> {}

export interface Events
  extends BackupEvents,
    InboxEvents,
    LooksEvents,
    PluginsEvents,
    ShellEvents,
    SyncEvents,
    SystemEvents {}

export type RequestChannel = keyof Requests;
export type EventChannel = keyof Events;
/**
 * Both types are read from the same function type, so arguments and answer cannot drift apart. The
 * promise around the result is added by `BridgeObject`.
 */
export type Arguments<C extends RequestChannel> = Parameters<Requests[C]>;
export type Result<C extends RequestChannel> = ReturnType<Requests[C]>;

/**
 * Turns a union into an intersection: { a: X } | { b: Y } becomes two functions taking one each,
 * and a single parameter type that fits both is { a: X } & { b: Y }. On the bare union, keyof
 * would give only the keys that all features share.
 */
type Joined<Union> = (Union extends unknown ? (value: Union) => void : never) extends (
  value: infer All,
) => void
  ? All
  : never;
