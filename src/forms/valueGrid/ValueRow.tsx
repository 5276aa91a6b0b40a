import type { ReactNode } from "react";
import { readDate } from "../../base/dates/dates";
import { formatDate } from "../../base/dates/formatDate";
import { readTime } from "../../base/dates/readTime";
import { formatNumber, formatWith, parseNumber, plainNumber } from "../../base/numbers/numberFormat";
import { plainMarks } from "../../base/numbers/numberLimits";
import type { KeyMapRow } from "../../base/templates/KeyMapRow";
import type { PageComponent } from "../../base/templates/PageComponent";
import { isEmpty } from "../../base/values/isEmpty";
import { CheckMark } from "../../ui/CheckMark";
import type { BaseField } from "../../ui/fields/BaseField";
import { ComboBox } from "../../ui/fields/ComboBox";

export type RangeSide = "from" | "to";

/** What a row starts with: a value, or the two ends of a range. */
export interface DefaultValue extends Partial<Record<"value" | RangeSide, unknown>> {
  key: string;
}

const suffixes = { from: "-From", to: "-To" };

/** One row of a value grid: a field of the template, or one end of a range, with the editor that holds its value. */
export class ValueRow {
  constructor(
    readonly field: KeyMapRow,
    readonly component: PageComponent,
    readonly editor: BaseField,
    readonly side?: RangeSide,
  ) {}

  get key(): string {
    return this.field.key + (this.side ? suffixes[this.side] : "");
  }

  displayName(withKey = false): string {
    const name = this.field.label || this.field.name;
    if (!name) return this.key;
    const sided = this.side ? `${name} ${this.side}` : name;
    return withKey ? `${sided} (${this.key})` : sided;
  }

  /** What has been entered: one value at most, unless the editor takes several. */
  get values(): readonly unknown[] {
    const { editor } = this;
    if (editor instanceof ComboBox) return editor.chosen;
    return isEmpty(editor.value) ? [] : [editor.value];
  }

  /** Whether the editor's list holds a value. */
  isListed(value: unknown): boolean {
    return this.editor instanceof ComboBox && this.editor.findRecordByValue(value) !== undefined;
  }

  startWith(defaults: readonly DefaultValue[]): void {
    const given = defaults
      .filter(({ key }) => key === this.field.key)
      .map((entry) => entry[this.side ?? "value"]);
    const values = given.filter((value) => !isEmpty(value));
    if (values.length) this.editor.setValue(this.editor.get("multiSelect") ? values : values[0]);
  }

  /** Keeps this end of a range from passing the other one. While that is empty, the template's own limit holds. */
  limitBy(other: ValueRow): void {
    const limit = this.side === "from" ? "maxValue" : "minValue";
    this.editor.set({ [limit]: other.values[0] ?? this.editor.initialSettings[limit] });
  }

  /** What the cell shows while it isn't edited. */
  render(): ReactNode {
    const { editor, values } = this;
    if (editor.type === "checkbox")
      return <CheckMark checked={Boolean(editor.value)} label={this.displayName()} />;
    if (editor instanceof ComboBox) return values.map((value) => editor.textOf(value)).join(", ");
    return typeof editor.value === "number" ? this.#numberText(editor.value) : editor.text;
  }

  #numberText(value: number): string {
    const { decimalPrecision } = { ...this.component, ...this.component.editor };
    if (typeof decimalPrecision !== "number") return plainNumber(value);
    return formatNumber(value, formatWith(decimalPrecision));
  }
}

/** A number that was typed, or that a list holds as a text. */
function readNumber(text: string): number | null {
  return parseNumber(text) ?? parseNumber(text, plainMarks) ?? null;
}

/** A value in the form in which documents are searched for it; null for one that its type can't be read from. */
export function formatValue(value: unknown, type: string): string | number | boolean | null {
  if (value === null || value === undefined) return null;
  if (type === "number") return typeof value === "number" ? value : readNumber(String(value));
  if (type === "time") return readTime(value) ?? null;
  if (type !== "date") return typeof value === "number" || typeof value === "boolean" ? value : String(value);
  const date = readDate(value);
  return date ? formatDate(date, "Y-m-d") : null;
}
