import { existsSync } from "node:fs";
import { build, type Plugin } from "vite";

/** The scripts that stand in for those of outside services, by where they are served. */
const sources = {
  "resources/libs/mapcontrol.js": "src/platform/map/standIn/main.ts",
  "resources/libs/powerbi.js": "src/platform/reports/standIn/main.ts",
};

/** Bundles each stand-in as a script of its own. A file of the same name in public/ takes its place. */
export function standIns(): Plugin {
  const needed = Object.entries(sources).filter(([fileName]) => !existsSync(`public/${fileName}`));
  return {
    name: "stand-ins",
    async generateBundle() {
      for (const [fileName, entry] of needed)
        this.emitFile({ type: "asset", fileName, source: await bundle(entry) });
    },
    configureServer({ middlewares }) {
      for (const [fileName, entry] of needed)
        middlewares.use(`/${fileName}`, (_request, response, fail) => {
          bundle(entry).then((code) => response.setHeader("content-type", "text/javascript").end(code), fail);
        });
    },
  };
}

async function bundle(entry: string): Promise<string> {
  const results = await build({
    configFile: false,
    logLevel: "warn",
    build: { write: false, target: "es2022", lib: { entry, name: "standIn", formats: ["iife"] } },
  });
  const [result] = [results].flat();
  if (!("output" in result)) throw new Error(`${entry} can't be bundled.`);
  return result.output[0].code;
}
