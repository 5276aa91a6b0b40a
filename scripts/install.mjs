// Installs what the project needs, when it isn't there yet. Plain JavaScript: it runs before anything is installed.
// Not by `npm ci`, which would first take everything away from a server or a test run that is under way.
import { execFileSync } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, readFileSync, writeFileSync } from "node:fs";

const marker = "node_modules/.installed";
const wanted = createHash("sha256").update(readFileSync("package-lock.json")).digest("hex");

if (!existsSync(marker) || readFileSync(marker, "utf8") !== wanted) {
  console.log("Installing packages …");
  const install = ["install", "--no-save", "--no-audit", "--no-fund", "--loglevel=error"];
  execFileSync("npm", install, { stdio: "inherit", shell: process.platform === "win32" });
  writeFileSync(marker, wanted);
}
