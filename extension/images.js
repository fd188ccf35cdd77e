// Reads an image of the page as PNG, the form that the inbox takes.
const MAX_BYTES = 6 * 1024 * 1024;
/** After that, what is in sight is better than nothing. */
const PATIENCE_MS = 10_000;

/**
 * `image` is what `findImage` has found; null when it can't be had. `isPart` is what was only in sight.
 * `runIn` calls a function in the page.
 */
export async function readImage(tab, image, runIn) {
  const whole = await load(image.address);
  const picture = whole ?? (await photograph(tab, image.address, runIn));
  if (!picture) return null;
  const base64 = await encode(picture);
  return { imageData: { mimeType: "image/png", base64, fileName: image.name }, isPart: !whole };
}

/** Runs in the page. Without an address it answers the largest image that is in sight. */
export function findImage(address) {
  const images = [...document.images].map((element) => {
    const { left, top, right, bottom } = element.getBoundingClientRect();
    const [x, y] = [Math.max(0, left), Math.max(0, top)];
    const width = Math.min(innerWidth, right) - x;
    const height = Math.min(innerHeight, bottom) - y;
    const size = width > 0 && height > 0 ? width * height : 0;
    const area = [x, y, width, height].map((length) => Math.round(length * devicePixelRatio));
    return { address: element.currentSrc, name: element.alt, size, area };
  });
  const wanted = images.filter((one) => (address ? one.address === address : one.size > 0));
  const [largest] = wanted.sort((one, other) => other.size - one.size);
  return largest ?? (address ? { address, name: "", area: null } : null);
}

/** Null for what other websites keep to themselves, and for drawings without a size. */
async function load(address) {
  try {
    const signal = AbortSignal.timeout(PATIENCE_MS);
    return await createImageBitmap(await (await fetch(address, { signal })).blob());
  } catch {
    return null;
  }
}

async function photograph(tab, address, runIn) {
  if (!(await runIn(tab, clearSight))) return null;
  // The user may have scrolled since.
  const image = await runIn(tab, findImage, address);
  const area = image?.area;
  if (!area || area[2] < 1 || area[3] < 1) return null;
  const sight = await chrome.tabs.captureVisibleTab(tab.windowId, { format: "png" });
  return createImageBitmap(await (await fetch(sight)).blob(), ...area);
}

/** Runs in the page. The screen shows a change two frames later; a hidden page has none. */
async function clearSight() {
  document.querySelector("vrelka-wiki-notice")?.remove();
  await new Promise((resolve) => {
    requestAnimationFrame(() => requestAnimationFrame(resolve));
    setTimeout(resolve, 1000);
  });
  return document.visibilityState === "visible";
}

/** A photograph takes much more room than in its own form, so a large one becomes smaller. */
async function encode(picture, scale = 1) {
  const canvas = new OffscreenCanvas(picture.width * scale, picture.height * scale);
  canvas.getContext("2d").drawImage(picture, 0, 0, canvas.width, canvas.height);
  const png = await canvas.convertToBlob();
  if (png.size > MAX_BYTES) return encode(picture, scale * 0.7);
  const reader = new FileReader();
  await new Promise((resolve) => {
    reader.onload = resolve;
    reader.readAsDataURL(png);
  });
  return reader.result.split(",")[1];
}
