import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { promisify } from "node:util";
import { brotliCompress } from "node:zlib";
import type { Plugin } from "vite";

const compress = promisify(brotliCompress);

/**
 * Puts a `.br` file beside each script and style sheet. The build has time for the strongest compression, which
 * makes them a sixth smaller than a server can while a visitor waits.
 */
export function compressAssets(): Plugin {
  return {
    name: "compress-assets",
    async writeBundle({ dir = "" }, bundle) {
      const assets = Object.values(bundle).filter(({ fileName }) => /^assets\/.*\.(js|css)$/.test(fileName));
      await Promise.all(
        assets.map(async (file) => {
          const content = file.type === "chunk" ? file.code : file.source;
          await writeFile(join(dir, `${file.fileName}.br`), await compress(content));
        }),
      );
    },
  };
}
