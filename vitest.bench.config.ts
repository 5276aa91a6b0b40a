import react from "@vitejs/plugin-react";
import { playwright } from "@vitest/browser-playwright";
import { defineConfig } from "vitest/config";
import { browserArguments, browserPath } from "./scripts/browser.ts";

/** Measures in a browser, one file after another, so that nothing else takes its time. */
export default defineConfig({
  plugins: [react()],
  test: {
    setupFiles: ["./scripts/testSetup.ts"],
    include: ["bench/**/*.bench.{ts,tsx}"],
    fileParallelism: false,
    testTimeout: 120_000,
    browser: {
      enabled: true,
      headless: true,
      screenshotFailures: false,
      provider: playwright({ launchOptions: { executablePath: browserPath(), args: browserArguments } }),
      instances: [{ browser: "chromium" }],
    },
  },
});
