import { defineConfig } from "vitest/config";

export default defineConfig({
  test: {
    include: ["tests/app/**/*.test.ts"],
    setupFiles: "tests/app/own-display.ts",
    // Each test starts an application of its own; more at once would only slow each other down.
    fileParallelism: true,
    maxWorkers: "50%",
    testTimeout: 120_000,
    hookTimeout: 120_000,
  },
});
