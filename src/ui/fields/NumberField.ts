import { roundTo } from "../../base/numbers/decimals";
import {
  marksInDoubt,
  marksOf,
  type NumberMarks,
  parseKeyedNumber,
  parseNumber,
  plainNumber,
  separators,
} from "../../base/numbers/numberFormat";
import { limitError, readLimit } from "../../base/numbers/numberLimits";
import { numberInField } from "../../base/numbers/shownNumbers";
import { askForNumber, canBeThousands, readPastedNumber } from "../../base/numbers/TableMarks";
import { isBlank } from "../../base/values/isEmpty";
import { valueOfType } from "../../base/values/valueOfType";
import { optional, registerType, settings } from "../Component";
import { isIOS, isMobile } from "./device";
import type { FieldButton } from "./FieldButton";
import { TextField } from "./TextField";

const numberSettings = {
  /** How the number is shown while it isn't edited, such as "0,000.00". */
  format: optional<string>(),
  allowDecimals: true,
  /** How many decimal places a typed number keeps. */
  decimalPrecision: 2,
  /** The user's own when not given. */
  decimalSeparator: optional<string>(),
  /** The number is only compared with others, and never stored: it is read as its user writes it, also where that is doubtful. */
  isCompared: false,
  minValue: optional<number>(),
  maxValue: optional<number>(),
  /** False shows buttons that count up and down. */
  hideTrigger: true,
  step: 1,
  /** A phone's keyboard for numbers. An input of the type "number" would keep to itself what it can't read. */
  inputMode: (isMobile ? "decimal" : undefined) as "decimal" | undefined,
};

/** A number. The value changes only by what the user types, never by how it is shown. */
export class NumberField extends settings(numberSettings, TextField) {
  /** Counts up or down, as the buttons do. */
  stepBy(steps: number): void {
    this.flush();
    const next = roundTo(Number(this.value ?? 0) + steps * this.step, 10);
    const [least = next, most = next] = [readLimit(this.minValue), readLimit(this.maxValue)];
    this.setValue(Math.min(Math.max(next, least), most));
  }

  /** What goes to the clipboard from a number that can't be edited: its digits, as they would be typed. */
  copyOf(selected: string): string {
    const { decimal, thousands } = this.#shownMarks;
    const plain = thousands ? selected.replaceAll(thousands, "") : selected;
    return decimal ? plain.replace(decimal, separators.decimal) : plain;
  }

  override get buttons(): readonly FieldButton[] {
    if (this.isReadOnly) return super.buttons;
    return [
      ...super.buttons,
      ...(this.#lacksMinusKey ? [signButton] : []),
      ...(this.hideTrigger ? [] : spinButtons),
    ];
  }

  /** Puts a minus sign before what is typed, or takes it away. A number that was selected is typed over behind it. */
  changeSign(): void {
    const { text, inputElement: input } = this;
    const sign = text.startsWith("-") ? "" : "-";
    const signed = sign + text.replace("-", "");
    if (input && input.selectionStart === 0 && input.selectionEnd === text.length) {
      input.value = signed; // drawn later, it would drop the selection
      input.setSelectionRange(sign.length, signed.length);
    }
    this.enterText(signed);
  }

  override refusalOf(value: unknown): string | undefined {
    return super.refusalOf(value) ?? limitError(value, this);
  }

  protected override readValue(given: unknown): unknown {
    if (isBlank(given)) return null;
    const number = valueOfType(given, "number", { marks: separators });
    return typeof number === "string" || Number.isNaN(Number(number)) ? null : Number(number);
  }

  protected override valueToRaw(value: unknown): string {
    if (typeof value !== "number") return "";
    if (this.format && this.#isFormatted) return numberInField(value, this);
    const shown = this.#isEdited ? value : this.#fixed(value);
    return plainNumber(shown, this.#typedMarks.decimal || ".");
  }

  /** The format's marks aren't typed. */
  protected override textsToCheck(value: unknown): readonly string[] {
    return typeof value === "number" ? [plainNumber(this.#fixed(value))] : [];
  }

  protected override rawToValue(text: string): unknown {
    const number = this.#read(text);
    return number === undefined ? null : this.#fixed(number);
  }

  protected override readPasted(text: string): unknown {
    return readPastedNumber(text, this.#places);
  }

  protected override textError(text: string): string | undefined {
    return text.trim() === "" || this.isTypedBack || this.#read(text) !== undefined
      ? undefined
      : NOT_A_NUMBER + askForNumber(text, this.#places);
  }

  /** The iPhone's keyboard for numbers has digits and the decimal separator only. */
  get #lacksMinusKey(): boolean {
    return isIOS && this.inputMode === "decimal" && this.hasFocus && (readLimit(this.minValue) ?? -1) < 0;
  }

  get #isEdited(): boolean {
    return this.hasFocus && !this.isReadOnly;
  }

  get #isFormatted(): boolean {
    return !isMobile && !this.#isEdited;
  }

  get #typedMarks(): NumberMarks {
    return { ...separators, decimal: this.decimalSeparator ?? separators.decimal };
  }

  get #shownMarks(): NumberMarks {
    return this.format && this.#isFormatted ? marksOf(this.format) : this.#typedMarks;
  }

  /**
   * "1.234" is doubtful with room for three decimals, or where the format's decimal mark is the user's for thousands. Where
   * only whole numbers fit, it is never taken for 1: the user is asked.
   */
  #read(text: string): number | undefined {
    const marks = this.#typedMarks;
    const compared = this.isCompared ? parseNumber(text, marks) : undefined;
    if (compared !== undefined) return compared;
    const isInDoubt = this.#places >= 3 || marksOf(this.format ?? "").decimal === marks.thousands;
    const read = isMobile && this.#places > 0 ? parseKeyedNumber : parseNumber;
    const number = read(text, isInDoubt ? marksInDoubt(text, marks) : marks);
    return number !== undefined && this.#places === 0 && canBeThousands(text, number) ? undefined : number;
  }

  #fixed(value: number): number {
    return roundTo(value, this.#places);
  }

  get #places(): number {
    return this.allowDecimals ? this.decimalPrecision : 0;
  }
}

const NOT_A_NUMBER = "This is no number.";
const signButton: FieldButton = {
  id: "sign",
  glyph: "plus-minus",
  label: "Plus or minus",
  press: (field) => (field as NumberField).changeSign(),
};
const spinButtons: FieldButton[] = [
  { id: "down", glyph: "minus", label: "Less", press: (field) => (field as NumberField).stepBy(-1) },
  { id: "up", glyph: "plus", label: "More", press: (field) => (field as NumberField).stepBy(1) },
];

registerType("numberfield", NumberField);

declare module "../components/types" {
  interface ComponentTypes {
    numberfield: typeof NumberField;
  }
}
