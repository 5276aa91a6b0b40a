import { attributeOf } from "./attributeOf.ts";

const numberFormat = /<(?:[^\s<>/:]+:)?numFmt\s[^<>]*/g;
const cellStyles = /<((?:[^\s<>/:]+:)?cellXfs)[\s>].*?<\/\1>/s;
const cellStyle = /<(?:[^\s<>/:]+:)?xf\s[^<>]*/g;
/** The start of a cell's tag, its attributes, its formula with the start of its value, and that. */
const wholeNumber =
  /(<(?:[^\s<>/:]+:)?c)(\s[^<>]*)(>(?:<[^<>]*\/>|<[^<>]*>[^<]*<\/[^<>]*>)?<(?:[^\s<>/:]+:)?v>)(\d+)(?:\.0+)?(?=<)/g;

/** How many digits a workbook's cells show at least, by their style, where its numbers are codes such as 00040. */
export function digitsByStyle(styles: string): ReadonlyMap<string, number> {
  const digits = new Map(
    Array.from(styles.matchAll(numberFormat), ([format]) => {
      const code = attributeOf(format, "formatCode") ?? "";
      return [attributeOf(format, "numFmtId"), /^0{2,}$/.test(code) ? code.length : 0];
    }),
  );
  const [all = ""] = cellStyles.exec(styles) ?? [];
  const counts = Array.from(all.matchAll(cellStyle), ([style]) => digits.get(attributeOf(style, "numFmtId")));
  return new Map(counts.flatMap((count, style) => (count ? [[String(style), count]] : [])));
}

/** Makes texts of such codes, as the sheet shows them. */
export function withLeadingZeros(sheet: string, digits: ReadonlyMap<string, number>): string {
  if (!digits.size) return sheet;
  return sheet.replace(wholeNumber, (cell, start, attributes, between, number) => {
    const count = digits.get(attributeOf(attributes, "s") ?? "");
    const isNumber = (attributeOf(attributes, "t") ?? "n") === "n";
    if (!count || !isNumber) return cell;
    const others = attributes.replace(/\st\s*=\s*["']n["']/, "");
    return `${start}${others} t="str"${between}${number.padStart(count, "0")}`;
  });
}
