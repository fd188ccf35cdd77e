/*
 * Builds a small `dev` and `sys` in a temporary folder for each case and checks whether a usable
 * card is found there. The environment is passed in as well, so the machine that runs the tests
 * has no say in the result.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { hasGraphicsCard } from "./graphics-card";

test.each([
  ["a card", { driver: "i915" }, {}, true],
  ["no card", {}, {}, false],
  [
    "a virtual machine that hands its host's card on",
    { driver: "virtio", features: "101" },
    {},
    true,
  ],
  ["a virtual machine that has only a screen", { driver: "virtio", features: "001" }, {}, false],
  ["a device without a card", { driver: "vgem" }, {}, false],
  ["a card that the user doesn't want", { driver: "i915" }, { LIBGL_ALWAYS_SOFTWARE: "1" }, false],
])("pages are drawn by what the machine has: %s", (_name, card, environment, expected) => {
  const { driver, features } = card as { driver?: string; features?: string };
  const root = mkdtempSync(join(tmpdir(), "card-"));
  if (driver) {
    const device = join(root, "sys/class/drm/renderD128/device");
    mkdirSync(join(device, "virtio0"), { recursive: true });
    mkdirSync(join(root, "dev/dri"), { recursive: true });
    // An empty file will do, because only the right to read and write it is checked.
    writeFileSync(join(root, "dev/dri/renderD128"), "");
    // The link leads nowhere, but only the last part of its target is read, as the driver's name.
    symlinkSync(`../../drivers/${driver}`, join(device, "driver"));
    if (features) writeFileSync(join(device, "virtio0/features"), features);
  }
  expect(hasGraphicsCard(root, environment)).toBe(expected);
  rmSync(root, { recursive: true });
});
