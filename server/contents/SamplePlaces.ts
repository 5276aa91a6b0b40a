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
    return values.map((value, index) => {
      const [, path, sample] = SAMPLE.exec(value.k) ?? [];
      const size = path && rows.rowAround(value.k);
      if (!size) return value;
      const place = this.#placeOf(Number(sample), idOf(size.row), documents[index]);
      return { ...value, k: `${path}${place}._` };
    });
  }

  #placeOf(sample: number, size: string, document: number): number {
    const runs = this.#runs.get(size) ?? [];
    let left = sample;
    for (const run of runs) {
      if (run.document !== document) continue;
      if (left < run.count) return run.start + left;
      left -= run.count;
    }
    const last = runs.at(-1);
    const end = last ? last.start + last.count : 0;
    const own = last?.document === document ? last : { document, start: end, count: 0 };
    const others = runs.filter((run) => run !== own);
    this.#runs.set(size, [...others, { ...own, count: own.count + left + 1 }]);
    return end + left;
  }
}
