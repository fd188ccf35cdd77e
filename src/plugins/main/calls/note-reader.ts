// Runs on the thread that reads notes for plugins. It only reads: what comes of a plan is carried out by
// the back end.
import { parentPort } from "node:worker_threads";
import { speakLanguage, tMain } from "../../../i18n/main/i18n-main";
import { readNote } from "../../../wiki/main/notes";
import { getSearchDocuments } from "../../../wiki/main/search-documents";
import type { PlanItem } from "../changes/plan-items";
import { createStructureOps } from "../changes/structure-ops";
import { viewDocuments, workOutPlan } from "../changes/worked-out-plan";
import { createPluginMethods } from "./plugin-methods";
import { PluginGateError } from "./plugin-services";
import type {
  ReadableWiki,
  ReaderAnswer,
  ReaderOrder,
  ReaderWork,
  SomeItems,
} from "./reader-thread";

/** In code units of the notes' texts. */
const MOST_AT_ONCE = 2_000_000;
/** Of plans, by their number: what the back end has not taken yet. */
const left = new Map<string, PlanItem[]>();

/** The right to ask has been checked. */
const CONTEXT = { pluginId: "", pluginName: "", permissions: [], networkHosts: [] };

parentPort?.on("message", async ({ wiki, work, language }: ReaderOrder) => {
  speakLanguage(language);
  parentPort?.postMessage(await answer(wiki, work));
});

async function answer(wiki: ReadableWiki, work: ReaderWork): Promise<ReaderAnswer> {
  try {
    return { result: await carryOut(wiki, work) };
  } catch (error) {
    if (!(error instanceof PluginGateError)) return { error };
    const { code, message } = error;
    return { refusal: { code, message } };
  }
}

function carryOut({ path, rules }: ReadableWiki, work: ReaderWork): unknown {
  if ("method" in work) {
    const methods = createPluginMethods({
      getCurrentProject: () => ({ path, config: null }),
      getAppVersion: () => "",
      getSearchDocuments: async () => getSearchDocuments(path),
      getAccessRules: () => rules,
    });
    return methods[work.method]?.handler(CONTEXT, work.params);
  }
  if ("itemsOf" in work) return takeItems(work.itemsOf);
  const ops = createStructureOps({ getProjectPath: () => path });
  const view = viewDocuments(getSearchDocuments(path), rules, ops);
  const plan = workOutPlan(work.actions, view, (relPath) => readNote(path, relPath));
  left.set(work.plan, [...plan.items]);
  return { ...plan, ...takeItems(work.plan) };
}

function takeItems(plan: string): SomeItems {
  const items = left.get(plan);
  // Another question took too long meanwhile, and the thread began anew.
  if (!items) throw new PluginGateError("TIMEOUT", tMain("err.pl.timeout"));
  let length = 0;
  const end = items.findIndex((item) => {
    length += item.kind === "text" ? item.before.length + item.after.length : 0;
    return length > MOST_AT_ONCE;
  });
  const taken = items.splice(0, end === -1 ? items.length : Math.max(end, 1));
  const isLast = items.length === 0;
  if (isLast) left.delete(plan);
  return { items: taken, isLast };
}
