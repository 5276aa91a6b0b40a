import type { DataEntry } from "../entries/DataEntry";
import { compareDataKeys, rowsAround } from "../entries/dataKeys";
import { withoutNoise } from "../numbers/decimals";
import { cutTitle } from "../text/longest";
import { removeKeyIndices } from "../text/strings";
import { isBlank } from "../values/isEmpty";
import { asShown } from "./asShown";
import type { DerivingForm } from "./Derived";

/** A document, open or not. */
type Expanded = Pick<DerivingForm, "inputs" | "template">;

interface Options {
  /** A name without a value makes the whole text useless. */
  requireAll?: boolean;
  /** The text finds documents by what they hold: its numbers keep all their digits. */
  isKey?: boolean;
  /** The row that the text is for, as "rows.2.". */
  rowPath?: string;
}

/** {name}, {name}[, ] for all its values with what stands between them, {name}+ for the first and a count. */
const PLACEHOLDER = /\{([^{}]*)\}(?:\[([^\]]*)\]|(\+))?/g;
/** Letters that values bring into a text. A template can name a long value a thousand times. */
const MOST_LETTERS = 1_000_000;

/** What a document is called; nothing where its template doesn't say. */
export function titleOf(form: Expanded): string {
  const { titleTpl } = form.template;
  return cutTitle((titleTpl && applyTpl(form, titleTpl)) || "");
}

/**
 * Puts the document's values into a text: a title, the key of a link, the content of a label.
 * False when a required value is missing.
 */
export function applyTpl(form: Expanded, text: string, options: Options = {}): string | false {
  let isMissing = false;
  let lettersLeft = MOST_LETTERS;
  const expanded = text.replace(PLACEHOLDER, (whole, name: string, separator?: string, counted?: string) => {
    if (name.startsWith("_")) return whole;
    if (lettersLeft <= 0) return "";
    const stored = valuesOf(form, name, options.rowPath);
    const values = options.isKey ? stored : asShown(stored, name, form.template);
    isMissing ||= values.length === 0;
    const others = values.length - 1;
    const single = counted && others > 0 ? `${values[0]}(+${others})` : String(values[0] ?? "");
    const text = separator === undefined ? single : values.join(separator);
    lettersLeft -= text.length;
    return text;
  });
  return isMissing && options.requireAll ? false : expanded;
}

/** The values that a name has for the row, in the order of the rows; of a name outside of all rows, its one value. */
function valuesOf({ inputs }: Expanded, name: string, rowPath: string | undefined): unknown[] {
  const input = inputs.valuesOf(name);
  const entries = "records" in input ? inRow(name, input.records, rowPath) : [{ k: name, v: input.value }];
  return entries
    .filter(({ v }) => !isBlank(v))
    .toSorted((one, other) => compareDataKeys(one.k, other.k))
    .map(({ v }) => withoutNoise(v));
}

/** Names from other parts of the form have no value in this row, unless there is only one to choose from. */
function inRow(name: string, records: readonly DataEntry[], rowPath = ""): readonly DataEntry[] {
  const path = pathFor(name, rowPath);
  if (path === undefined && records.length === 1) return records;
  return records.filter(({ k }) => k.startsWith(path ?? rowPath));
}

/** The innermost of the rows around that has a value of this name: a row within another one sees that one's values. */
function pathFor(name: string, rowPath: string): string | undefined {
  return rowsAround(rowPath).findLast((path) => name.startsWith(removeKeyIndices(path)));
}
