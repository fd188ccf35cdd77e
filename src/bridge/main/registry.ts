// The back end's table of request handlers. Types end at the process border: a handler receives
// unknown values and checks them.
import type { DesktopWindow } from "../../desktop/desktop";
import type { RequestChannel, Result } from "../common/contract";

export interface RequestEvent {
  window: DesktopWindow;
  mainFrame: boolean;
}

export type RequestHandler<C extends RequestChannel = RequestChannel> = (
  event: RequestEvent,
  ...args: unknown[]
) => Result<C> | Promise<Result<C>>;

export interface RequestRegistry {
  /** A second handler for a channel is a programming error and raises one. */
  handle<C extends RequestChannel>(channel: C, handler: RequestHandler<C>): void;
  invoke(channel: string, event: RequestEvent, args: unknown[]): Promise<unknown>;
}

export function createRequestRegistry(): RequestRegistry {
  const handlers = new Map<string, RequestHandler>();
  return {
    handle(channel, handler) {
      if (handlers.has(channel)) throw new Error(`Channel "${channel}" has a handler already.`);
      handlers.set(channel, handler as unknown as RequestHandler);
    },
    async invoke(channel, event, args) {
      const handler = handlers.get(channel);
      if (!handler) throw new Error(`No handler registered for '${channel}'`);
      return handler(event, ...args);
    },
  };
}
