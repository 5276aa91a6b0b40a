import { withoutNoise } from "../../base/numbers/decimals";
import { shownText } from "../../base/numbers/numberFormat";
import { WRONG_FORM } from "../../base/text/compilePattern";
import { patternTest } from "../../base/text/patternTest";
import { inOneLine } from "../../base/text/strings";
import { type ValidationType, validationTypes } from "../../base/text/validationTypes";
import { optional, registerType, settings } from "../Component";
import { BaseField } from "./BaseField";

const textSettings = {
  multiline: false,
  /** As wide as its text, where nothing else gives it a width; between these limits, in pixels. */
  grow: false,
  growMin: 30,
  growMax: 800,
  inputType: "text" as "text" | "password" | "email" | "tel" | "url" | "search",
  /** The keyboard that a phone shows; by the kind of text when not given. */
  inputMode: optional<"text" | "decimal" | "numeric" | "email" | "tel" | "url" | "search" | "none">(),
  /** False switches a phone's automatic capitals off. */
  enableAutocapitalize: optional<boolean>(),
  autoComplete: "off",
  /** False: the value is only picked, not typed. */
  editable: true,
  selectOnFocus: false,
  /** The value is the mask of a stored secret: the first thing typed takes its whole place. */
  holdsMask: false,

  minLength: 0,
  maxLength: optional<number>(),
  /** A pattern that the text must match. Text that is no pattern counts as none. */
  regex: optional<string | RegExp>(),
  regexText: optional<string>(),
  /** The name of a kind of text: "email", "url", "alpha", "alphanum" or "location". */
  vtype: optional<string>(),
  vtypeText: optional<string>(),
  /** The characters that can be typed; others are ignored. */
  maskRe: optional<RegExp>(),
};

/** One line of text. */
export class TextField extends settings(textSettings, BaseField) {
  /** Whether the user may type into it now. */
  get isTypable(): boolean {
    return this.editable && !this.isReadOnly;
  }

  /** Whether its text is the name of something: what is typed replaces it as a whole. */
  get holdsName(): boolean {
    return false;
  }

  get growsInWidth(): boolean {
    return this.grow && !this.multiline && !this.width;
  }

  /** What a field that grows in width makes room for. */
  get widestText(): string {
    return this.text;
  }

  override enterText(text: string): void {
    const isUntouched = this.holdsMask && this.text === this.originalValue;
    super.enterText(isUntouched ? typedInto(this.text, text) : text);
  }

  /** Whether a character may be typed. */
  accepts(character: string): boolean {
    const mask = this.maskRe ?? this.#validationType?.keys;
    return !mask || mask.test(character);
  }

  override refusalOf(value: unknown): string | undefined {
    for (const text of this.textsToCheck(value)) {
      const error = this.#lengthError(text) ?? this.#patternError(text) ?? this.#typeError(text);
      if (error) return error;
    }
    return undefined;
  }

  /** What is typed for a value. Each text has to be right by itself. */
  protected textsToCheck(value: unknown): readonly string[] {
    return [this.valueToRaw(value)];
  }

  /** A formula can give a number, which stays one. */
  protected override readValue(given: unknown): unknown {
    return typeof given === "number" ? withoutNoise(given) : String(given ?? "");
  }

  protected override rawToValue(text: string): unknown {
    return this.#withoutBlanks(text);
  }

  protected override readPasted(text: string): unknown {
    return this.#withoutBlanks(text);
  }

  /** As an input shows it, and hands it back: line breaks are plain; in a single line, blanks part what they parted. */
  protected override valueToRaw(value: unknown): string {
    const text = shownText(value);
    return this.multiline
      ? text.replace(/\r\n?/g, "\n")
      : inOneLine(text.replace(/(^|[^\r\n])[\r\n]+$/, "$1"));
  }

  #withoutBlanks(text: string): string {
    return this.#validationType?.isTrimmed ? text.trim() : text;
  }

  get #validationType(): ValidationType | undefined {
    return this.vtype ? validationTypes[this.vtype] : undefined;
  }

  #lengthError(text: string): string | undefined {
    if (text.length < this.minLength) return `At least ${this.minLength} characters`;
    if (this.maxLength && text.length > this.maxLength) return `At most ${this.maxLength} characters`;
    return undefined;
  }

  #patternError(text: string): string | undefined {
    const matches = this.regex && testOf(this.regex);
    if (!matches || matches(text)) return undefined;
    const { emptyText, regexText } = this;
    const isExample = emptyText && matches(emptyText);
    return regexText ?? (isExample ? `${WRONG_FORM}\nAn example: ${emptyText}` : WRONG_FORM);
  }

  #typeError(text: string): string | undefined {
    const type = this.#validationType;
    return !type || type.isValid(text) ? undefined : (this.vtypeText ?? type.text);
  }
}

/** Looks like one line of text, for searching while typing. */
class SearchField extends settings(
  { checkChangeBuffer: 700, clearable: true, enableAutocapitalize: false, inputType: "search" as const },
  TextField,
) {}

/** What was typed into a text; nothing when a part of it was deleted. */
function typedInto(before: string, after: string): string {
  const room = Math.min(before.length, after.length);
  let start = 0;
  while (start < room && before[start] === after[start]) start += 1;
  let end = 0;
  while (end < room - start && before.at(-1 - end) === after.at(-1 - end)) end += 1;
  return after.slice(start, after.length - end);
}

const tests = new Map<string, ReturnType<typeof patternTest>>();

function testOf(pattern: string | RegExp): ReturnType<typeof patternTest> {
  if (pattern instanceof RegExp) return (text) => text.search(pattern) >= 0;
  if (!tests.has(pattern)) tests.set(pattern, patternTest(pattern));
  return tests.get(pattern);
}

registerType("field", BaseField);
registerType("textfield", TextField);
registerType("searchfield", SearchField);

declare module "../components/types" {
  interface ComponentTypes {
    textfield: typeof TextField;
    searchfield: typeof SearchField;
  }
}
