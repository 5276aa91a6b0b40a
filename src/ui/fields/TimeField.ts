import { clock } from "../../base/dates/clock";
import { parseDate } from "../../base/dates/dates";
import { formatDate } from "../../base/dates/formatDate";
import { readTime, STORED_TIME } from "../../base/dates/readTime";
import { optional, registerType, settings } from "../Component";
import type { Icon } from "../icons";
import { ComboBox } from "./ComboBox";
import type { ListItem } from "./lists/items";

const timeSettings = {
  format: STORED_TIME,
  minValue: optional<string | Date>(),
  maxValue: optional<string | Date>(),
  /** Minutes between the times in the list. */
  increment: 15,
  /** An empty field proposes the present time, if that is within its limits. */
  proposesNow: false,
  /** "2:30" must not find "12:30". */
  anyMatch: false,
  triggerGlyph: "clock" as Icon,
};

/** A time of day. Its value is a text such as "09:30", or null. */
class TimeField extends settings(timeSettings, ComboBox) {
  /** The present time, which an empty field shows while it has the focus. It is stored once somebody takes it. */
  get proposal(): string | undefined {
    const isFree = this.typedText === undefined; // what was refused is still to be corrected
    const isWanted = this.proposesNow && isFree && this.isEmpty && !this.isReadOnly && !this.isDisabled;
    const now = formatDate(new Date(clock.now()), STORED_TIME);
    return isWanted && !this.#limitError(now) ? now : undefined;
  }

  override get placeholder(): string | undefined {
    return (this.hasFocus && this.textOf(this.proposal)) || super.placeholder;
  }

  /** What is typed next takes its place. */
  override takeProposal(): void {
    const { proposal, inputElement } = this;
    if (!proposal) return;
    this.propose(proposal);
    if (!inputElement) return;
    inputElement.value = this.text;
    inputElement.select();
  }

  override press(): void {
    this.takeProposal();
    super.press();
  }

  override keyDown(event: KeyboardEvent): boolean {
    const isPassing = this.get("isCustomValue"); // a cell, from which Enter goes on to the next one
    if (event.key === "Enter" && !this.isExpanded && !isPassing) this.takeProposal();
    return super.keyDown(event);
  }

  override get allItems(): readonly ListItem[] {
    const { increment, format, minValue, maxValue } = this;
    const [first, last] = [readTime(minValue) ?? "00:00", readTime(maxValue) ?? "23:59"];
    return timesEvery(increment || 15, format).filter(({ v }) => v >= first && v <= last);
  }

  /** A time between two of the list opens it at the next one. */
  isStart(item: ListItem): boolean {
    const time = this.value ?? this.proposal;
    return typeof time === "string" && (this.itemValue(item) as string) >= time;
  }

  override itemValue(item: ListItem): unknown {
    return Reflect.get(item, "v");
  }

  override textOf(value: unknown): string {
    const time = typeof value === "string" ? parseDate(value, STORED_TIME) : undefined;
    return time ? formatDate(time, this.format) : "";
  }

  override refusalOf(value: unknown): string | undefined {
    return super.refusalOf(value) ?? (typeof value === "string" ? this.#limitError(value) : undefined);
  }

  protected override readValue(given: unknown): unknown {
    return readTime(given, this.format) ?? null;
  }

  protected override rawToValue(text: string): unknown {
    return readTime(text, this.format) ?? null;
  }

  /** A format such as "H" hides the minutes: what is typed back keeps them. */
  protected override readTyped(): unknown {
    return this.isTypedBack ? this.valueTypedOver : super.readTyped();
  }

  protected override textError(text: string): string | undefined {
    return !text.trim() || readTime(text, this.format) ? undefined : "This is no time such as 14:30.";
  }

  #limitError(time: string): string | undefined {
    const [first, last] = [readTime(this.minValue), readTime(this.maxValue)];
    if (first && time < first) return `Not before ${this.textOf(first)}`;
    return last && time > last ? `Not after ${this.textOf(last)}` : undefined;
  }
}

const lists = new Map<string, { t: string; v: string }[]>();

function timesEvery(minutes: number, format: string): { t: string; v: string }[] {
  const id = `${minutes} ${format}`;
  const known = lists.get(id);
  if (known) return known;
  const times = Array.from({ length: Math.ceil(1440 / minutes) }, (_, index) => {
    const time = new Date(2000, 0, 1, 0, index * minutes);
    return { t: formatDate(time, format), v: formatDate(time, STORED_TIME) };
  });
  lists.set(id, times);
  return times;
}

registerType("timefield", TimeField);

declare module "../components/types" {
  interface ComponentTypes {
    timefield: typeof TimeField;
  }
}
