// `npm test`: sets up what is missing and runs every check. Ends with the first that fails.
import { spawnSync } from "node:child_process";
import { setUp } from "./set-up.mjs";

setUp({ tests: true });

const CHECKS = [
  ["Typen", "npx", ["tsc"]],
  ["Regeln, Form und Aufbau", "npx", ["biome", "check", "--error-on-warnings"]],
  ["Module", "npx", ["vitest", "run"]],
  ["Bau", "node", ["scripts/build.mjs"]],
  ["Laufende Anwendung", "npx", ["vitest", "run", "--config", "tests/app/vitest.config.ts"]],
];

for (const [name, command, args] of CHECKS) {
  console.log(`\n▶ ${name}`);
  const started = Date.now();
  const { status } = spawnSync(command, args, { stdio: "inherit" });
  if (status !== 0) {
    console.error(`✖ ${name}`);
    process.exit(1);
  }
  console.log(`✔ ${name} (${((Date.now() - started) / 1000).toFixed(1)} s)`);
}
