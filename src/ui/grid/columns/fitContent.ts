import { autorun, runInAction } from "mobx";
import type { Entity } from "../../../base/records/Entity";
import type { GridModel } from "../GridModel";
import { soon } from "../soon";
import type { Column } from "./Column";

/** In pixels: a digit, a mark between digits, and anything else, such as a unit. */
const DIGIT_WIDTH = 7.8;
const MARK_WIDTH = 4.7;
const LETTER_WIDTH = 10;
/** The space around a cell's text, and the line beside it. */
const AROUND_TEXT = 22;

/** From now on, columns that may cut no number are as wide as their longest one. Returns a function that ends that. */
export function fitContent<R extends Entity>(grid: GridModel<R>): () => void {
  return autorun(
    () => {
      const fitting = grid.columns.shown.filter(({ settings }) => settings.fitsContent);
      const widths = fitting.map((column) => contentWidthOf(grid, column));
      runInAction(() => {
        for (const [place, column] of fitting.entries()) column.contentWidth = widths[place];
      });
    },
    { scheduler: soon() },
  );
}

function contentWidthOf<R extends Entity>(grid: GridModel<R>, column: Column<R>): number {
  const texts = column.settings.isRowHeader ? lastNumberIn(grid, column) : numbersIn(grid, column);
  const width = texts.reduce((widest, text) => Math.max(widest, textWidth(text)), 0);
  return width && Math.ceil(width + AROUND_TEXT);
}

/** What the last row is called where a column numbers them. */
function lastNumberIn<R extends Entity>({ rows: { records } }: GridModel<R>, column: Column<R>): string[] {
  const last = records.at(-1);
  return last ? [String(records.length), column.textOf(last)] : [];
}

function numbersIn<R extends Entity>(grid: GridModel<R>, column: Column<R>): string[] {
  const numbers = grid.rows.records.filter((record) => typeof column.value(record) === "number");
  const texts = numbers.map((record) => column.textOf(record));
  const summary = column.settings.summaryType && column.drawSummary(grid.summaryOf(column));
  return typeof summary === "string" ? [...texts, summary] : texts;
}

function textWidth(text: string): number {
  let width = 0;
  for (const character of text)
    width += /\d/.test(character) ? DIGIT_WIDTH : /[-.,'/\s]/.test(character) ? MARK_WIDTH : LETTER_WIDTH;
  return width;
}
