// The window that says what can't be said on a page that is closed to extensions. The newest is enough,
// whichever of them is ready first.
const opened = performance.timeOrigin;
const windows = new BroadcastChannel("notice");
windows.onmessage = ({ data }) => (data > opened ? close() : windows.postMessage(opened));
windows.postMessage(opened);

document.documentElement.lang = chrome.i18n.getUILanguage();
document.body.textContent = decodeURIComponent(location.hash.slice(1));
