// The window that says what can't be said on a page that is closed to extensions. The newest is enough.
const windows = new BroadcastChannel("notice");
windows.postMessage("");
windows.onmessage = () => close();

document.documentElement.lang = chrome.i18n.getUILanguage();
document.body.textContent = decodeURIComponent(location.hash.slice(1));
