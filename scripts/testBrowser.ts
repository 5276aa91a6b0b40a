import { playwright } from "@vitest/browser-playwright";
import { browserArguments, browserPath } from "./browser.ts";

/** The browser in which components are tested and measured. */
export const testBrowser = {
  enabled: true,
  headless: true,
  screenshotFailures: false,
  provider: playwright({
    launchOptions: { executablePath: browserPath(), args: browserArguments },
  }),
  instances: [{ browser: "chromium" as const }],
};
