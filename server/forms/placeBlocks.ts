import type { FieldValue } from "../../src/base/templates/fieldValues.ts";
import { blockNames } from "../../src/base/templates/nameEntries.ts";
import type { Template } from "../templates/Template.ts";

/** A value of one sample, size or item in a row of a measurement table. */
interface BlockValue {
  /** The row's list of blocks: "tests.0.samples." */
  path: string;
  /** The same list of all rows. */
  list: string;
  place: number;
  /** What the value is: ".name" or "._". */
  end: string;
}

/**
 * Gives the blocks of measurement tables one place each in all documents that are brought together: the third sample of one
 * can be the first of another, and rows of both can become one.
 */
export function blockPlacer({ keyMap }: Pick<Template, "keyMap">): (values: FieldValue[]) => FieldValue[] {
  const patterns = [...blockNames(keyMap)].map(patternOf);
  /** By list and name. */
  const places = new Map<string, Map<unknown, number>>();

  return (values) => {
    if (patterns.length === 0) return values;
    const blocks = values.map(({ k }) => readKey(k, patterns));
    const names = new Map<string, unknown>();
    blocks.forEach((block, at) => {
      if (block?.end !== ".name") return;
      names.set(block.path + block.place, values[at].v);
      names.set(block.list + block.place, values[at].v); // for rows that leave the names out
    });
    const nameOf = ({ path, list, place }: BlockValue) =>
      names.get(path + place) ?? names.get(list + place) ?? place;
    for (const block of blocks.flatMap((each) => each ?? []).sort((one, other) => one.place - other.place)) {
      const known = places.get(block.list) ?? new Map<unknown, number>();
      places.set(block.list, known);
      if (!known.has(nameOf(block))) known.set(nameOf(block), known.size);
    }
    return values.map((value, at) => {
      const block = blocks[at];
      const place = block && places.get(block.list)?.get(nameOf(block));
      return block ? { ...value, k: `${block.path}${place}${block.end}` } : value;
    });
  };
}

function readKey(key: string, patterns: readonly RegExp[]): BlockValue | undefined {
  for (const pattern of patterns) {
    const [, table = "", row = "", list = "", place = "", end = ""] = pattern.exec(key) ?? [];
    if (end)
      return { path: `${table}.${row}.${list}.`, list: `${table}.${list}.`, place: Number(place), end };
  }
  return undefined;
}

/** Finds the parts of a value's key for "tests.samples.name". */
function patternOf(nameKey: string): RegExp {
  const [list, ...table] = nameKey
    .split(".")
    .slice(0, -1)
    .map((part) => part.replace(/\W/g, "\\$&"))
    .reverse();
  return new RegExp(
    `^(${table.reverse().join("(?:\\.\\d+)?\\.")})\\.(\\d+)\\.(${list})\\.(\\d+)(\\..*)$`,
    "s",
  );
}
