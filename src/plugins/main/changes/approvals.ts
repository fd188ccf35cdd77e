// Where the back end waits for the user before a plugin may go on. Each decision is taken where no
// plugin can fake it, and a wait that ends in any other way lets nothing happen.
import { randomBytes } from "node:crypto";
import { isRecord } from "../../../basics/common/objects";
import { sendEvent } from "../../../bridge/main/window-bridge";
import type { DesktopWindow } from "../../../desktop/desktop";
import { tMain } from "../../../i18n/main/i18n-main";
import type {
  NoteProposal,
  NoteProposalDecision,
  PermissionInfo,
  PlanApprovalRequest,
  PlanDecision,
} from "../../common/records";

export const CONFIRM_TIMEOUT_MS = 5 * 60_000;
export const PLAN_TIMEOUT_MS = 10 * 60_000;
const DIRTY_TIMEOUT_MS = 1500;
const MAX_DIRTY_PATHS = 50;
const LOOPBACK_HOSTS = ["localhost", "127.0.0.1", "[::1]"];

export interface ProposalRequest {
  pluginId: string;
  pluginName: string;
  proposal: Pick<NoteProposal, "title" | "body" | "tags">;
}

export type Approvals = ReturnType<typeof createApprovals>;

export function createApprovals(getMainWindow: () => DesktopWindow | undefined) {
  const proposals = createWaits<NoteProposalDecision>({ approved: false }, (requestId) =>
    sendEvent(getMainWindow(), "plugins:confirmCreateCancel", { requestId }),
  );
  const plans = createWaits<PlanDecision>({ approved: [] }, (planId) =>
    sendEvent(getMainWindow(), "plugins:confirmPlanCancel", { planId }),
  );
  const dirtyQueries = createWaits<boolean>(true, () => {});
  const watched = new WeakSet<DesktopWindow>();

  /** A page that is loaded anew has forgotten its questions; the plugins would wait for minutes. */
  function hasWindow(): boolean {
    const window = getMainWindow();
    if (!window || window.destroyed) return false;
    if (!watched.has(window)) window.on("loaded", cancelEverythingPending);
    watched.add(window);
    return true;
  }

  function cancelEverythingPending(): void {
    plans.cancel();
    proposals.cancel();
  }

  return {
    requestCreateConfirmation({ pluginId, pluginName, proposal }: ProposalRequest) {
      const requestId = randomBytes(16).toString("hex");
      const { title, body, tags } = proposal;
      const payload = { requestId, pluginId, pluginName, title, body, tags };
      return proposals.wait(requestId, pluginId, hasWindow() ? CONFIRM_TIMEOUT_MS : 0, () =>
        sendEvent(getMainWindow(), "plugins:confirmCreate", payload),
      );
    },

    requestPlanApproval: (request: PlanApprovalRequest) =>
      plans.wait(request.planId, request.pluginId, hasWindow() ? PLAN_TIMEOUT_MS : 0, () =>
        sendEvent(getMainWindow(), "plugins:confirmPlan", request),
      ),

    /** Whether one of the notes may be open with unsaved text. */
    queryOpenDirty(paths: readonly string[], planId: string): Promise<boolean> {
      if (paths.length === 0) return Promise.resolve(true);
      const query = { planId, paths: paths.slice(0, MAX_DIRTY_PATHS).map(String) };
      return dirtyQueries.wait(planId, "", hasWindow() ? DIRTY_TIMEOUT_MS : 0, () =>
        sendEvent(getMainWindow(), "plugins:queryOpenDirty", query),
      );
    },

    /** The answers of the page; false for a question that no longer waits. */
    answerCreate(requestId: unknown, decision: unknown): boolean {
      const { approved, targetRelPath, title, tags } = isRecord(decision) ? decision : {};
      const textOf = (value: unknown) => (typeof value === "string" ? value : "");
      return proposals.finish(
        requestId,
        approved === true
          ? {
              approved,
              targetRelPath: textOf(targetRelPath),
              title: textOf(title),
              ...(Array.isArray(tags) && { tags }),
            }
          : { approved: false },
      );
    },

    answerPlan(planId: unknown, decision: unknown): boolean {
      const { approved, unsaved, isOutdated } = isRecord(decision) ? decision : {};
      const indexes = (list: unknown): number[] =>
        Array.isArray(list) ? list.filter((index) => Number.isInteger(index)) : [];
      return plans.finish(planId, {
        approved: indexes(approved),
        ...(unsaved !== undefined && { unsaved: indexes(unsaved) }),
        ...(isOutdated === true && { isOutdated }),
      });
    },

    answerOpenDirty: (planId: unknown, dirty: unknown): boolean =>
      dirtyQueries.finish(planId, dirty !== false),

    cancelOf(pluginId: string): void {
      proposals.cancel(pluginId);
      plans.cancel(pluginId);
    },

    cancelEverythingPending,

    /** Another wiki opens: the old one's questions must not change the new one. */
    cancelForProjectSwitch(): void {
      cancelEverythingPending();
      dirtyQueries.cancel();
    },
  };
}

/** For a plugin that could send notes away; empty for every other. */
export function consentWarning(
  permissions: readonly PermissionInfo[],
  networkHosts: readonly string[],
): string {
  const readsNotes = permissions.some(({ id }) => id === "notes.read");
  const leavesMachine = networkHosts.some((host) => !isLoopbackHost(host.replace(/:\d+$/, "")));
  return readsNotes && leavesMachine ? tMain("err.consent.warning") : "";
}

/** What a plugin asks for, as the question for consent lists it. */
export function consentDetail(
  permissions: readonly PermissionInfo[],
  networkHosts: readonly string[],
  warning = consentWarning(permissions, networkHosts),
): string {
  const lines = permissions.map(
    ({ label, level }) => `• ${label}${level === "high" ? tMain("err.consent.high") : ""}`,
  );
  const hosts = networkHosts.map((host) => `• ${host}`).join("\n");
  return tMain("err.consent.wants", {
    lines: lines.join("\n") || tMain("err.consent.none"),
    extra: (hosts && tMain("err.consent.servers", { hosts })) + warning,
  });
}

export function isLoopbackHost(host: string): boolean {
  return LOOPBACK_HOSTS.includes(host);
}

interface Wait<Answer> {
  pluginId: string;
  finish(answer: Answer): void;
}

/** `refusal` is the answer of every wait that the user did not end. */
function createWaits<Answer>(refusal: Answer, tellPage: (id: string) => void) {
  const waits = new Map<string, Wait<Answer>>();

  function giveUp(id: string): void {
    tellPage(id);
    waits.get(id)?.finish(refusal);
  }

  return {
    /** Without time there is nobody to ask. */
    wait(id: string, pluginId: string, time: number, ask: () => void): Promise<Answer> {
      if (time === 0) return Promise.resolve(refusal);
      return new Promise((resolve) => {
        const timer = setTimeout(() => giveUp(id), time);
        waits.set(id, {
          pluginId,
          finish(answer) {
            clearTimeout(timer);
            waits.delete(id);
            resolve(answer);
          },
        });
        ask();
      });
    },
    finish(id: unknown, answer: Answer): boolean {
      const wait = typeof id === "string" ? waits.get(id) : undefined;
      wait?.finish(answer);
      return wait !== undefined;
    },
    /** Those of one plugin, or all. */
    cancel(pluginId?: string): void {
      for (const [id, wait] of [...waits]) {
        if (pluginId === undefined || wait.pluginId === pluginId) giveUp(id);
      }
    },
  };
}
