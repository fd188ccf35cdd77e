// What pages of plugins may ask of the window, and how they are answered. Who asks is known from the
// view that a message came from, never from the message.
import { isRecord } from "../../basics/common/objects";
import type { JsonText } from "../../desktop/page/child-views";
import { t } from "../../i18n/page/i18n";
import type { PluginInvokeResult } from "../common/records";
import { MAX_RUNNING_REQUESTS } from "../common/request-limit";
import type { RunningPage } from "./running-page";
import type { SuspensionReason } from "./suspension";

/** In code units of the message's JSON text. */
const MAX_MESSAGE = 1_048_576;
/**
 * No question to the user waits longer. How much time a request may take beside that, the back end
 * knows: it makes plugins wait that ask too fast.
 */
const REQUEST_TIMEOUT_MS = 11 * 60_000;

export type Message = Record<string, unknown>;
export type HostProviders = Readonly<Record<string, () => unknown>>;

interface ConversationOptions {
  /** Hands a request on to the back end, the parameters as JSON text. */
  invoke(page: RunningPage, method: string, parameters: JsonText): Promise<PluginInvokeResult>;
  providers: HostProviders;
  /** What the window answers itself. */
  own: Readonly<Record<string, (page: RunningPage, parameters: Message) => unknown>>;
  post(page: RunningPage, message: Message): void;
  /** For a message with the long result that waits under this name. */
  postLong(page: RunningPage, message: Message, waiting: string): Promise<void>;
  strike(page: RunningPage, reason: SuspensionReason): void;
}

export function createConversation(options: ConversationOptions) {
  const { invoke, providers, own, post, postLong, strike } = options;
  /** What the window provides can be long: each waits for the answer to the one before. */
  const provided = new WeakMap<RunningPage, Promise<unknown>>();
  function refuse(
    page: RunningPage,
    id: string,
    code: string,
    reason: "badAction" | "duplicateId" | "tooManyRequests" | "internal" | "timeout",
  ): void {
    const message = t(`app.plugUi.host.${reason}`);
    post(page, { type: "response", id, ok: false, error: { code, message } });
  }

  function forward(page: RunningPage, method: string, sent: JsonText) {
    const provide = Object.hasOwn(providers, method) ? providers[method] : undefined;
    if (!provide) return invoke(page, method, sent);
    const before = provided.get(page) ?? Promise.resolve();
    const answer = before.then(async () => invoke(page, method, JSON.stringify(await provide())));
    provided.set(
      page,
      answer.catch(() => {}),
    );
    return answer;
  }

  return {
    /** The message, when it keeps to the form; every such message is a sign of life. */
    accept(page: RunningPage, message: unknown, size: number): Message | null {
      if (!isRecord(message) || typeof message.type !== "string") {
        strike(page, "messages");
        return null;
      }
      if (size > MAX_MESSAGE) {
        if (message.type === "request" && isText(message.id, 64)) {
          refuse(page, message.id, "TOO_LARGE", "badAction");
        }
        strike(page, "size");
        return null;
      }
      page.isAskedForLife = false;
      // Being asked for it must not keep an idle page alive.
      if (message.type !== "pong") page.lastActive = Date.now();
      return message;
    },

    /** Exactly one answer follows, unless the page ends first. The parameters are JSON text. */
    answer(page: RunningPage, { id, method }: Message, params: JsonText = "null"): void {
      if (!isText(id, 64)) {
        strike(page, "messages");
        return;
      }
      if (!isText(method, 80)) {
        refuse(page, id, "BAD_REQUEST", "badAction");
        return;
      }
      if (page.pending.has(id)) {
        refuse(page, id, "DUPLICATE_ID", "duplicateId");
        return;
      }
      if (Object.hasOwn(own, method)) {
        const text = typeof params === "string" ? params : new TextDecoder().decode(params);
        const given: unknown = JSON.parse(text);
        const answer = own[method]?.(page, isRecord(given) ? given : {});
        const result = typeof answer === "string" ? answer : null;
        post(page, { type: "response", id, ok: true, result });
        return;
      }
      if (page.pending.size >= MAX_RUNNING_REQUESTS) {
        refuse(page, id, "TOO_MANY_REQUESTS", "tooManyRequests");
        strike(page, "requests");
        return;
      }

      const timer = setTimeout(() => {
        page.pending.delete(id);
        refuse(page, id, "TIMEOUT", "timeout");
      }, REQUEST_TIMEOUT_MS);
      page.pending.set(id, timer);
      /** The identifier may belong to a later request by now. */
      const close = () => {
        if (page.pending.get(id) !== timer) return false;
        clearTimeout(timer);
        page.pending.delete(id);
        page.lastActive = Date.now();
        return true;
      };
      const fail = (error: unknown) => {
        console.error(`[Plugin ${page.id}] ${method}:`, error);
        refuse(page, id, "INTERNAL", "internal");
      };
      forward(page, method, params).then(
        (answer) => {
          if (!close()) return;
          if (answer.ok && answer.waiting) {
            postLong(page, { type: "response", id, ok: true }, answer.waiting).catch(fail);
            return;
          }
          post(page, { type: "response", id, ...answer });
          if (!answer.ok && answer.error.code === "TIMEOUT") strike(page, "slow");
        },
        (error) => {
          if (close()) fail(error);
        },
      );
    },

    end(page: RunningPage): void {
      for (const timer of page.pending.values()) clearTimeout(timer);
      page.pending.clear();
    },
  };
}

function isText(value: unknown, longest: number): value is string {
  return typeof value === "string" && value !== "" && value.length <= longest;
}
