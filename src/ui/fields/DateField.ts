import { clock } from "../../base/dates/clock";
import {
  DATE_FORMAT,
  endOfDay,
  isSameDay,
  parseDate,
  parseTypedDate,
  readDate,
  readDayLimit,
  startOfDay,
  typedDateFormats,
} from "../../base/dates/dates";
import { formatDate } from "../../base/dates/formatDate";
import { viewState } from "../../base/page/viewState";
import { optional, registerType, settings } from "../Component";
import type { Icon } from "../icons";
import { Calendar } from "./dates/Calendar";
import { PickerField } from "./PickerField";

/** A date, a text that reads as one, or a number of days from today. */
export type DateLimit = Date | string | number;

const dateSettings = {
  format: DATE_FORMAT,
  /** Forms that are read, too, tried in this order. */
  altFormats: typedDateFormats,
  minValue: optional<DateLimit | null>(),
  maxValue: optional<DateLimit | null>(),
  /** Patterns of dates, in the field's format, that can't be chosen. */
  disabledDates: optional<readonly string[]>(),
  disabledDatesText: "This day can't be chosen",
  /** Weekdays that can't be chosen; 0 is Sunday. */
  disabledDays: optional<readonly number[]>(),
  disabledDaysText: "This weekday can't be chosen",
  /** The first day of a week; 1 is Monday. */
  startDay: 1,
  showToday: true,
  /** Something ends then: a day without a time means its end, not its beginning. */
  isEnd: false,
  triggerGlyph: "calendar" as Icon,
  matchFieldWidth: false,
  /** Under this id, the device remembers the text. */
  stateId: optional<string>(),
};

/** A day. Its value is a date, or null. */
export class DateField extends settings(dateSettings, PickerField) {
  /** What is shown while the calendar is open. */
  calendar: Calendar | undefined;
  /** Entered on another day, maybe elsewhere: limits that count from today allowed it then. */
  #entered: Date | undefined;

  override init(): void {
    const saved = this.stateId ? viewState.load<{ value?: string }>(this.stateId)?.value : undefined;
    if (saved !== undefined) this.set({ value: saved });
    super.init();
    this.#entered = this.date;
    if (this.stateId) this.on("change", () => viewState.save(this.stateId as string, { value: this.text }));
  }

  get date(): Date | undefined {
    return this.value instanceof Date ? this.value : undefined;
  }

  get earliest(): Date | undefined {
    return this.getValidationDate(this.minValue);
  }

  get latest(): Date | undefined {
    return this.getValidationDate(this.maxValue);
  }

  getValidationDate(limit: unknown): Date | undefined {
    const day = readDayLimit(limit, new Date(clock.now()));
    return day ?? (typeof limit === "string" ? this.#parse(limit) : undefined);
  }

  override refusalOf(value: unknown): string | undefined {
    const date = readDate(value);
    return super.refusalOf(value) ?? (date && this.#refusalOfDay(date));
  }

  #refusalOfDay(date: Date): string | undefined {
    const isEntered = isSameDay(date, this.#entered);
    const [earliest, latest] = [this.minValue, this.maxValue].map((limit) =>
      isEntered && countsFromToday(limit) ? undefined : this.getValidationDate(limit),
    );
    const day = startOfDay(date);
    if (earliest && day < startOfDay(earliest)) return `Not before ${formatDate(earliest, this.format)}`;
    if (latest && day > startOfDay(latest)) return `Not after ${formatDate(latest, this.format)}`;
    if (this.disabledDays?.includes(date.getDay())) return this.disabledDaysText;
    const text = formatDate(date, this.format);
    const isBarred = this.disabledDates?.some((pattern) => new RegExp(`^(?:${pattern})$`).test(text));
    return isBarred ? this.disabledDatesText.replace("%0", text) : undefined;
  }

  /** The user picks a day. */
  pick(date: Date): void {
    if (this.isReadOnly || this.refusalOf(date)) return;
    this.forgetText();
    this.setValue(this.isEnd ? endOfDay(date) : startOfDay(date));
    this.collapse();
    this.fire("select", this.value);
  }

  override expand(): void {
    if (!this.isExpanded) this.calendar = new Calendar(this.date ?? startOfDay(new Date(clock.now())));
    super.expand();
  }

  protected override pickerKey(event: KeyboardEvent): boolean {
    const { calendar } = this;
    const days = { ArrowUp: -7, ArrowDown: 7, ArrowLeft: -1, ArrowRight: 1 }[event.key];
    const months = { PageUp: -1, PageDown: 1 }[event.key];
    if (!calendar || !(days || months || event.key === "Enter")) return super.pickerKey(event);
    if (days) calendar.moveDays(days);
    else if (months) calendar.moveMonths(months);
    else if (this.typedText === undefined && calendar.isMoved) this.pick(calendar.active);
    else this.collapse();
    return false;
  }

  protected override readPasted(text: string): unknown {
    return readDate(text) ?? this.#parse(text);
  }

  protected override readValue(given: unknown): unknown {
    // What only reads as a date today, such as "10", is none that somebody has stored.
    return readDate(given) ?? (typeof given === "string" ? (parseDate(given, this.format) ?? null) : null);
  }

  protected override valueToRaw(value: unknown): string {
    return value instanceof Date ? formatDate(value, this.format) : "";
  }

  protected override rawToValue(text: string): unknown {
    const date = this.#parse(text);
    if (!date) return null;
    const showsTime = /[GHgh]/.test(this.format);
    if (showsTime && /\d:\d\d/.test(text)) return date;
    // The same day, typed anew, keeps its time.
    const former = readDate(this.valueTypedOver);
    if (isSameDay(date, former)) return former;
    return this.isEnd ? endOfDay(date) : date;
  }

  protected override textError(text: string): string | undefined {
    if (!text.trim() || this.#parse(text)) return undefined;
    return `This is no date such as ${formatDate(new Date(clock.now()), this.format)}.`;
  }

  #parse(text: string): Date | undefined {
    return parseTypedDate(text, this.format, this.altFormats);
  }
}

function countsFromToday(limit: DateLimit | null | undefined): boolean {
  return !(limit instanceof Date) && !Number.isNaN(Number(limit));
}

registerType("datefield", DateField);

declare module "../components/types" {
  interface ComponentTypes {
    datefield: typeof DateField;
  }
}
