import type { RowNames } from "../../src/base/entries/rowNames.ts";
import type { FieldValue } from "../../src/base/templates/fieldValues.ts";
import { isBlank } from "../../src/base/values/isEmpty.ts";
import { DocumentRows, idOf, type RowSchema, type Values } from "./DocumentRows.ts";

/** Samples that stand side by side, and come from one document. */
interface Run {
  document: number;
  start: number;
  count: number;
}

/** The samples of each size that a chart has measured. */
export type SampleRuns = Readonly<Record<string, readonly Run[] | undefined>>;

/** In the place of a document's number: the one that is made of them. */
const OWN = -1;
const SAMPLE = /^(.+\.sizes\.\d+\.measurements\.)(\d+)\._$/s;

/**
 * Values with the samples of each document apart where several stand in one size chart: garment 1 of Monday is another one than
 * garment 1 of Tuesday. All rows of a chart measure the same samples.
 * @param documents which one each value comes from
 * @param known where samples stood before: each keeps its place when one of the documents gets more. Nothing where they aren't apart
 */
export function samplesApart(
  { values, rowNames }: { values: FieldValue[]; rowNames: RowNames },
  documents: readonly number[],
  schema: RowSchema,
  known?: SampleRuns,
): { values: FieldValue[]; samples?: SampleRuns } {
  if (!known || !values.some(({ k }) => SAMPLE.test(k))) return { values, samples: known };
  const rows = new DocumentRows({ data: values, files: [], rowNames }, schema);
  const samples = { ...known };
  const apart = values.map((value, index) => {
    const [, path, sample] = SAMPLE.exec(value.k) ?? [];
    const size = path && rows.rowAround(value.k);
    if (!size) return value;
    const id = idOf(size.row);
    const [runs, place] = placed(Number(sample), documents[index], samples[id]);
    samples[id] = runs;
    return { ...value, k: `${path}${place}._` };
  });
  return { values: apart, samples };
}

/** With what has only been measured in the document that is made of others: it keeps its places, too, as if one more had it. */
export function withOwnSamples(known: SampleRuns, own: Values, schema: RowSchema): SampleRuns {
  const measured = own.data.filter(({ k, v }) => SAMPLE.test(k) && !isBlank(v));
  const rows = measured.length ? new DocumentRows(own, schema) : undefined;
  const samples = { ...known };
  for (const { k } of measured) {
    const size = rows?.rowAround(k);
    if (!size) continue;
    const id = idOf(size.row);
    const runs = samples[id] ?? [];
    const start = endOf(runs);
    const count = Number(SAMPLE.exec(k)?.[2]) + 1 - start;
    if (count > 0) samples[id] = [...runs, { document: OWN, start, count }];
  }
  return samples;
}

/** The place of a document's sample, and the runs with it: behind all others, if it has had none. */
function placed(sample: number, document: number, runs: readonly Run[] = []): [readonly Run[], number] {
  let left = sample;
  for (const run of runs) {
    if (run.document !== document) continue;
    if (left < run.count) return [runs, run.start + left];
    left -= run.count;
  }
  const last = runs.at(-1);
  const end = endOf(runs);
  const own = last?.document === document ? last : { document, start: end, count: 0 };
  return [[...runs.filter((run) => run !== own), { ...own, count: own.count + left + 1 }], end + left];
}

function endOf(runs: readonly Run[]): number {
  const last = runs.at(-1);
  return last ? last.start + last.count : 0;
}
