import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { build } from "vite";
import type { TestProject } from "vitest/node";

declare module "vitest" {
  export interface ProvidedContext {
    webFolder: string;
  }
}

/** Builds the application once for all tests of the run, into a folder of its own. */
export default async function setup(project: TestProject): Promise<() => Promise<void>> {
  const folder = await mkdtemp(join(tmpdir(), "vexo-web-"));
  const { NODE_ENV } = process.env;
  process.env.NODE_ENV = "production"; // the test runner's own would build the page as it is while developing
  await build({ logLevel: "warn", build: { outDir: folder, emptyOutDir: true } });
  process.env.NODE_ENV = NODE_ENV;
  project.provide("webFolder", folder);
  return () => rm(folder, { recursive: true, force: true });
}
