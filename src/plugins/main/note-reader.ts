// Runs on the thread that reads notes for plugins. It only reads: what comes of a plan is carried out by
// the back end.
import { parentPort } from "node:worker_threads";
import { speakLanguage } from "../../i18n/main/i18n-main";
import { readNote } from "../../wiki/main/notes";
import { getSearchDocuments } from "../../wiki/main/search-documents";
import { createPluginMethods } from "./plugin-methods";
import { PluginGateError } from "./plugin-services";
import type { ReadableWiki, ReaderAnswer, ReaderOrder, ReaderWork } from "./reader-thread";
import { createStructureOps } from "./structure-ops";
import { viewDocuments, workOutPlan } from "./worked-out-plan";

/** The right to ask has been checked. */
const CONTEXT = { pluginId: "", pluginName: "", permissions: [], networkHosts: [] };

// The language comes with each order and is set before the work, because a thread has its own copy
// of module state and does not see a change made in another one.
parentPort?.on("message", async ({ wiki, work, language }: ReaderOrder) => {
  speakLanguage(language);
  parentPort?.postMessage(await answer(wiki, work));
});

async function answer(wiki: ReadableWiki, work: ReaderWork): Promise<ReaderAnswer> {
  try {
    // The await belongs inside the try: without it a handler's rejection would pass the catch by.
    return { result: await carryOut(wiki, work) };
  } catch (error) {
    if (!(error instanceof PluginGateError)) return { error };
    // Plain code and message are sent instead of the error itself, since structured cloning keeps
    // neither an error's own class nor the fields added to it.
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
    // A method name that the table does not hold gives undefined as the result, not an error.
    return methods[work.method]?.handler(CONTEXT, work.params);
  }
  const ops = createStructureOps({ getProjectPath: () => path });
  const view = viewDocuments(getSearchDocuments(path), rules, ops);
  return workOutPlan(work.actions, view, (relPath) => readNote(path, relPath));
}
