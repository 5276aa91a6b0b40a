import react from "@vitejs/plugin-react";
import { defineConfig } from "vitest/config";
import { testBrowser } from "./scripts/testBrowser.ts";

// As users get it: React's development build spends most of its time on watching itself.
process.env.NODE_ENV = "production";

/** Measures one file after another, so that nothing else takes its time. */
export default defineConfig({
  mode: "production",
  cacheDir: "node_modules/.vite-bench", // tests that run meanwhile need the development builds in theirs
  plugins: [react()],
  optimizeDeps: {
    entries: ["{src,bench}/**/*.{ts,tsx}", "!**/*.test.*", "!**/testing/**", "!bench/{start,server}/**"],
  }, // found late, they make the page reload
  oxc: { target: "es2022" }, // as the build has it
  test: {
    fileParallelism: false,
    testTimeout: 120_000,
    projects: [
      {
        extends: true,
        test: {
          name: "browser",
          include: ["bench/!(start|server)/**/*.bench.{ts,tsx}"],
          setupFiles: ["./scripts/testSetup.ts"],
          browser: testBrowser,
        },
      },
      {
        extends: true,
        test: {
          name: "start",
          include: ["bench/start/*.bench.ts"],
          globalSetup: ["./e2e/buildApplication.ts"],
          sequence: { groupOrder: 1 },
          hookTimeout: 120_000,
        },
      },
      {
        extends: true,
        test: {
          name: "server",
          include: ["bench/server/*.bench.ts"],
          sequence: { groupOrder: 2 },
          hookTimeout: 600_000,
        },
      },
    ],
  },
});
