import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join, resolve } from "node:path";
import subsetFont from "subset-font";
import { normalizePath, type Plugin } from "vite";

const SOURCE = "node_modules/@fortawesome/fontawesome-free";
const SOLID = "fa-solid-900.woff2";
const BRANDS = "fa-brands-400.woff2";
/** The start picture. */
const SPINNER = "f110";
const folder = normalizePath(resolve("node_modules/.vexo"));

/**
 * Puts the icons that the code names into a small font of their own: all that a start needs. The whole font, ten
 * times as large, loads when another icon is shown, since templates may name any. The start picture has a font for
 * itself, so small that it lies in the style sheet: nothing delays the code that the start waits for.
 */
export function iconFont(): Plugin {
  return {
    name: "icon-font",
    apply: "build",
    enforce: "pre",
    async transform(css, id) {
      if (!id.endsWith("ui/theme/base.css")) return undefined;
      const icons = namedIcons();
      const brandSheet = readFileSync(join(SOURCE, "css/brands.css"), "utf8");
      const brands = icons.filter((icon) => brandSheet.includes(`"\\${icon}"`));
      const others = icons.filter((icon) => icon !== SPINNER && !brands.includes(icon));
      // No two faces name the same icon: the browser would load one in vain before it looks in the next.
      const faces = await Promise.all([
        smallFace("brands", BRANDS, brands),
        smallFace("icons", SOLID, others),
        smallFace("start", SOLID, [SPINNER]),
      ]);
      return [css, ...faces].join("\n");
    },
  };
}

async function smallFace(name: string, wholeFont: string, icons: string[]): Promise<string> {
  const text = icons.map((icon) => String.fromCodePoint(Number.parseInt(icon, 16))).join("");
  const whole = readFileSync(join(SOURCE, "webfonts", wholeFont));
  const font = await subsetFont(whole, text, { targetFormat: "woff2" });
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, `${name}.woff2`), font);
  return `@font-face {
  font-family: "FontAwesome";
  font-weight: 100 900;
  font-display: block;
  src: url("${folder}/${name}.woff2") format("woff2");
  unicode-range: ${icons.map((icon) => `U+${icon}`).join(", ")};
}`;
}

/** The code points in the private area that stand anywhere in the code, in whichever form. */
function namedIcons(): string[] {
  const files = readdirSync("src", { recursive: true, encoding: "utf8" })
    .filter((file) => /\.(tsx?|css)$/.test(file))
    .map((file) => join("src", file));
  const code = [...files, "index.html"].map((file) => readFileSync(file, "utf8")).join();
  const found = code.matchAll(/(?:0x|\\u|&#x|\\)([ef][0-9a-f]{3})\b/gi);
  return [...new Set(Array.from(found, ([, icon]) => icon.toLowerCase()))].sort();
}
