import type { PageComponent } from "../../src/base/templates/PageComponent.ts";
import { CHECKED, UNCHECKED } from "../../src/base/templates/shownText.ts";

/** Some fields show markup as such, and whoever can't type a line break into a cell writes "<br>". */
export function withoutMarkup(value: unknown, { xtype, htmlEncode }: PageComponent): unknown {
  if (typeof value !== "string") return value;
  if (xtype === "displayfield" && !htmlEncode) return plainText(value);
  return xtype === "gridcol" ? value.replace(/<br\s*\/?>/gi, "\n") : value;
}

/** A box with its label: "☑ Organic". */
export function checkText(isChecked: unknown, { xtype, boxLabel }: PageComponent): string {
  const [on, off] = xtype === "radio" ? ["●", "○"] : [CHECKED, UNCHECKED];
  return `${isChecked ? on : off}\u00a0${plainText(boxLabel)}`;
}

const entities: Record<string, string> = {
  amp: "&",
  lt: "<",
  gt: ">",
  quot: '"',
  "#39": "'",
  nbsp: "\u00a0",
};

/** Texts of templates may hold markup. */
export function plainText(text: unknown): string {
  if (typeof text === "number") return String(text);
  if (typeof text !== "string") return "";
  return text
    .replace(/<(?:br|\/?(?:p|div|h\d|li|tr|table|ul|ol|hr))\b[^<>]*>/gi, "\n")
    .replace(/<\/?[a-z][^<>]*>/gi, "")
    .replace(/&(amp|lt|gt|quot|#39|nbsp);/g, (_, name: string) => entities[name])
    .replace(/\s*\n\s*/g, "\n")
    .trim();
}
