import { unzipSync, zipSync } from "fflate";
import { readSheet } from "read-excel-file/node";
import { roundTo, withoutNoise } from "../../src/base/numbers/decimals.ts";
import { isBlank } from "../../src/base/values/isEmpty.ts";
import { Refusal } from "../base/Refusal.ts";
import { attributeOf } from "./attributeOf.ts";
import { withLeadingZeros } from "./leadingZeros.ts";
import { formatsByStyle, placesShownBy } from "./numberFormats.ts";
import { MOST_LINES, type Table, TOO_LARGE } from "./readLines.ts";
import { sheetsIn } from "./sheetsIn.ts";

const MOST_CELLS = 1_000_000;
/** So many of the other sheets are named. */
const MOST_NAMES = 20;
const MOST_UNPACKED = 200 * 2 ** 20;
/** So many decimals fit in a cell that has no format. */
const MOST_SHOWN = 9;

const place = /\sr\s*=\s*["']([A-Z]*)(\d+)/;
const everyPlace = new RegExp(place, "g");
const rowOrCell = /(<(?:[^\s<>/:]+:)?(row|c))(?=[\s/>])([^<>]*)/g;
const errorCell = /(<(?:[^\s<>/:]+:)?c\s(?:[^<>]*\s)?t\s*=\s*["'])e(?=["'])/g;
const cellWithoutPlace = /<(?:[^\s<>/:]+:)?c(?=[\s/>])(?![^<>]*\sr\s*=)/;
const aCell = /<(?:[^\s<>/:]+:)?c[\s>]/;
/** Spreadsheet programs keep those that have a colour or a frame. */
const emptyCell = /<((?:[^\s<>/:]+:)?c)\s[^<>]*(?:\/>|><\/\1>)/g;
const emptyRow = /<((?:[^\s<>/:]+:)?row)\s[^<>]*(?:\/>|>\s*<\/\1>)/g;
const numberWithDecimals =
  /<(?:[^\s<>/:]+:)?c(\s[^<>]*)>(?:<[^<>]*\/>|<[^<>]*>[^<]*<\/[^<>]*>)?<(?:[^\s<>/:]+:)?v>-?\d*\.(\d+)/g;
const mergedCells = /<(?:[^\s<>/:]+:)?mergeCell\s[^<>]*\bref\s*=\s*["']([A-Z]+)(\d+):[A-Z]+(\d+)/g;

/** Merged cells of one column, from their first line to the last, counted from 0. */
type Merged = [column: number, from: number, to: number];

/** The cells of a workbook's first visible sheet that holds something. */
export async function readWorkbook(bytes: Buffer): Promise<Table> {
  const { workbook, sheets, texts, formats } = readableWorkbook(bytes);
  const [sheet, ...others] = sheets.filter(({ path }) => texts.has(path));
  if (!sheet) return { rows: [] };
  const text = texts.get(sheet.path) ?? "";
  const cells = withShownPlaces(await readSheet(workbook, sheet.number), text, formats);
  const rows = withMerged(cells, mergedIn(text));
  const names = others.slice(0, MOST_NAMES).map(({ name }) => `"${name}"`);
  const first = `Only the first sheet, "${sheet.name}", was read.`;
  const note = `${first} To import another one, move it to the front: ${names.join(", ")}`;
  return { rows, notes: names.length ? [note] : [] };
}

/** Notes of the numbers that the sheet shows rounded how many decimals one sees. */
function withShownPlaces(
  rows: unknown[][],
  sheet: string,
  formats: ReadonlyMap<string, string>,
): unknown[][] {
  const placesByStyle = new Map(Array.from(formats, ([style, code]) => [style, placesShownBy(code)]));
  for (const [, attributes, digits] of sheet.matchAll(numberWithDecimals)) {
    const places = placesByStyle.get(attributeOf(attributes, "s") ?? "0");
    const shown = places ?? MOST_SHOWN;
    if (digits.length <= shown) continue;
    const [, letters, line] = place.exec(attributes) ?? [];
    const cells = rows[Number(line) - 1] ?? [];
    const column = columnNumber(letters) - 1;
    const value = cells[column];
    if (typeof value !== "number") continue; // a date
    // Any field with decimals holds a third as well as it can.
    if (roundTo(value, shown) !== withoutNoise(value)) cells[column] = { value, places: places ?? 1 };
  }
  return rows;
}

/** Of merged cells, only the first one holds their value: it counts for each line that says something else, too. */
function withMerged(rows: unknown[][], merged: readonly Merged[]): unknown[][] {
  const areFilled = rows.map((cells) => !cells.every(isBlank));
  for (const [column, from, to] of merged)
    for (let line = from + 1; line <= to && line < rows.length; line++)
      if (areFilled[line]) rows[line][column] = rows[from][column];
  return rows;
}

function mergedIn(sheet: string): Merged[] {
  const merged = Array.from(
    sheet.matchAll(mergedCells),
    ([, letters, from, to]): Merged => [columnNumber(letters) - 1, Number(from) - 1, Number(to) - 1],
  );
  return merged.filter(([, from]) => from > 0); // the header names columns, not documents
}

/**
 * Refuses what is too large: two cells in opposite corners make a sheet of seventeen thousand million. Says some things
 * as the library understands them.
 */
function readableWorkbook(bytes: Buffer) {
  let unpacked = 0;
  const parts = unzipSync(bytes, {
    filter({ name, originalSize }) {
      unpacked += originalSize;
      if (unpacked > MOST_UNPACKED) throw new Refusal(400, TOO_LARGE);
      return (
        /^xl\/(?:workbook\.xml|styles\.xml|_rels\/workbook\.xml\.rels)$/.test(name) ||
        (name.startsWith("xl/worksheets/") && name.endsWith(".xml"))
      );
    },
  });
  const textOf = (name: string) => Buffer.from(parts[name] ?? []).toString();
  const sheets = sheetsIn(textOf("xl/workbook.xml"), textOf("xl/_rels/workbook.xml.rels"));
  /** The sheets that hold something, by their parts. */
  const texts = new Map<string, string>();
  const changed: Record<string, Uint8Array> = {};
  const { "xl/styles.xml": styles = new Uint8Array(), ...others } = parts;
  const formats = formatsByStyle(Buffer.from(styles).toString("latin1"));
  for (const [name, part] of Object.entries(others)) {
    const text = Buffer.from(part).toString("latin1");
    const isSheet = name.startsWith("xl/worksheets/");
    const readable = isSheet ? readableSheet(text, formats) : withFirstDay(text);
    if (isSheet && aCell.test(readable)) texts.set(name, readable);
    if (readable !== text) changed[name] = Buffer.from(readable, "latin1");
  }
  const workbook = Object.keys(changed).length
    ? Buffer.from(zipSync({ ...unzipSync(bytes), ...changed }, { level: 0 }))
    : bytes;
  return { workbook, sheets, texts, formats };
}

/** Some programs write "true" where others write 1. The dates would be four years off. */
function withFirstDay(workbook: string): string {
  return workbook.replace(/(?<=\sdate1904\s*=\s*["'])true/, "1");
}

/** The error of a formula becomes a text, which no field takes: else the cell would seem to be empty. */
function readableSheet(sheet: string, formats: ReadonlyMap<string, string>): string {
  const placed = cellWithoutPlace.test(sheet) ? withPlaces(sheet) : sheet;
  const whole = placed.replace(emptyCell, "").replace(emptyRow, "");
  mustBeSmall(whole);
  return withLeadingZeros(whole.replace(errorCell, "$1str"), formats);
}

function mustBeSmall(sheet: string): void {
  let [columns, lines] = [0, 0];
  for (const [, column, line] of sheet.matchAll(everyPlace)) {
    columns = Math.max(columns, columnNumber(column));
    lines = Math.max(lines, Number(line));
  }
  if (lines > MOST_LINES + 1 || lines * columns > MOST_CELLS) throw new Refusal(400, TOO_LARGE);
}

/** Says of each cell where it stands. Some programs leave that out: it is next to the one before it. */
function withPlaces(sheet: string): string {
  let [line, column, cells, copied, whole] = [0, 0, 0, 0, ""];
  for (const { 1: start, 2: kind, 3: attributes, index } of sheet.matchAll(rowOrCell)) {
    const [, letters, digits] = place.exec(attributes) ?? [];
    if (kind === "row") {
      line = digits ? Number(digits) : line + 1;
      column = 0;
      continue;
    }
    if (++cells > MOST_CELLS) throw new Refusal(400, TOO_LARGE);
    column = letters ? columnNumber(letters) : column + 1;
    if (letters) continue;
    const end = index + start.length;
    whole += `${sheet.slice(copied, end)} r="${columnLetters(column)}${line}"`;
    copied = end;
  }
  return whole + sheet.slice(copied);
}

/** "A" is 1, "AA" is 27. */
function columnNumber(letters: string): number {
  return [...letters].reduce((number, letter) => 26 * number + letter.charCodeAt(0) - 64, 0);
}

function columnLetters(number: number): string {
  if (number === 0) return "";
  const last = (number - 1) % 26;
  return columnLetters((number - 1 - last) / 26) + String.fromCharCode(65 + last);
}
