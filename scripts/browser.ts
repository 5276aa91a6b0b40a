import { accessSync, constants, existsSync } from "node:fs";
import { delimiter, join, resolve } from "node:path";

const names = ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable", "chrome"];

/** Keeps the browser from looking for its maker's services, which a closed network refuses. */
export const browserArguments = [
  "--disable-quic",
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-sync",
];

/** The browser that tests run in: the one named by CHROMIUM, else the first found on PATH. */
export function browserPath(): string | undefined {
  if (process.env.CHROMIUM) return process.env.CHROMIUM;
  const folders = (process.env.PATH ?? "").split(delimiter);
  return names.flatMap((name) => folders.map((folder) => join(folder, name))).find(isExecutable);
}

/** Hides the machine's fonts from browsers that start from now on, where DejaVu is there to stand in. */
export function hideMachineFonts(): void {
  if (existsSync("/usr/share/fonts/truetype/dejavu"))
    process.env.FONTCONFIG_FILE = resolve("scripts/fonts.conf");
}

function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
