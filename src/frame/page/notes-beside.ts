// Names the notes that unsaved text was given when the application ended and its own note could not take it.
import { vrelkaAPI } from "../../bridge/page/api";
import { t } from "../../i18n/page/i18n";
import { showUpdateToast } from "./dialogs/toast";
import { restoreUpdateToastAfterTransientToast } from "./dialogs/update-toast";
import { titleOfNote } from "./entry-mutation";
import { noteRoute } from "./routes/route";
import { navigateTo } from "./routes/router";

/** One after the other. What nobody has answered is named again at the next start. */
export async function tellOfNotesBeside(): Promise<void> {
  const [relPath] = await vrelkaAPI.fs.listNotesBeside();
  if (!relPath) return restoreUpdateToastAfterTransientToast();
  showUpdateToast({
    message: t("app.ed.textBeside", { title: titleOfNote(relPath) }),
    ariaMode: "status",
    ariaLabel: t("common.feedbackAria"),
    dismissLabel: t("dialog.close"),
    primaryLabel: t("app.ed.textBesideOpen"),
    onPrimary: () => navigateTo(noteRoute(relPath)),
    async onClosed() {
      await vrelkaAPI.fs.forgetNoteBeside(relPath);
      await tellOfNotesBeside();
    },
  });
}
