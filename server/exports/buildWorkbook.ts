import writeExcelFile, { type Cell } from "write-excel-file/node";
import { roundedText, roundTo, withoutNoise } from "../../src/base/numbers/decimals.ts";
import type { Sheet, Workbook } from "./workbook.ts";

const LONGEST_CELL = 32_767;
const LONGEST_NAME = 31;
/** Spreadsheet programs know no day before 1900, and are one day off in its first two months. */
const FIRST_DAY = "1900-03-01";

/** A spreadsheet file. Texts are stored as texts, so that none of them runs as a formula. */
export async function buildWorkbook({ sheets }: Workbook): Promise<Buffer[]> {
  const names = new Set<string>();
  const bytes = await writeExcelFile(
    sheets.map((sheet) => ({
      sheet: freeName(sheet.name, names),
      stickyRowsCount: 1,
      columns: sheet.columns.map((_, index) => ({ width: widthOf(sheet, index) })),
      data: [
        sheet.columns.map(({ text }): Cell => ({ value: text, fontWeight: "bold" })),
        ...sheet.rows.map((row) => row.map((value, index) => cellOf(value, sheet.columns[index]))),
      ],
    })),
  ).toBuffer();
  return [bytes];
}

function cellOf(value: unknown, { type, places }: Sheet["columns"][number]): Cell {
  if (value === undefined || value === null) return null;
  // A result keeps all its digits, for whoever goes on calculating with it, and reads as on the screen.
  if (typeof value === "number" && places !== undefined && withoutNoise(value) !== roundTo(value, places))
    return { value, type: Number, format: roundedText(0, places) };
  if (typeof value === "number" || typeof value === "boolean") return value;
  const text = typeof value === "string" ? value : JSON.stringify(value);
  const isDay = type === "date" && /^\d{4}-\d\d-\d\d$/.test(text) && !Number.isNaN(Date.parse(text));
  if (isDay && text >= FIRST_DAY) return { value: new Date(text), type: Date, format: "yyyy-mm-dd" };
  const whole = text.length <= LONGEST_CELL ? text : `${text.slice(0, LONGEST_CELL - 1)}…`;
  return { value: whole, type: String };
}

function widthOf({ columns, rows }: Sheet, index: number): number {
  const lengths = rows.slice(0, 100).map((row) => String(row[index] ?? "").length);
  return 2 + Math.min(50, Math.max(8, columns[index].text.length, ...lengths));
}

/** Spreadsheet programs refuse long names, some signs, and a name that is there in another case. */
function freeName(wanted: string, taken: Set<string>): string {
  const base = wanted.replace(/[[\]/\\:*?']/g, " ").trim() || "Sheet";
  for (let count = 1; ; count++) {
    const suffix = count > 1 ? ` ${count}` : "";
    const name = base.slice(0, LONGEST_NAME - suffix.length) + suffix;
    if (taken.has(name.toLowerCase())) continue;
    taken.add(name.toLowerCase());
    return name;
  }
}
