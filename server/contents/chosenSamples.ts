import type { DataEntry } from "../../src/base/entries/DataEntry.ts";

const COUNT = "-sampleCount";
/** What belongs to one size of a size chart, in any of its rows. */
const IN_SIZE = /^(.*)\.\d+\.sizes\.(\d+)\./s;

/**
 * A size chart stores how many samples all its sizes have together. Its user chooses those of one size, whoever adds
 * others: this is what two states of a chart can be compared by.
 */
export function withSamplesOfOneSize(data: DataEntry[]): DataEntry[] {
  return withCounts(data, (all, sizes) => all / sizes);
}

export function withSamplesOfAllSizes(data: DataEntry[]): DataEntry[] {
  return withCounts(data, (each, sizes) => Math.round(each * sizes));
}

function withCounts(data: DataEntry[], count: (before: number, sizes: number) => number): DataEntry[] {
  const sizes = new Map(data.flatMap(({ k }) => (k.endsWith(COUNT) ? [[k.slice(0, -COUNT.length), 0]] : [])));
  if (!sizes.size) return data;
  for (const { k } of data) {
    const [, chart, place] = IN_SIZE.exec(k) ?? [];
    const before = sizes.get(chart);
    if (before !== undefined) sizes.set(chart, Math.max(before, Number(place) + 1));
  }
  return data.map((entry) => {
    const { k, v } = entry;
    const ownSizes = k.endsWith(COUNT) ? sizes.get(k.slice(0, -COUNT.length)) : 0;
    return ownSizes && typeof v === "number" ? { k, v: count(v, ownSizes) } : entry;
  });
}
