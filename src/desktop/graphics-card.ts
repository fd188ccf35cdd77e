// Tells whether a graphics card can draw pages. Where none can, the engine would imitate one, which
// stops the window for half a second at each new kind of shadow and doubles the memory of a page.
import {
  accessSync,
  constants,
  existsSync,
  readdirSync,
  readFileSync,
  readlinkSync,
} from "node:fs";
import { basename, join } from "node:path";

/** These drivers offer a device without a card behind it. */
const IMITATIONS = ["vgem", "vkms"];

/** `root` holds the system's `dev` and `sys`. */
export function hasGraphicsCard(root = "/", environment = process.env): boolean {
  const { LIBGL_ALWAYS_SOFTWARE: software = "" } = environment;
  if (["1", "true", "y"].includes(software.toLowerCase())) return false;
  return namesIn(join(root, "dev/dri")).some(
    (name) =>
      name.startsWith("renderD") && canUse(join(root, "dev/dri", name)) && draws(root, name),
  );
}

function draws(root: string, name: string): boolean {
  const device = join(root, "sys/class/drm", name, "device");
  if (IMITATIONS.includes(driverOf(device))) return false;
  // The card of a virtual machine always offers a device; its first feature bit tells of a real card.
  const features = ["", ...namesIn(device).filter((part) => /^virtio\d+$/.test(part))]
    .map((part) => join(device, part, "features"))
    .find((file) => existsSync(file));
  return !features || readFileSync(features, "utf8").startsWith("1");
}

function driverOf(device: string): string {
  try {
    return basename(readlinkSync(join(device, "driver")));
  } catch {
    return "";
  }
}

function canUse(device: string): boolean {
  try {
    accessSync(device, constants.R_OK | constants.W_OK);
    return true;
  } catch {
    return false;
  }
}

function namesIn(folder: string): string[] {
  return existsSync(folder) ? readdirSync(folder) : [];
}
