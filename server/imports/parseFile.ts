import { serialize } from "node:v8";
import { parse } from "csv-parse/sync";
import { unzipSync } from "fflate";
import { readSheet } from "read-excel-file/node";
import { Refusal } from "../http/Refusal.ts";
import { LINES_AT_ONCE, type Lines } from "./readLines.ts";

const MOST_LINES = 100_000;
const MOST_COLUMNS = 10_000;
const MOST_CELLS = 1_000_000;
const MOST_UNPACKED = 200 * 2 ** 20;
const tooLarge = "The file is too large: it may have 100,000 lines, 10,000 columns and a million cells.";

/** Runs in a process of its own. */
export async function run(bytes: Uint8Array): Promise<Lines> {
  try {
    const [header = [], ...lines] = await readCells(Buffer.from(bytes));
    if (lines.length > MOST_LINES || header.length > MOST_COLUMNS) throw new Refusal(400, tooLarge);
    const portions = Array.from({ length: Math.ceil(lines.length / LINES_AT_ONCE) }, (_, index) => {
      const portion = lines.slice(index * LINES_AT_ONCE, (index + 1) * LINES_AT_ONCE);
      return Uint8Array.from(serialize(portion.map((cells) => cells.slice(0, header.length))));
    });
    return { header, portions };
  } catch (error) {
    const reason = error instanceof Error ? error.message : String(error);
    const refusal = error instanceof Refusal ? reason : `The file can't be read: ${reason}`;
    return { header: [], portions: [], refusal };
  }
}

/**
 * The cells of a workbook's first sheet or of a CSV file, line by line. The content shows which it is: browsers on
 * Windows call both "Excel".
 */
async function readCells(bytes: Buffer): Promise<unknown[][]> {
  const start = bytes.toString("hex", 0, 4);
  if (start === "d0cf11e0")
    throw new Refusal(400, "This is a workbook in the old format. Save it as .xlsx or .csv.");
  if (start !== "504b0304") return readCsv(decode(bytes));
  mustBeSmall(bytes);
  return readSheet(bytes);
}

/** Two cells in opposite corners make a sheet of seventeen thousand million. */
function mustBeSmall(bytes: Uint8Array): void {
  let unpacked = 0;
  const sheets = unzipSync(bytes, {
    filter({ name, originalSize }) {
      unpacked += originalSize;
      if (unpacked > MOST_UNPACKED) throw new Refusal(400, tooLarge);
      return name.startsWith("xl/worksheets/") && name.endsWith(".xml");
    },
  });
  for (const sheet of Object.values(sheets)) {
    let [columns, lines] = [0, 0];
    for (const [, column, line] of Buffer.from(sheet)
      .toString("latin1")
      .matchAll(/\sr\s*=\s*["']([A-Z]*)(\d+)/g)) {
      columns = Math.max(columns, columnNumber(column));
      lines = Math.max(lines, Number(line));
    }
    if (lines > MOST_LINES + 1 || lines * columns > MOST_CELLS) throw new Refusal(400, tooLarge);
  }
}

/** "A" is 1, "AA" is 27. */
function columnNumber(letters: string): number {
  return [...letters].reduce((number, letter) => 26 * number + letter.charCodeAt(0) - 64, 0);
}

function readCsv(text: string): string[][] {
  const [head] = text.split("\n", 1);
  const [delimiter] = [",", ";", "\t"].sort((a, b) => head.split(b).length - head.split(a).length);
  // One more line than there may be tells that the file is too large.
  const to = MOST_LINES + 2;
  return parse(text, { delimiter, to, relax_column_count: true, relax_quotes: true, trim: true });
}

/** Spreadsheet programs write UTF-8 only when they are asked to. */
function decode(bytes: Buffer): string {
  try {
    return new TextDecoder("utf-8", { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder(bytes[0] === 0xff ? "utf-16le" : "windows-1252").decode(bytes);
  }
}
