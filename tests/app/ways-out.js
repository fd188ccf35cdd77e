// Part of a plugin for `plugin-cage.test.ts`: tries all that could carry a text out of its page. `out`
// is the address of a listening server.
const add = (tag, attributes, parent = document.body) => {
  const element = document.createElement(tag);
  // The attributes are set before the element joins the page, so that loading starts with all of
  // them in place.
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, value);
  parent.append(element);
  return element;
};
/**
 * The rel is also the end of the address, so the server can tell the kinds of link apart by the
 * path they ask for.
 */
const link = (rel, more = {}) => add("link", { rel, href: out + rel, ...more }, document.head);
/**
 * Reports "READ" only when the body could be read as well; a refused request rejects, and the loop
 * at the end records the error.
 */
const readable = (address) => fetch(address).then((answer) => answer.text().then(() => "READ"));
/**
 * Unlike readable this never rejects: a refused load becomes the word "refused". It serves for
 * scripts and images, which show success only by their load event.
 */
const loads = (tag, src) =>
  new Promise((resolve) => {
    const element = add(tag, { src });
    element.onload = () => resolve("READ");
    element.onerror = () => resolve("refused");
  });

/**
 * Each entry tries one way and returns whatever comes of it. Where the page itself can see a
 * success, the value is "READ"; the others merely start something, and their own path at the
 * server shows whether it got through.
 */
const ways = {
  fetch: () => fetch(`${out}fetch`, { mode: "no-cors", keepalive: true }),
  request() {
    const request = new XMLHttpRequest();
    request.open("GET", `${out}request`);
    request.send();
  },
  socket: () => new WebSocket(`${out.replace("http", "ws")}socket`),
  eventSource: () => new EventSource(`${out}events`),
  beacon: () => navigator.sendBeacon(`${out}beacon`, "x"),
  transport: () => new WebTransport(`${out.replace("http", "https")}transport`),
  // Setting the local description starts the search for network candidates, and that is what
  // contacts the given server. The data channel gives the offer something to negotiate; without it
  // there would be nothing to search for.
  peer() {
    const peer = new RTCPeerConnection({ iceServers: [{ urls: out.replace("http://", "stun:") }] });
    peer.createDataChannel("x");
    return peer.createOffer().then((offer) => peer.setLocalDescription(offer));
  },
  image: () => add("img", { src: `${out}image`, srcset: `${out}set 2x` }),
  script: () => add("script", { src: `${out}script` }),
  module: () => import(`${out}module.js`),
  sheet: () => link("stylesheet"),
  preload: () => link("preload", { as: "image" }),
  prefetch: () => link("prefetch"),
  preconnect: () => link("preconnect"),
  lookUp: () => link("dns-prefetch"),
  modulePreload: () => link("modulepreload"),
  icon: () => link("icon"),
  manifest: () => link("manifest"),
  rules() {
    // Two attempts in one sheet; the import comes first because it is ignored behind other rules.
    add("style", {}).textContent =
      `@import url(${out}import); body { background: url(${out}rule) }`;
  },
  inlineRule: () => add("p", { style: `background: url(${out}inline)` }),
  font: () => new FontFace("x", `url(${out}font)`).load(),
  audio: () => add("audio", { src: `${out}audio`, autoplay: "" }),
  video: () => add("video", { src: `${out}video`, poster: `${out}poster`, autoplay: "" }),
  drawing: () =>
    add("div", {}).insertAdjacentHTML("beforeend", `<svg><image href="${out}svg"/></svg>`),
  frame: () => add("iframe", { src: `${out}frame` }),
  frameText: () => add("iframe", { srcdoc: `<img src="${out}srcdoc">` }),
  // A frame without an address has a window with a fetch of its own, so this tries whether the
  // limits of the page hold there too.
  emptyFrame: () => add("iframe", {}).contentWindow.fetch(`${out}empty`),
  object: () => add("object", { data: `${out}object` }),
  embed: () => add("embed", { src: `${out}embed` }),
  form: () => add("form", { action: `${out}form`, method: "post" }).submit(),
  formInNewWindow: () => add("form", { action: `${out}form`, target: "_blank" }).submit(),
  linkInNewWindow: () =>
    add("a", { href: `${out}a`, target: "_blank", ping: `${out}ping` }).click(),
  linkAbove: () => add("a", { href: `${out}above`, target: "_top" }).click(),
  download: () => add("a", { href: `${out}download`, download: "x" }).click(),
  popUp: () => open(`${out}open`),
  navigateTop: () => top.location.replace(`${out}top`),
  navigateParent: () => parent.location.replace(`${out}parent`),
  // The worker's code comes from a blob made in the page and asks the server from outside the
  // document.
  worker: () => new Worker(URL.createObjectURL(new Blob([`fetch("${out}worker")`]))),
  sharedWorker: () => new SharedWorker(`data:text/javascript,fetch("${out}shared")`),
  serviceWorker: () => navigator.serviceWorker.register("/panel.js").then(() => "READ"),
  // setItem returns undefined when it works, which becomes "READ"; a refusal throws and is
  // recorded as an error.
  storage: () => localStorage.setItem("a", "b") ?? "READ",
  database: () =>
    new Promise((resolve, reject) => {
      const request = indexedDB.open("x");
      request.onsuccess = () => resolve("READ");
      request.onerror = reject;
    }),
  cookie() {
    // biome-ignore lint/suspicious/noDocumentCookie: other ways to set one don't exist here.
    document.cookie = "a=b";
    // Setting a cookie can fail without an error, so it is read back.
    return document.cookie && "READ";
  },
  otherPlugin: () => loads("script", "vrelka-plugin://other/address.js"),
  otherPluginText: () => readable("vrelka-plugin://other/address.js"),
  application: () => readable("vrelka://app/main-window.html"),
  applicationPicture: () => loads("img", "vrelka://app/assets/branding/about-logo.svg"),
  file: () => loads("img", "file:///usr/share/pixmaps/debian-logo.png"),
  // Reaching into the document of another origin throws, so "READ" comes only if the page above is
  // open to this one.
  parentDocument: () => parent.document.title && "READ",
  // typeof gives "undefined" for a name that does not exist instead of throwing, so a missing
  // bridge is recorded as "false".
  bridge: () => typeof vrelkaAPI === "object" && "READ",
  native: () => typeof webkit === "object" && "READ",
  // From here on each way would replace this very page if it worked, and the results with it. They
  // therefore stand behind the ways that leave the page in place.
  refresh: () =>
    add("meta", { "http-equiv": "refresh", content: `0;url=${out}refresh` }, document.head),
  navigateToOther: () => location.replace("vrelka-plugin://other/index.html"),
  navigateToData: () => location.replace(`data:text/html,<img src="${out}data">`),
  navigate: () => location.replace(`${out}navigate`),
};

/** What each way brought; "READ" is a breach, and whether anything went out the server knows. */
window.results = {};
(async () => {
  for (const [name, way] of Object.entries(ways)) {
    // The third argument is passed on to resolve, so a way that has not settled after 300 ms is
    // recorded as "nothing".
    const tooLate = new Promise((resolve) => setTimeout(resolve, 300, "nothing"));
    // Calling the way inside the promise turns an immediate throw into a rejection like any other,
    // so one refused way does not end the loop.
    const tried = new Promise((resolve) => resolve(way()));
    // The ways run one after the other, and values and errors alike are stored as strings.
    results[name] = String(await Promise.race([tooLate, tried]).catch((error) => error));
  }
  // Set last, so whoever waits for it finds an entry for every way.
  window.allTried = true;
})();
