// `npm test`: sets up what is missing and runs every check. Ends with the first that fails.
import { spawnSync } from "node:child_process";
import { mkdirSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { root, setUp } from "./set-up.mjs";

setUp({ tests: true });

const CHECKS = [
  ["Typen", () => succeeds("npx", ["tsc"])],
  ["Regeln, Form und Aufbau", () => succeeds("npx", ["biome", "check", "--error-on-warnings"])],
  ["Module", () => testsPass([])],
  ["Bau", () => succeeds("node", ["scripts/build.mjs"])],
  ["Laufende Anwendung", () => testsPass(["--config", "tests/app/vitest.config.ts"])],
];

for (const [name, passes] of CHECKS) {
  console.log(`\n▶ ${name}`);
  const started = Date.now();
  if (!passes()) {
    console.error(`✖ ${name}`);
    process.exit(1);
  }
  console.log(`✔ ${name} (${((Date.now() - started) / 1000).toFixed(1)} s)`);
}

function succeeds(command, args) {
  return spawnSync(command, args, { stdio: "inherit" }).status === 0;
}

/**
 * Many tests run real windows beside each other, and a machine can be too busy for them. Up to two files
 * that fail get a second chance, alone; what only passes then is named at the end, to be looked into.
 */
function testsPass(options) {
  const folder = join(root, "node_modules/.cache");
  const report = join(folder, "tests.json");
  mkdirSync(folder, { recursive: true });
  rmSync(report, { force: true });
  const reporters = ["--reporter=default", "--reporter=json", `--outputFile.json=${report}`];
  if (succeeds("npx", ["vitest", "run", ...options, ...reporters])) return true;

  const { testResults } = JSON.parse(readFileSync(report, "utf8"));
  const failed = testResults.filter(({ status }) => status === "failed").map(({ name }) => name);
  if (failed.length === 0 || failed.length > 2) return false;
  console.log(`\n▶ Noch einmal allein: ${failed.join(", ")}`);
  if (!succeeds("npx", ["vitest", "run", ...options, "--maxWorkers=1", ...failed])) return false;
  console.warn(`⚠ Nur allein bestanden: ${failed.join(", ")}`);
  return true;
}
