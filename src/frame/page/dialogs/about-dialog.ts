// Shows what the application is and which version runs.
import { vrelkaAPI } from "../../../bridge/page/api";
import { t } from "../../../i18n/page/i18n";
import { element } from "../element";
import { closeManagedDialogs, dialogButton, dialogCloseX, openSmallDialog } from "./dialog";

/** The home page that package.json names, else an empty text. Set by the build. */
declare const APPLICATION_HOMEPAGE: string;

/** Opens nothing when the version can't be read. */
export async function showAboutDialog(): Promise<void> {
  closeManagedDialogs(".prompt-overlay", { restoreFocus: false });
  const version = await vrelkaAPI.getVersion().catch(() => null);
  if (typeof version !== "string") return;
  // A second request may have been quicker.
  closeManagedDialogs(".prompt-overlay", { restoreFocus: false });

  const closeX = dialogCloseX();
  const close = dialogButton("close", t("app.about.close"), "primary");
  const { answer } = openSmallDialog({
    content: [
      closeX,
      element(
        "div",
        { class: "dialog-body" },
        logo("about-logo-dark", "assets/branding/about-logo.svg"),
        logo("about-logo-light", "assets/branding/about-logo-light.svg"),
        element("h2", { class: "about-name" }, "Vrelka-Wiki"),
        element("p", { class: "about-version" }, t("app.about.version", { version })),
        element("p", { class: "about-tagline" }, t("app.about.tagline")),
        element("p", { class: "about-note" }, t("app.about.note")),
        ...projectButton(),
        element("p", { class: "about-tip" }, t("app.about.tip")),
      ),
      element("div", { class: "prompt-actions about-actions" }, close),
    ],
    dismissed: undefined,
    surfaceClass: "about-modal dialog-surface",
    label: t("app.about.title"),
    initialFocus: close,
    primaryAction: close,
    closeOnBackdrop: true,
  });
  for (const button of [closeX, close]) button.addEventListener("click", () => answer(undefined));
}

function logo(look: string, src: string): HTMLElement {
  return element("img", { class: `about-logo ${look}`, src, width: 112, height: 112, alt: "" });
}

function projectButton(): HTMLElement[] {
  if (!APPLICATION_HOMEPAGE) return [];
  const button = element(
    "button",
    { type: "button", class: "btn about-project" },
    t("app.about.project"),
  );
  // The page opens no windows: the back end hands the address to the user's browser.
  button.addEventListener("click", () => window.open(APPLICATION_HOMEPAGE, "_blank"));
  return [button];
}
