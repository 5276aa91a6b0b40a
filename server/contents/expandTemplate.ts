import { asShown } from "../../src/base/calculation/asShown.ts";
import { withConvertedChoices } from "../../src/base/calculation/convertedChoices.ts";
import { repeatedValues } from "../../src/base/calculation/repeatedValues.ts";
import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { compareDataKeys } from "../../src/base/entries/dataKeys.ts";
import { firstValues } from "../../src/base/entries/firstContents.ts";
import { withoutNoise } from "../../src/base/numbers/decimals.ts";
import { namesOrValues } from "../../src/base/templates/namesOrValues.ts";
import { cutTitle } from "../../src/base/text/longest.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { groupBy } from "../../src/base/values/groupBy.ts";
import { isEmpty } from "../../src/base/values/isEmpty.ts";
import { valueOfType } from "../../src/base/values/valueOfType.ts";
import type { Template } from "../templates/Template.ts";

/** Repeated keys multiply: four of them with a hundred rows would give a hundred million texts. */
const MOST_TEXTS = 10_000;
/** Letters that values bring into a pattern. A template can name a long value a thousand times. */
const MOST_LETTERS = 1_000_000;

/** {key}, {key}[, ] for all its values with what stands between them, {key}+ for the first and a count. */
const PLACEHOLDER = /\{([^{}]+)\}(?:\[([^\]]{0,99})\]|(\+))?/g;

/** Every text that a pattern such as "{order}-{items.style}" gives for a document: one for each value of a repeated key. */
export function expandTemplate(pattern: string, data: DataEntry[]): string[] {
  const valuesOf = valuesByKey(data);
  let count = 1;
  // The values of the last key take turns the fastest.
  const choices = keysOf(pattern)
    .reverse()
    .map((key) => {
      const values = [...new Set(valuesOf(key).map((value) => String(value ?? "")))].filter(Boolean);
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

/** The title of a document that no device has opened yet. */
export function titleOf(template: Template, data: DataEntry[]): string {
  const { titleTpl = "", name } = template;
  return cutTitle(fillPattern(titleTpl, data, template).trim() || name);
}

/** Puts a document's values into a pattern, as devices do for its title. */
export function fillPattern(pattern: string, data: DataEntry[], template: Template): string {
  const present = withConvertedChoices(template.keyMap)(data);
  const shown = [...present, ...repeatedValues(present, template)];
  const valuesOf = valuesByKey(shown.filter(({ v }) => !isEmpty(v)));
  const fields = new Map(template.keyMap.map((row) => [row.key, row]));
  let lettersLeft = MOST_LETTERS;
  return pattern.replace(PLACEHOLDER, (_, key: string, separator?: string, counted?: string) => {
    if (lettersLeft <= 0) return "";
    const read = valuesOf(key).flatMap(
      (value) => valueOfType(value, fields.get(key)?.type, fields.get(key)) ?? [],
    );
    const values = asShown(read, key, template);
    const first = String(values[0] ?? "");
    const single = counted && values.length > 1 ? `${first}(+${values.length - 1})` : first;
    const text = separator === undefined ? single : values.join(separator);
    lettersLeft -= text.length;
    return text;
  });
}

/** The data keys that a pattern reads. */
export function keysOf(pattern: string): string[] {
  return [...new Set([...pattern.matchAll(/\{([^{}]+)\}/g)].map(([, key]) => key))];
}

/** Returns the values of a key, in the order of the rows. */
function valuesByKey(data: DataEntry[]): (key: string) => unknown[] {
  const entries = groupBy(firstValues(data), ({ k }) => removeKeyIndices(k));
  const inOrder = (key: string) =>
    namesOrValues(key, (name) => entries.get(name) ?? []).toSorted((one, other) =>
      compareDataKeys(one.k, other.k),
    );
  return (key) => inOrder(key).map(({ v }) => withoutNoise(v));
}
