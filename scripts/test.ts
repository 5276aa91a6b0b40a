import { spawnSync } from "node:child_process";
import { browserPath } from "./browser.ts";

/** Every check of the project, quickest first. The first one that fails ends the run. */
const checks: [what: string, command: string, ...args: string[]][] = [
  ["Types", "tsc"],
  ["Lint, format and import cycles", "biome", "check", "--error-on-warnings"],
  ["Unused files, exports and packages", "knip", "--no-progress"],
  ["Tests", "vitest", "run"],
];

ensureBrowser();
for (const [what, command, ...args] of checks) {
  console.log(`\n— ${what}`);
  if (run(command, args) !== 0) process.exit(1);
}

/** The tests draw in a real browser: Debian's is installed where that is possible. */
function ensureBrowser(): void {
  if (browserPath()) return;
  const mayInstall = process.getuid?.() === 0 && run("apt-get", ["--version"], "ignore") === 0;
  if (mayInstall) {
    console.log("Installing Chromium …");
    run("apt-get", ["update", "-qq"]);
    run(
      "apt-get",
      ["install", "-y", "-qq", "--no-install-recommends", "chromium", "fonts-dejavu-core"],
      "ignore",
    );
  }
  if (browserPath()) return;
  console.error("The tests need Chromium or Chrome: install one, or name its path in CHROMIUM.");
  process.exit(1);
}

function run(command: string, args: string[], stdio: "inherit" | "ignore" = "inherit"): number | null {
  return spawnSync(command, args, { stdio, shell: process.platform === "win32" }).status;
}
