// The kinds of members a bridge object can have, as data. The back end reads the same records to
// know which channels a window may use.
import type { Arguments, EventChannel, Events, RequestChannel, Result } from "./contract";

export interface RequestMember<C extends RequestChannel = RequestChannel> {
  kind: "request";
  channel: C;
  /** How many arguments are sent; further ones that a page passes stay behind. */
  count: number;
  textOnly?: boolean;
}

export interface SubscriptionMember<C extends EventChannel = EventChannel> {
  kind: "subscription";
  channel: C;
  /** The subscription lasts as long as the page and returns nothing. */
  lifetime: boolean;
  /** The listener is called without the event's payload. */
  silent: boolean;
}

export type Member = RequestMember | SubscriptionMember;
export type MemberTable = { [name: string]: Member | { [name: string]: Member } };

export function request<C extends RequestChannel>(
  channel: C,
  count: Required<Arguments<C>>["length"],
): RequestMember<C> {
  return { kind: "request", channel, count };
}

/** For members of one text argument: anything else that a page passes is sent as the empty text. */
export function textRequest<C extends RequestChannel>(channel: C): RequestMember<C> {
  return { kind: "request", channel, count: 1, textOnly: true };
}

export function subscription<C extends EventChannel>(channel: C) {
  return { kind: "subscription", channel, lifetime: false, silent: false } as const;
}

export function silentSubscription<C extends EventChannel>(channel: C) {
  return { kind: "subscription", channel, lifetime: false, silent: true } as const;
}

export function lifetimeSubscription<C extends EventChannel>(channel: C) {
  return { kind: "subscription", channel, lifetime: true, silent: false } as const;
}

/** The object that a page gets for a table of members. */
export type BridgeObject<T> = {
  readonly [K in keyof T]: T[K] extends RequestMember<infer C>
    ? (...args: Arguments<C>) => Promise<Result<C>>
    : T[K] extends { kind: "subscription"; channel: infer E extends EventChannel }
      ? (
          listener: T[K] extends { silent: true } ? () => void : (payload: Events[E]) => void,
        ) => T[K] extends { lifetime: true } ? void : () => void
      : BridgeObject<T[K]>;
};

export function channelsOf(table: MemberTable): Set<RequestChannel> {
  const channels = new Set<RequestChannel>();
  for (const entry of Object.values(table)) {
    const members = "kind" in entry ? [entry as Member] : Object.values(entry);
    for (const member of members) {
      if (member.kind === "request") channels.add(member.channel);
    }
  }
  return channels;
}
