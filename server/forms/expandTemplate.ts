import { withoutNoise } from "../../src/base/numbers/numberFormat.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { isEmpty } from "../../src/base/values/isEmpty.ts";
import type { Template } from "../templates/Template.ts";
import type { DataEntry } from "./Form.ts";

/** Repeated keys multiply: four of them with a hundred rows would give a hundred million texts. */
const MOST_TEXTS = 10_000;

/** {key}, {key}[, ] for all its values with what stands between them, {key}+ for the first and a count. */
const PLACEHOLDER = /\{([^{}]+)\}(?:\[([^\]]*)\]|(\+))?/g;

/** Every text that a pattern such as "{order}-{items.style}" gives for a document: one for each value of a repeated key. */
export function expandTemplate(pattern: string, data: DataEntry[], most = MOST_TEXTS): string[] {
  const choices = keysOf(pattern).map((key) => [key, valuesOf(data, key)] as const);
  let results: Record<string, string>[] = [{}];
  for (const [key, values] of choices)
    results = results
      .slice(0, Math.ceil(most / values.length))
      .flatMap((result) => values.map((value) => ({ ...result, [key]: value })));
  return results.map((values) => pattern.replace(/\{([^{}]+)\}/g, (_, key: string) => values[key]));
}

/** The title of a document that no device has opened yet. */
export function titleOf({ titleTpl = "", name }: Template, data: DataEntry[]): string {
  return fillPattern(titleTpl, data).trim() || name;
}

/** Puts a document's values into a pattern, as devices do for its title. */
export function fillPattern(pattern: string, data: DataEntry[]): string {
  return pattern.replace(PLACEHOLDER, (_, key: string, separator?: string, counted?: string) => {
    const values = data
      .filter(({ k, v }) => removeKeyIndices(k) === key && !isEmpty(v))
      .map(({ v }) => withoutNoise(v));
    if (separator !== undefined) return values.join(separator);
    const first = String(values[0] ?? "");
    return counted && values.length > 1 ? `${first}(+${values.length - 1})` : first;
  });
}

/** The data keys that a pattern reads. */
export function keysOf(pattern: string): string[] {
  return [...new Set([...pattern.matchAll(/\{([^{}]+)\}/g)].map(([, key]) => key))];
}

function valuesOf(data: DataEntry[], key: string): string[] {
  const values = data
    .filter((entry) => removeKeyIndices(entry.k) === key)
    .map((entry) => String(withoutNoise(entry.v) ?? ""));
  return [...new Set(values)].filter(Boolean);
}
