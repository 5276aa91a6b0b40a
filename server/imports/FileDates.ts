import { dateSpelling, dayFirst, monthFirst } from "../../src/base/dates/dateSpelling.ts";
import { DATE_FORMAT, parseDate, parseTypedDate } from "../../src/base/dates/dates.ts";
import { formatDate } from "../../src/base/dates/formatDate.ts";
import { Refusal } from "../base/Refusal.ts";

/** Dates that mean the same day to everybody, besides the usual one. */
const clearFormats = ["c", "j.n.Y", "j.n.y", "Y/n/j", "j-M-y", "j-M-Y"];
const inFigures = /^\d\d?[/-]\d\d?[/-]\d+$/;
/** Databases write a day as its midnight, wherever that was. */
const midnight = /[T ]00:00(?::00(?:\.0+)?)?(?:Z|[+-]\d\d:?\d\d)?$/;
const timeOfDay = /,?[T ]\d\d?:\d\d(?::\d\d(?:\.\d+)?)?(?: ?[AP]M)?$/i;

/**
 * Reads the dates of a file. One such as 13/04/2026 tells how 03/04/2026 is meant in all of it; where there is none, they are
 * as the field shows them, or else as the user writes them.
 */
export class FileDates {
  readonly #figures = new Set<string>();
  #spell: ((text: string) => string) | undefined;

  constructor(
    /** Whether the user writes the day before the month, as far as that is known. */
    readonly isDayFirst?: boolean,
  ) {}

  /** All dates are to be shown before any is read. */
  learn(texts: Iterable<string>): void {
    for (const text of texts) {
      const day = withoutTime(text);
      if (inFigures.test(day)) this.#figures.add(day);
    }
  }

  /** The day in a text as it is stored. */
  dayIn(text: string, format = DATE_FORMAT): string | undefined {
    this.#spell ??= spellingShownBy([...this.#figures]);
    const day = this.#spell(withoutTime(text));
    const date = parseTypedDate(day, format, []) ?? parseTypedDate(day, DATE_FORMAT, clearFormats);
    return date ? formatDate(date, "Y-m-d") : this.#dayInFigures(day);
  }

  #dayInFigures(text: string): string | undefined {
    const [first, second] = [dayFirst, monthFirst].map((formats) => parseDate(text, ...formats));
    if (!first || !second) return undefined;
    if (this.isDayFirst === undefined && +first !== +second) {
      const days = [first, second].map((date) => formatDate(date, DATE_FORMAT)).join(" or ");
      throw new Refusal(400, `"${text}" can mean ${days}. Save the file as .xlsx to make it clear.`);
    }
    return formatDate(this.isDayFirst ? first : second, "Y-m-d");
  }
}

function withoutTime(text: string): string {
  return text.replace(midnight, "").replace(timeOfDay, "");
}

function spellingShownBy(dates: readonly string[]): (text: string) => string {
  const [ofDayFirst, ofMonthFirst] = [false, true].map((isDayFirst) => dateSpelling(dates, { isDayFirst }));
  return (text) => ofMonthFirst(ofDayFirst(text));
}
