// `npm run bench`: prints the figures that the application is held to, as ratios of the same run.
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { build as bundle } from "esbuild";
import { build, isBuilt } from "./build.mjs";
import { root, setUp } from "./set-up.mjs";

setUp({ tests: true });
if (!(await isBuilt())) await build();

const folder = join(root, "node_modules/.cache/bench");
mkdirSync(folder, { recursive: true });
await bundle({
  absWorkingDir: root,
  entryPoints: ["scripts/bench/measure.ts"],
  outfile: join(folder, "measure.mjs"),
  bundle: true,
  platform: "node",
  format: "esm",
  packages: "external",
});
await import(pathToFileURL(join(folder, "measure.mjs")).href);
