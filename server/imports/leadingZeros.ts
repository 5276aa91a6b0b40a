import { attributeOf } from "./attributeOf.ts";

/** The start of a cell's tag, its attributes, its formula with the start of its value, and that. */
const wholeNumber =
  /(<(?:[^\s<>/:]+:)?c)(\s[^<>]*)(>(?:<[^<>]*\/>|<[^<>]*>[^<]*<\/[^<>]*>)?<(?:[^\s<>/:]+:)?v>)(\d+)(?:\.0+)?(?=<)/g;

/** Makes texts of numbers that are codes such as 00040, as the sheet shows them. */
export function withLeadingZeros(sheet: string, formats: ReadonlyMap<string, string>): string {
  const isCode = (format = "") => /^0{2,}$/.test(format);
  if (![...formats.values()].some(isCode)) return sheet;
  return sheet.replace(wholeNumber, (cell, start, attributes, between, number) => {
    const format = formats.get(attributeOf(attributes, "s") ?? "");
    const isNumber = (attributeOf(attributes, "t") ?? "n") === "n";
    if (!format || !isCode(format) || !isNumber) return cell;
    const others = attributes.replace(/\st\s*=\s*["']n["']/, "");
    return `${start}${others} t="str"${between}${number.padStart(format.length, "0")}`;
  });
}
