// Shows one picture of the preview as large as the window allows.
import {
  closeManagedDialogs,
  dialogCloseX,
  manageModalDialog,
} from "../../frame/page/dialogs/dialog";
import { element } from "../../frame/page/element";
import { t } from "../../i18n/page/i18n";

export function showImageLightbox(src: string, alt: string): void {
  // A picture that is still shown goes first, so that two overlays never lie on each other.
  closeManagedDialogs(".image-lightbox-overlay");
  const close = dialogCloseX();
  close.classList.add("image-lightbox-close");
  // A picture without a description gets a label that doesn't mention one.
  const label = alt ? t("app.ed.lightboxAria", { alt }) : t("app.ed.lightboxAriaPlain");
  const overlay = element(
    "div",
    { class: "image-lightbox-overlay", "aria-label": label },
    element("img", { src, alt }),
    close,
  );
  document.body.append(overlay);
  // The overlay is backdrop and dialog in one. The callbacks name `dialog` before it is assigned,
  // which works because they run only after this call has returned.
  const dialog = manageModalDialog({
    overlay,
    dialog: overlay,
    initialFocus: overlay,
    closeOnBackdrop: true,
    onRequestClose: () => dialog.destroy(),
  });
  close.addEventListener("click", () => dialog.destroy());
}
