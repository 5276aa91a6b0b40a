import { clock } from "../../base/dates/clock";
import { Delay } from "../../base/dates/Delay";
import {
  DATE_FORMAT,
  endOfDay,
  isSameDay,
  parseTypedDate,
  readDate,
  readDayLimit,
  startOfDay,
} from "../../base/dates/dates";
import { formatDate } from "../../base/dates/formatDate";
import { viewState } from "../../base/page/viewState";
import { isBlank } from "../../base/values/isEmpty";
import { valueOfType } from "../../base/values/valueOfType";
import { optional, registerType, settings } from "../Component";
import type { Icon } from "../icons";
import { Calendar } from "./dates/Calendar";
import { isMobile, KEYBOARD_TIME } from "./device";
import { PickerField } from "./PickerField";

/** A date, a text that reads as one, or a number of days from today. */
export type DateLimit = Date | string | number;

const dateSettings = {
  format: DATE_FORMAT,
  /** Formats that are read, too, tried in this order; the usual ones when not given. */
  altFormats: optional<readonly string[]>(),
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
  /** Days that were allowed when they were entered, maybe on another day or elsewhere, with the limits that held then. */
  readonly #allowed = new Map<number, string>();
  readonly #arrival = new Delay();

  override init(): void {
    const saved = this.stateId ? viewState.load<{ value?: string }>(this.stateId)?.value : undefined;
    if (saved !== undefined) this.set({ value: saved });
    super.init();
    // What comes with its own text was refused.
    const wasRefused = this.typedText && this.typedText === this.valueToRaw(this.date);
    if (this.date && !wasRefused) this.#allow(this.date);
    if (this.stateId)
      this.on("change", (_, value) =>
        viewState.save(this.stateId as string, { value: this.valueToRaw(value) }),
      );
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

  /** A document's day that is refused today stays so, although the document only says that it was entered. */
  override get openText(): string | undefined {
    const isRefused = [this.minValue, this.maxValue].some(countsFromToday) && this.refusalOf(this.value);
    return super.openText ?? (this.dataKey && isRefused ? this.valueToRaw(this.value) : undefined);
  }

  override refusalOf(value: unknown): string | undefined {
    const date = readDate(value);
    return super.refusalOf(value) ?? (date && this.#refusalOfDay(date));
  }

  #refusalOfDay(date: Date): string | undefined {
    const day = startOfDay(date);
    const isAllowed = this.#wasAllowed(date);
    const [earliest, latest] = [this.minValue, this.maxValue].map((limit) =>
      isAllowed && countsFromToday(limit) ? undefined : this.getValidationDate(limit),
    );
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

  /** On phones, the calendar opens in what the keyboard leaves of the page: moved later, it would go away under the finger. */
  override onTriggerClick(): void {
    if (isMobile && this.isTypable && !this.hasFocus) {
      this.focus();
      this.#arrival.start(() => this.hasFocus && this.expand(), KEYBOARD_TIME);
    } else super.onTriggerClick();
  }

  override expand(): void {
    if (!this.canExpand) return;
    this.makeRoom();
    this.calendar = new Calendar(this.date ?? startOfDay(new Date(clock.now())));
    super.expand();
  }

  override get isPickerUsed(): boolean {
    return this.calendar?.isMoved ?? false;
  }

  protected override pickerKey(event: KeyboardEvent): boolean {
    const { calendar } = this;
    const isTyped = this.typedText !== undefined; // that counts, and not the day at which the calendar stands
    const days = isTyped ? 0 : { ArrowUp: -7, ArrowDown: 7, ArrowLeft: -1, ArrowRight: 1 }[event.key];
    const months = { PageUp: -1, PageDown: 1 }[event.key];
    if (!calendar || !(days || months || event.key === "Enter")) return super.pickerKey(event);
    if (days) calendar.moveDays(days);
    else if (months) calendar.moveMonths(months);
    else if (!isTyped && calendar.isMoved) this.pick(calendar.active);
    else this.collapse();
    return false;
  }

  protected override readPasted(text: string): unknown {
    return readDate(text) ?? this.#parse(text);
  }

  protected override valueChanged(): void {
    if (this.date && !this.refusalOf(this.date)) this.#allow(this.date);
  }

  protected override readValue(given: unknown): unknown {
    return readDate(given) ?? readDate(valueOfType(given, "date", this)) ?? null;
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

  /** The limits that a form opens with held before, too. */
  protected override write(name: string, value: unknown): void {
    const date = name === "minValue" || name === "maxValue" ? this.date : undefined;
    const wasAllowed = date && this.#wasAllowed(date);
    super.write(name, value);
    if (wasAllowed && this.inherited("isOpening")) this.#allow(date);
  }

  get #limits(): string {
    return `${this.minValue} ${this.maxValue}`;
  }

  #wasAllowed(date: Date): boolean {
    return this.#allowed.get(+startOfDay(date)) === this.#limits;
  }

  #allow(date: Date): void {
    this.#allowed.set(+startOfDay(date), this.#limits);
  }

  #parse(text: string): Date | undefined {
    return parseTypedDate(text, this.format, this.altFormats);
  }
}

function countsFromToday(limit: DateLimit | null | undefined): boolean {
  return !(limit instanceof Date) && !isBlank(limit) && !Number.isNaN(Number(limit));
}

registerType("datefield", DateField);

declare module "../components/types" {
  interface ComponentTypes {
    datefield: typeof DateField;
  }
}
