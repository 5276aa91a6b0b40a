import { parse } from "csv-parse/sync";
import { readSheet } from "read-excel-file/node";
import { Refusal } from "../http/Refusal.ts";

/**
 * The cells of a workbook's first sheet or of a CSV file, line by line. The content tells which it is: browsers on
 * Windows call both "Excel".
 */
export async function readLines(bytes: Buffer): Promise<unknown[][]> {
  const start = bytes.toString("hex", 0, 4);
  if (start === "d0cf11e0")
    throw new Refusal(400, "This is a workbook in the old format. Save it as .xlsx or .csv.");
  try {
    return start === "504b0304" ? await readSheet(bytes) : readCsv(decode(bytes));
  } catch (error) {
    throw new Refusal(400, `The file can't be read: ${error instanceof Error ? error.message : error}`);
  }
}

function readCsv(text: string): string[][] {
  const [head] = text.split("\n", 1);
  const [delimiter] = [",", ";", "\t"].sort((a, b) => head.split(b).length - head.split(a).length);
  return parse(text, { delimiter, relax_column_count: true, relax_quotes: true, trim: true });
}

/** Spreadsheet programs write UTF-8 only when they are asked to. */
function decode(bytes: Buffer): string {
  try {
    return new TextDecoder("utf-8", { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder(bytes[0] === 0xff ? "utf-16le" : "windows-1252").decode(bytes);
  }
}
