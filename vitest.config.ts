/*
 * Runs the tests under src with shared setup files; tests/app stays outside its pattern.
 */
import { defineConfig } from "vitest/config";

export default defineConfig({
  test: {
    include: ["src/**/*.test.ts"],
    setupFiles: ["tests/patience.ts", "tests/page-timers.ts", "src/frame/page/test-features.ts"],
    testTimeout: 60_000,
    hookTimeout: 60_000,
  },
});
