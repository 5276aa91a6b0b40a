import react from "@vitejs/plugin-react";
import { defineConfig } from "vitest/config";
import { hideMachineFonts } from "./scripts/browser.ts";
import { testBrowser } from "./scripts/testBrowser.ts";

hideMachineFonts();

export default defineConfig({
  plugins: [react()],
  // All that the sources use is prepared before the first test: what is found late makes the page
  // reload in the middle of one.
  // React is built as for users: its development build spends most of its time on watching itself.
  optimizeDeps: {
    entries: ["src/**/*.{ts,tsx}"],
    rolldownOptions: { transform: { define: { "process.env.NODE_ENV": '"production"' } } },
  },
  oxc: { jsx: { development: false } },
  test: {
    setupFiles: ["./scripts/testSetup.ts"],
    // Only a test that hangs takes so long, also on a busy machine.
    testTimeout: 60_000,
    hookTimeout: 120_000,
    expect: { poll: { timeout: 20_000 } },
    projects: [
      {
        extends: true,
        test: {
          name: "node",
          include: ["{src,server,scripts}/**/*.test.ts"],
          // A process for each file takes three times as long: testSetup.ts cleans up between them.
          isolate: false,
        },
      },
      {
        extends: true,
        test: {
          name: "e2e",
          include: ["e2e/**/*.test.ts"],
          globalSetup: ["./e2e/buildApplication.ts"],
          // After all others: it has servers and browsers of its own.
          sequence: { groupOrder: 1 },
          // A story keeps a server and several pages busy: more at once only make each other wait.
          maxWorkers: 3,
          testTimeout: 180_000,
        },
      },
      {
        extends: true,
        test: {
          name: "browser",
          include: ["src/**/*.test.tsx"],
          browser: testBrowser,
        },
      },
    ],
  },
});
