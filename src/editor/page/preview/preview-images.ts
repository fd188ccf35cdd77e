// Gives the pictures of the preview their addresses, sizes and size buttons.
import { iconAddress } from "../../common/preview/icon-address";
import { isWebAddress, makeButton } from "./preview-markers";

/**
 * Without a `projectPath` no attachment can be resolved. `standalone` chooses `file:` addresses
 * over ones relative to the page, and leaves pictures out of the tab order.
 */
export interface ImageContext {
  projectPath: string | null;
  standalone: boolean;
}

/**
 * Only kinds that can be shown carry an `address`; `wrapPreviewImages` tests for that key to
 * decide whether `src` is set or removed.
 */
type ImageSource =
  | { kind: "picture"; address: string }
  | { kind: "icon"; address: string }
  | { kind: "incoming"; marker: string }
  | { kind: "none" };

/**
 * `WIDTH_TITLE` must accept the same numbers, or a width chosen by a button would be read as an
 * ordinary title.
 */
const WIDTHS = [25, 50, 75, 100];
const WIDTH_TITLE = /^width:(25|50|75|100)%$/;
const INCOMING_IMAGE = /^incoming-image:[a-z0-9._-]+$/i;

/** Icons keep their place in the text; every other picture is numbered in document order. */
export function wrapPreviewImages(fragment: DocumentFragment, context: ImageContext): void {
  // Edits of the source find a picture by this number, so both must count alike. An icon, an inbox
  // picture and a web picture in this order give the last one number 1.
  let count = 0;
  for (const image of fragment.querySelectorAll("img")) {
    const source = classifyImageSource(image.getAttribute("src") ?? "", context);
    if ("address" in source) image.setAttribute("src", source.address);
    else image.removeAttribute("src");
    if (source.kind === "icon") {
      image.classList.add("preview-lib-icon", "lib-icon");
      // Leaving here keeps icons without wrapper, number and buttons.
      continue;
    }
    if (source.kind === "incoming") image.dataset.incomingImageMarker = source.marker;
    // The page enlarges it.
    else if (!context.standalone) image.tabIndex = 0;
    // A title such as "width:50%" is a size and disappears from the picture; "width:60%" matches
    // nothing and stays a title.
    const width = WIDTH_TITLE.exec(image.title)?.[1];
    if (width) {
      image.removeAttribute("title");
      image.style.width = `${width}%`;
    }
    const wrapper = document.createElement("span");
    wrapper.className = "img-size-wrap";
    wrapper.dataset.imgIndex = String(count++);
    // The wrapper takes the picture's place first. Were the picture moved into it before, it would
    // have left its place, and the wrapper would have to replace its own child.
    image.replaceWith(wrapper);
    wrapper.append(image);
    // A picture of fixed size is still numbered, so that the ones after it keep their numbers.
    if (!image.classList.contains("fixed-size")) wrapper.append(sizeButtons());
  }
}

/** Where an attachment lies; empty for a name that would lead out of the attachments folder. */
export function attachmentFileUrl(projectPath: string, name: string): string {
  if (!isAttachmentName(name)) return "";
  return `${attachmentsFolderUrl(projectPath)}${encodeURIComponent(name)}`;
}

function classifyImageSource(source: string, context: ImageContext): ImageSource {
  if (isWebAddress(source)) return { kind: "picture", address: source };
  const attachment = attachmentName(source, context.projectPath);
  if (attachment && context.projectPath) {
    // The page may load no files; the application serves attachments on the page's own origin.
    const address = context.standalone
      ? attachmentFileUrl(context.projectPath, attachment)
      : `attachments/${encodeURIComponent(attachment)}`;
    return { kind: "picture", address };
  }
  const icon = iconAddress(source);
  if (icon) return { kind: "icon", address: icon };
  if (INCOMING_IMAGE.test(source)) return { kind: "incoming", marker: source };
  return { kind: "none" };
}

/** The file name behind an `attachment:` source or a file address in the attachments folder. */
function attachmentName(source: string, projectPath: string | null): string {
  // Windows separators are turned first, then the path must be absolute from a slash; one with a
  // drive letter yields no attachments.
  if (!projectPath?.replaceAll("\\", "/").startsWith("/")) return "";
  const folder = attachmentsFolderUrl(projectPath);
  // Parsing resolves ".." before the folder is compared, so "…/.attachments/../../a.png" no longer
  // starts with the folder.
  const address = URL.parse(source)?.href ?? "";
  const written = /^attachment:/i.test(source)
    ? source.slice("attachment:".length)
    : address.startsWith(folder)
      ? address.slice(folder.length)
      : "";
  // Decoded before the check, so that an encoded slash counts as a slash.
  const name = decoded(written);
  return isAttachmentName(name) ? name : "";
}

function attachmentsFolderUrl(projectPath: string): string {
  const path = projectPath.replaceAll("\\", "/").replace(/\/+$/, "");
  return `file://${path.split("/").map(encodeURIComponent).join("/")}/.attachments/`;
}

function isAttachmentName(name: string): boolean {
  return name !== "" && name !== "." && name !== ".." && !/[/\\]/.test(name);
}

function decoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    // A lone percent sign, as in "50%.png", makes decoding throw; the name is then taken as
    // written.
    return text;
  }
}

function sizeButtons(): HTMLElement {
  const group = document.createElement("span");
  group.className = "img-size-buttons";
  for (const width of WIDTHS) {
    const button = makeButton("", `${width}%`);
    button.dataset.imgPct = String(width);
    button.title = `${width} %`;
    button.setAttribute("aria-label", button.title);
    group.append(button);
  }
  return group;
}
