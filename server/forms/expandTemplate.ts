import { removeKeyIndices } from "../../src/base/text/strings.ts";
import type { Template } from "../templates/Template.ts";
import type { DataEntry } from "./Form.ts";

/** Repeated keys multiply: four of them with a hundred rows would give a hundred million texts. */
const MOST_TEXTS = 10_000;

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
  return expandTemplate(titleTpl, data, 1)[0] ?? name;
}

/** The data keys that a pattern reads. */
export function keysOf(pattern: string): string[] {
  return [...new Set([...pattern.matchAll(/\{([^{}]+)\}/g)].map(([, key]) => key))];
}

function valuesOf(data: DataEntry[], key: string): string[] {
  const values = data
    .filter((entry) => removeKeyIndices(entry.k) === key)
    .map((entry) => String(entry.v ?? ""));
  return [...new Set(values)].filter(Boolean);
}
