import { idOf, type RowOrder } from "./DocumentRows.ts";

/** Samples that stand side by side, and come from one document. */
interface Run {
  document: number;
  start: number;
  count: number;
}

/** The samples of each size that a chart has measured. */
export type SampleRuns = Readonly<Record<string, readonly Run[]>>;

const SAMPLE = /^([^.]+\.\d+\.sizes\.\d+\.measurements\.)(\d+)\._$/s;

/**
 * Where the samples of several documents stand in one size chart: garment 1 of Monday is another one than garment 1 of Tuesday.
 * Each keeps its place when one of the documents gets more.
 */
export class SamplePlaces {
  readonly #runs: Map<string, readonly Run[]>;

  constructor(known: SampleRuns) {
    this.#runs = new Map(Object.entries(known));
  }

  get runs(): SampleRuns {
    return Object.fromEntries(this.#runs);
  }

  /** The keys of one document's values. All rows of a chart measure the same samples. */
  keysFor(document: number, keys: readonly string[], order: RowOrder): string[] {
    const own = new Map<string, Run[]>();
    return keys.map((key) => {
      // Charts in rows need no more: each document has rows of its own.
      const [, path, sample] = SAMPLE.exec(key) ?? [];
      const size = path && order.rowAround(key);
      if (!size) return key;
      const id = idOf(size.row);
      const runs = own.get(id) ?? (this.#runs.get(id) ?? []).filter((run) => run.document === document);
      own.set(id, runs);
      return `${path}${this.#placeOf(Number(sample), { id, document, runs })}._`;
    });
  }

  #placeOf(sample: number, { id, document, runs }: { id: string; document: number; runs: Run[] }): number {
    let left = sample;
    for (const { start, count } of runs) {
      if (left < count) return start + left;
      left -= count;
    }
    const all = this.#runs.get(id) ?? [];
    const last = all.at(-1);
    const run = { document, start: last ? last.start + last.count : 0, count: left + 1 };
    runs.push(run);
    this.#runs.set(id, [...all, run]);
    return run.start + left;
  }
}
