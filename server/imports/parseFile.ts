import { serialize } from "node:v8";
import { parse } from "csv-parse/sync";
import { Refusal } from "../base/Refusal.ts";
import { decode } from "./decode.ts";
import { LINES_AT_ONCE, type Lines, MOST_LINES, type Table, TOO_LARGE } from "./readLines.ts";
import { readWorkbook } from "./readWorkbook.ts";

const MOST_COLUMNS = 10_000;

/** Other quotes are part of a text: they can stand for inches. */
const quotedCell = /(^|[,;\t\n]) *(?:"[^"]*")+/g;
/** With it, spreadsheet programs are told what separates the cells: they don't show it. */
const separatorLine = /^"?sep=(.)"?\r?\n/i;
/** So files keep the zeros of ="00012345" from spreadsheet programs. */
const textFormula = /^="([^"]*)"$/;

/** Runs in another process. */
export async function run(bytes: Uint8Array): Promise<Lines> {
  try {
    const { rows, ...more } = await readTable(Buffer.from(bytes));
    const [header = [], ...lines] = rows;
    if (lines.length > MOST_LINES || header.length > MOST_COLUMNS) throw new Refusal(400, TOO_LARGE);
    const portions = Array.from({ length: Math.ceil(lines.length / LINES_AT_ONCE) }, (_, index) => {
      const portion = lines.slice(index * LINES_AT_ONCE, (index + 1) * LINES_AT_ONCE);
      return Uint8Array.from(serialize(portion.map((cells) => withinWidth(cells, header.length))));
    });
    return { header, portions, ...more };
  } catch (error) {
    const reason = error instanceof Error ? error.message : String(error);
    const refusal = error instanceof Refusal ? reason : `The file can't be read: ${reason}`;
    return { header: [], portions: [], refusal };
  }
}

/** One more cell than the header has tells that a line has too many. */
function withinWidth(cells: unknown[], width: number): unknown[] {
  return [...cells.slice(0, width), ...cells.slice(width).filter(Boolean).slice(0, 1)];
}

/** The content shows whether it is a workbook or a CSV file: browsers on Windows call both "Excel". */
async function readTable(bytes: Buffer): Promise<Table> {
  const start = bytes.toString("hex", 0, 4);
  if (start === "d0cf11e0")
    throw new Refusal(400, "This is a workbook in the old format. Save it as .xlsx or .csv.");
  return start === "504b0304" ? readWorkbook(bytes) : readCsv(bytes);
}

function readCsv(bytes: Buffer): Table {
  const { text: whole, doubtful = [] } = decode(bytes);
  const [firstLine = "", named] = separatorLine.exec(whole) ?? [];
  const text = whole.slice(firstLine.length);
  const [head] = text.replace(quotedCell, "$1").split("\n", 1);
  const [usual] = [",", ";", "\t"].sort((a, b) => head.split(b).length - head.split(a).length);
  const delimiter = named ?? usual;
  // One more line than there may be tells that the file is too large.
  const to = MOST_LINES + 2;
  const rows = parse(text, { delimiter, to, relax_column_count: true, relax_quotes: true, trim: true });
  const shown = rows.map((cells) => cells.map((cell) => cell.replace(textFormula, "$1")));
  return { rows: shown, delimiter, notes: doubtful.length ? [describeLetters(doubtful)] : [] };
}

function describeLetters(words: readonly string[]): string {
  const read = `Special letters were read as in "${words.join('", "')}".`;
  return `${read} If that's wrong, save the file as "CSV UTF-8" or .xlsx.`;
}
