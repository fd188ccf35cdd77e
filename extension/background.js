// Puts what the user marks or points at into the inbox of Vrelka-Wiki.
import { findImage, readImage } from "./images.js";

const HOST = "de.vrelka_wiki.web_clipper";
const text = chrome.i18n.getMessage;

/** Tabs with a clip on its way. A long one takes seconds: pressed again, it would come twice. */
const busyTabs = new Set();

chrome.runtime.onInstalled.addListener(async () => {
  // An update finds the entry of the version before.
  await chrome.contextMenus.removeAll();
  const contexts = ["selection", "image"];
  chrome.contextMenus.create({ id: "clip", title: text("clip"), contexts });
});
chrome.contextMenus.onClicked.addListener(({ mediaType, srcUrl, selectionText }, tab) =>
  mediaType === "image" ? clip(tab, "images", srcUrl) : clip(tab, "selection", selectionText),
);
chrome.action.onClicked.addListener((tab) => clip(tab));

/** `given` is what the menu tells of the place: the image's address or the marked text. */
async function clip(tab, givenMode, given = "") {
  if (busyTabs.has(tab.id)) return;
  busyTabs.add(tab.id);
  try {
    // The application knows what a clip is to contain, and says at once when it takes none.
    const captureMode = givenMode ?? (await ask({ type: "capture-mode" })).captureMode;
    const { isPart = false, ...content } =
      captureMode === "images" ? await imageOf(tab, given) : await textOf(tab, captureMode, given);
    await ask({ captureMode, ...content });
    // The clip has arrived, also when the user has left the page.
    await tell(tab, text(isPart ? "clippedPart" : "clipped"), true).catch(() => {});
  } catch ({ message }) {
    await tell(tab, message, false).catch(() => openNotice(message));
  } finally {
    busyTabs.delete(tab.id);
  }
}

async function imageOf(tab, address) {
  const image = await runIn(tab, findImage, address);
  const picture = image && (await readImage(tab, image, runIn));
  if (!picture) throw new Error(text("noImage"));
  const { title, url } = tab;
  const createdAt = new Date().toISOString();
  return {
    type: "image",
    pageTitle: title || url,
    url,
    imageUrl: image.address,
    createdAt,
    ...picture,
  };
}

async function textOf(tab, captureMode, marked) {
  const page = await runIn(tab, readPage, captureMode);
  if (page.content === null && !marked) throw new Error(text("noMarkedText"));
  return { type: "webpage", ...page, content: page.content || marked };
}

/** Raises what the application refuses. */
async function ask(message) {
  const reply = await chrome.runtime.sendNativeMessage(HOST, message).catch(() => {
    throw new Error(text("noHost"));
  });
  if (!reply.ok) throw new Error(reply.error);
  return reply;
}

async function runIn(tab, func, ...args) {
  const target = { tabId: tab.id };
  const [{ result }] = await chrome.scripting.executeScript({ target, func, args }).catch(() => {
    throw new Error(text("noAccess"));
  });
  return result;
}

/** On the button, and for a while on the page, where the user is looking. Raises an error on a closed one. */
async function tell(tab, message, isDone) {
  const tabId = tab.id;
  const color = isDone ? "#2e7d32" : "#b3261e";
  await chrome.action.setBadgeText({ tabId, text: isDone ? "✓" : "!" });
  await chrome.action.setBadgeBackgroundColor({ tabId, color });
  await chrome.action.setTitle({ tabId, title: message });
  await runIn(tab, showNotice, message);
}

function openNotice(message) {
  const url = `notice.html#${encodeURIComponent(message)}`;
  return chrome.windows.create({ url, type: "popup", width: 440, height: 180 });
}

// These two run in the page and see nothing of this file.

function readPage(captureMode) {
  // Text may be marked in a frame. That of another website is closed, and so is a PDF: null.
  let frame = document.contentType === "application/pdf" ? null : document;
  while (frame?.activeElement && "contentDocument" in frame.activeElement) {
    frame = frame.activeElement.contentDocument;
  }
  const { href } = location;
  const contents = {
    selection: () => frame && String(frame.getSelection()),
    // biome-ignore lint/performance/useDomNodeTextContent: only what is to be seen, with its line breaks.
    page: () => document.body.innerText,
  };
  const content = contents[captureMode] ? contents[captureMode]() : "";
  return { title: document.title || href, url: href, content };
}

function showNotice(message) {
  const notice = document.createElement("vrelka-wiki-notice");
  notice.setAttribute("role", "status");
  notice.textContent = message;
  notice.style.cssText = `all: initial; position: fixed; z-index: 2147483647; top: 16px; right: 16px;
    max-width: 360px; padding: 12px 16px; border-radius: 8px; background: #1f2328; color: #fff;
    font: 14px/1.4 system-ui, sans-serif; box-shadow: 0 4px 16px rgb(0 0 0 / 30%);`;
  document.querySelector(notice.localName)?.remove();
  document.documentElement.append(notice);
  setTimeout(() => notice.remove(), 4000);
}
