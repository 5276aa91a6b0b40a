import { asShown } from "../../base/calculation/asShown";
import type { DataEntry } from "../../base/entries/DataEntry";
import { compareDataKeys, rowsAround } from "../../base/entries/dataKeys";
import { withoutNoise } from "../../base/numbers/decimals";
import { namesOrValues } from "../../base/templates/namesOrValues";
import { cutTitle } from "../../base/text/longest";
import { removeKeyIndices } from "../../base/text/strings";
import type { OpenForm } from "./OpenForm";

/** A document, open or not. */
type Expanded = Pick<OpenForm, "inputs"> & { readonly template: Parameters<typeof asShown>[2] };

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

/** What a document is called; nothing where its template doesn't say. */
export function titleOf(form: Expanded & { readonly template: { readonly titleTpl?: string } }): string {
  const { titleTpl } = form.template;
  return cutTitle((titleTpl && applyTpl(form, titleTpl)) || "");
}

/**
 * Puts the document's values into a text: a title, the key of a link, the content of a label.
 * False when a required value is missing.
 */
export function applyTpl(form: Expanded, text: string, options: Options = {}): string | false {
  let isMissing = false;
  const expanded = text.replace(PLACEHOLDER, (whole, name: string, separator?: string, counted?: string) => {
    if (name.startsWith("_")) return whole;
    const stored = valuesOf(form, name, options.rowPath);
    const values = options.isKey ? stored : asShown(stored, name, form.template);
    isMissing ||= values.length === 0;
    if (separator !== undefined) return values.join(separator);
    const others = values.length - 1;
    return counted && others > 0 ? `${values[0]}(+${others})` : String(values[0] ?? "");
  });
  return isMissing && options.requireAll ? false : expanded;
}

/** The values that a name has for the row, in the order of the rows; of a name outside of all rows, its one value. */
function valuesOf({ inputs }: Expanded, name: string, rowPath: string | undefined): unknown[] {
  const entries = namesOrValues(name, (key) => {
    const input = inputs.valuesOf(key);
    const found = "records" in input ? inRow(key, input.records, rowPath) : [{ k: key, v: input.value }];
    return found.filter(({ v }) => v !== null && v !== undefined);
  });
  return entries.toSorted((one, other) => compareDataKeys(one.k, other.k)).map(({ v }) => withoutNoise(v));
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
