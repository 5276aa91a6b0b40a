import { roundTo } from "./decimals";
import { type NumberMarks, parseNumber, plainNumber } from "./numberFormat";

const point: NumberMarks = { decimal: ".", thousands: "," };
const comma: NumberMarks = { decimal: ",", thousands: "." };

/**
 * Learns from a table which marks its numbers are written with: spreadsheets use the user's own, instruments maybe the
 * other ones. What reads in one way only, as 12.5 does, tells how 1.234 is meant.
 */
export class TableMarks {
  readonly #found = new Set<NumberMarks>();

  learn(texts: Iterable<string>): void {
    for (const text of texts) {
      const marks = marksShownBy(text);
      if (marks) this.#found.add(marks);
    }
  }

  /** Whether some numbers have a decimal point, and some a comma. */
  get areMixed(): boolean {
    return this.#found.size > 1;
  }

  /** The number that a text stands for; several where the table doesn't tell which one is meant. */
  numbersIn(text: string): number[] {
    const marks = this.#found.size === 1 ? [...this.#found] : [point, comma];
    const numbers = marks.map((each) => parseNumber(text, each)).filter((number) => number !== undefined);
    return [...new Set(numbers)];
  }
}

/**
 * Spells the numbers of a table as its user would type them. A mark that is decimal in one of them is so in all. Where
 * nothing tells what 2.385 means, it is no thousands if its column has room for three decimals; elsewhere it is as typed.
 * A 12.000 that surely means 12 becomes that for a column of whole numbers, which takes no other.
 */
export function ownSpelling(table: Iterable<string>): (text: string, places?: number) => string {
  const marks = new TableMarks();
  marks.learn(table);
  return (text, places = 0) => {
    const numbers = marks.numbersIn(text).sort((one, other) => Math.abs(one) - Math.abs(other));
    const isClear = numbers.length === 1 || (numbers.length > 1 && (places >= 3 || marks.areMixed));
    return isClear && (places === 0 || parseNumber(text) !== numbers[0]) ? plainNumber(numbers[0]) : text;
  };
}

/** Reads a pasted number, as `ownSpelling` spells it. Where only whole ones fit, 1.250 is refused: it is never taken for 1. */
export function readPastedNumber(text: string, places: number): number | undefined {
  const number = parseNumber(text);
  if (number === undefined || (places === 0 && canBeThousands(text, number))) return undefined;
  return roundTo(number, places);
}

/** Whether a text such as 1.250 can stand for a thousand, though it was read as a little more than one. */
export function canBeThousands(text: string, read: number): boolean {
  return new TableMarks().numbersIn(text).some((number) => Math.abs(number) > Math.abs(read));
}

/** Asks which number a refused text stands for, as its field would keep it. Begins with a blank, or is empty. */
export function askForNumber(text: string, places = 12): string {
  const numbers = new TableMarks().numbersIn(text);
  if (numbers.every((number) => number === parseNumber(text))) return "";
  return ` Do you mean ${numbers.map((number) => plainNumber(roundTo(number, places))).join(" or ")}?`;
}

function marksShownBy(text: string): NumberMarks | undefined {
  if (!/[.,]/.test(text)) return undefined;
  const [withPoint, withComma] = [point, comma].map((marks) => parseNumber(text, marks));
  // After a leading zero, either is the decimal mark.
  if (withPoint === withComma)
    return withPoint === undefined ? undefined : text.includes(".") ? point : comma;
  if (withPoint === undefined) return comma;
  return withComma === undefined ? point : undefined;
}
