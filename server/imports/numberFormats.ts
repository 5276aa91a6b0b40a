import { plainText } from "../../src/base/text/plainText.ts";
import { attributeOf } from "./attributeOf.ts";

/** What workbooks name by its number alone, apart from dates and fractions. */
const usualFormats = Object.entries({
  ...{ 1: "0", 2: "0.00", 3: "0", 4: "0.00", 5: "0", 6: "0", 7: "0.00", 8: "0.00", 9: "0%", 10: "0.00%" },
  ...{ 37: "0", 38: "0", 39: "0.00", 40: "0.00", 41: "0", 42: "0", 43: "0.00", 44: "0.00" },
});
const numberFormat = /<(?:[^\s<>/:]+:)?numFmt\s[^<>]*/g;
const cellStyles = /<((?:[^\s<>/:]+:)?cellXfs)[\s>].*?<\/\1>/s;
const cellStyle = /<(?:[^\s<>/:]+:)?xf\s[^<>]*/g;
/** Quoted texts, currencies and colours, and what fills a cell. */
const besidesNumber = /"[^"]*"|\[[^\]]*\]|[\\_*]./g;
const shownNumber = /^[^\w#?.]*[#?0,]*[#?0](?:\.([#?0]*))?[^\w#?.,]*$/;

/** How numbers are shown by each style of a workbook's cells, such as "0.00". */
export function formatsByStyle(styles: string): ReadonlyMap<string, string> {
  const formats = new Map(usualFormats);
  for (const [format] of styles.matchAll(numberFormat))
    formats.set(attributeOf(format, "numFmtId") ?? "", plainText(attributeOf(format, "formatCode")));
  const [all = ""] = cellStyles.exec(styles) ?? [];
  const ids = Array.from(all.matchAll(cellStyle), ([style]) => attributeOf(style, "numFmtId") ?? "");
  return new Map(ids.map((id, style) => [String(style), formats.get(id) ?? ""]));
}

/** How many decimals of a number such a format shows; nothing where that depends on the number. */
export function placesShownBy(format: string): number | undefined {
  const [positive] = format.replace(besidesNumber, "").split(";");
  const found = shownNumber.exec(positive);
  if (!found) return undefined;
  return (found[1] ?? "").length + (positive.includes("%") ? 2 : 0);
}
