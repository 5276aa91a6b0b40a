import type { RowNames } from "../../src/base/entries/rowNames.ts";
import type { FieldValue } from "../../src/base/templates/fieldValues.ts";
import { DocumentRows, idOf, type RowSchema } from "./DocumentRows.ts";

/** Samples that stand side by side, and come from one document. */
interface Run {
  document: number;
  start: number;
  count: number;
}

/** The samples of each size that a chart has measured. */
export type SampleRuns = Readonly<Record<string, readonly Run[]>>;

const SAMPLE = /^(.+\.sizes\.\d+\.measurements\.)(\d+)\._$/s;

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

  /**
   * Values with the samples of each document apart. All rows of a chart measure the same samples.
   * @param documents which one each value comes from
   */
  apart(
    { values, rowNames }: { values: FieldValue[]; rowNames: RowNames },
    documents: readonly number[],
    schema: RowSchema,
  ): FieldValue[] {
    if (!values.some(({ k }) => SAMPLE.test(k))) return values;
    const rows = new DocumentRows({ data: values, files: [], rowNames }, schema);
    const own = new Map<string, Run[]>();
    return values.map((value, index) => {
      const [, path, sample] = SAMPLE.exec(value.k) ?? [];
      const size = path && rows.rowAround(value.k);
      if (!size) return value;
      const id = idOf(size.row);
      const document = documents[index];
      const ownId = `${document} ${id}`;
      const runs = own.get(ownId) ?? (this.#runs.get(id) ?? []).filter((run) => run.document === document);
      own.set(ownId, runs);
      return { ...value, k: `${path}${this.#placeOf(Number(sample), { id, document, runs })}._` };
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
