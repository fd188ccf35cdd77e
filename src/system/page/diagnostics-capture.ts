// Reports the page's own failures to the back end. It must be the first script of a page, so that it
// sees the failures of all others. Loading it is all there is to call.
import { vrelkaAPI } from "../../bridge/page/api";
import type { RendererErrorPayload } from "../common/diagnostics";

const REPEAT_MS = 5000;
/** Harmless notices of the engine about its layout. */
const LAYOUT_NOTICE =
  /^ResizeObserver loop (?:completed with undelivered notifications|limit exceeded)/i;

let lastSent = { signature: "", at: Number.NEGATIVE_INFINITY };

addEventListener("error", ({ error, message, filename, lineno, colno }: ErrorEvent) => {
  const text = messageOf(error) || message;
  if (LAYOUT_NOTICE.test(text)) return;
  send({
    type: "uncaught-error",
    message: text || "Unbekannter Renderer-Fehler",
    stack: stackOf(error),
    filename: filename || null,
    line: Number.isFinite(lineno) ? lineno : null,
    column: Number.isFinite(colno) ? colno : null,
  });
});

addEventListener("unhandledrejection", ({ reason }: PromiseRejectionEvent) => {
  send({
    type: "unhandled-rejection",
    message: messageOf(reason) || String(reason ?? "Unbekannte Promise-Rejection"),
    stack: stackOf(reason),
    filename: null,
    line: null,
    column: null,
  });
});

/** A failed report must not become a failure to report. */
function send(payload: RendererErrorPayload): void {
  const report = vrelkaAPI?.diagnostics?.reportRendererError;
  if (!report) return;
  const signature = `${payload.type}|${payload.message}|${payload.stack ?? ""}`;
  const now = Date.now();
  if (signature === lastSent.signature && now - lastSent.at < REPEAT_MS) return;
  lastSent = { signature, at: now };
  report(payload).catch(() => {});
}

function messageOf(error: unknown): string {
  const message = (error as { message?: unknown } | null | undefined)?.message;
  return typeof message === "string" ? message : "";
}

function stackOf(error: unknown): string | null {
  const stack = (error as { stack?: unknown } | null | undefined)?.stack;
  return typeof stack === "string" && stack !== "" ? stack : null;
}
