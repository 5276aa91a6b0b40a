import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { compareDataKeys } from "../../src/base/entries/dataKeys.ts";
import { firstValues } from "../../src/base/entries/firstContents.ts";
import { withoutNoise } from "../../src/base/numbers/decimals.ts";
import { namesOrValues } from "../../src/base/templates/namesOrValues.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { groupBy } from "../../src/base/values/groupBy.ts";

/** Repeated keys multiply: four of them with a hundred rows would give a hundred million texts. */
const MOST_TEXTS = 10_000;
/** Letters that values bring into a pattern. A template can name a long value a thousand times. */
const MOST_LETTERS = 1_000_000;

/** Every text that a pattern such as "{order}-{items.style}" gives for a document: one for each value of a repeated key. */
export function expandTemplate(pattern: string, data: DataEntry[]): string[] {
  const entries = groupBy(firstValues(data), ({ k }) => removeKeyIndices(k));
  let count = 1;
  // The values of the last key take turns the fastest.
  const choices = keysOf(pattern)
    .reverse()
    .map((key) => {
      const found = namesOrValues(key, (name) => entries.get(name) ?? []);
      const inOrder = found.toSorted((one, other) => compareDataKeys(one.k, other.k));
      const values = [...new Set(inOrder.map(({ v }) => String(withoutNoise(v) ?? "")))].filter(Boolean);
      const pace = count;
      count *= values.length;
      return [key, { values, pace }] as const;
    });
  const byKey = new Map(choices);
  const texts: string[] = [];
  for (let letters = 0; texts.length < Math.min(count, MOST_TEXTS) && letters < MOST_LETTERS; ) {
    const text = pattern.replace(/\{([^{}]+)\}/g, (_, key: string) => {
      const { values, pace } = byKey.get(key)!;
      return values[Math.floor(texts.length / pace) % values.length];
    });
    letters += text.length;
    texts.push(text);
  }
  return texts;
}

/** The data keys that a pattern reads. */
export function keysOf(pattern: string): string[] {
  return [...new Set([...pattern.matchAll(/\{([^{}]+)\}/g)].map(([, key]) => key))];
}
