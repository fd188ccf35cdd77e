// Puts what the user marks or points at into the inbox of Vrelka-Wiki.
import { findImage, readImage } from "./images.js";

const HOST = "de.vrelka_wiki.web_clipper";
const text = chrome.i18n.getMessage;

chrome.runtime.onInstalled.addListener(() => {
  chrome.contextMenus.create({ id: "image", title: text("clip"), contexts: ["image"] });
});
chrome.contextMenus.onClicked.addListener(({ srcUrl }, tab) => clip(tab, "images", srcUrl));
chrome.action.onClicked.addListener((tab) => clip(tab));

async function clip(tab, givenMode, imageAddress = "") {
  try {
    // The application knows what a clip is to contain, and says at once when it takes none.
    const captureMode = givenMode ?? (await ask({ type: "capture-mode" })).captureMode;
    const isImage = captureMode === "images";
    const content = isImage
      ? await imageOf(tab, imageAddress)
      : await runIn(tab, readPage, captureMode);
    await ask({ type: isImage ? "image" : "webpage", captureMode, ...content });
    await tell(tab, text("clipped"), true);
  } catch (error) {
    await tell(tab, error.message, false);
  }
}

async function imageOf(tab, address) {
  const image = await runIn(tab, findImage, address);
  const imageData = image && (await readImage(tab, image));
  if (!imageData) throw new Error(text("noImage"));
  const { title, url } = tab;
  const createdAt = new Date().toISOString();
  return { pageTitle: title || url, url, imageUrl: image.address, imageData, createdAt };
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

/** On the button, and for a while on the page, where the user is looking. */
async function tell(tab, message, isDone) {
  const tabId = tab.id;
  await chrome.action.setBadgeText({ tabId, text: isDone ? "✓" : "!" });
  await chrome.action.setBadgeBackgroundColor({ tabId, color: isDone ? "#2e7d32" : "#b3261e" });
  await chrome.action.setTitle({ tabId, title: message });
  await runIn(tab, showNotice, message).catch(() => {});
}

// These two run in the page and see nothing of this file.

function readPage(captureMode) {
  const { href } = location;
  const contents = {
    selection: () => String(getSelection()),
    // biome-ignore lint/performance/useDomNodeTextContent: only what is to be seen, with its line breaks.
    page: () => document.body.innerText,
  };
  return { title: document.title || href, url: href, content: contents[captureMode]?.() ?? "" };
}

function showNotice(message) {
  const notice = document.createElement("div");
  notice.setAttribute("role", "status");
  notice.textContent = message;
  notice.style.cssText = `all: initial; position: fixed; z-index: 2147483647; top: 16px; right: 16px;
    max-width: 360px; padding: 12px 16px; border-radius: 8px; background: #1f2328; color: #fff;
    font: 14px/1.4 system-ui, sans-serif; box-shadow: 0 4px 16px rgb(0 0 0 / 30%);`;
  document.documentElement.append(notice);
  setTimeout(() => notice.remove(), 4000);
}
