// Stands in for the features that the start page does without, until they are loaded: once that page is painted,
// or as soon as somebody calls one of them.
import { afterNextFrame } from "../../basics/common/steps";
import { t } from "../../i18n/page/i18n";
import { showMessageDialog } from "./dialogs/dialog";
import { element } from "./element";
import type { Features, SomeFeatures } from "./features";
import { currentSlug } from "./routes/route";

/** What answers at once can't wait for anything. */
type AnswersAtOnce<Group> = {
  [Name in keyof Group as Group[Name] extends (...given: never[]) => infer Answer
    ? Answer extends Promise<unknown>
      ? never
      : // biome-ignore lint/suspicious/noConfusingVoidType: it is an answer here.
        void extends Answer
        ? never
        : Name
    : never]: Group[Name];
};

type Members = Record<string | symbol, unknown>;

/** Whoever leaves the page breaks off the loading. After this time the page is gone, and tells nothing. */
const LEAVING_MS = 2000;

/** `load` connects them, and `script` is the file that it loads. */
export function createLaterFeatures<Later extends SomeFeatures>(
  script: string,
  load: () => Promise<Later>,
) {
  let loading: Promise<Later> | undefined;
  const loadOnce = () => {
    loading ??= load();
    return loading;
  };

  /**
   * A group of features of which `now` holds the members that are there already. Any other one has all of them
   * loaded when it is called, and answers then.
   */
  function untilLoaded<Name extends keyof Later & keyof Features>(
    name: Name,
    now: Partial<Features[Name]> &
      AnswersAtOnce<Features[Name]> &
      Omit<Features[Name], keyof Later[Name]>,
  ): Features[Name] {
    const call = async (member: string | symbol, given: unknown[]) => {
      const group = (await loadOnce().catch(tellFailure))[name] as Members;
      const loaded = group[member];
      return typeof loaded === "function" ? loaded(...given) : loaded;
    };
    const get = (_: unknown, member: string | symbol) =>
      (now as Members)[member] ?? ((...given: unknown[]) => call(member, given));
    return new Proxy(now, { get }) as Features[Name];
  }

  /** `started` completes when the page shows the wiki. */
  async function loadOnceDrawn(started: Promise<unknown>): Promise<void> {
    // Any other page needs them at once.
    if (currentSlug() === "home") {
      await Promise.allSettled([started]);
      // The bytes come while the start page is painted.
      document.head.append(element("link", { rel: "modulepreload", href: script }));
      await new Promise<void>(afterNextFrame);
    }
    await loadOnce().catch(async (error) => {
      await new Promise((resolve) => setTimeout(resolve, LEAVING_MS));
      throw error;
    });
  }

  return { untilLoaded, loadOnceDrawn };
}

async function tellFailure(error: unknown): Promise<never> {
  await showMessageDialog({
    title: t("app.plug.cmdFailedTitle"),
    message: t("app.plug.cmdFailed"),
  });
  throw error;
}
