import { type SummaryKind, type SummarySettings, summarize } from "../../../base/numbers/summarize";
import type { Entity } from "../../../base/records/Entity";

/** Works out a summary from the values of a column. */
type SummaryFunction<R extends Entity = never> = (
  values: readonly unknown[],
  records: readonly R[],
) => unknown;
export type SummaryType<R extends Entity = never> = SummaryKind | SummaryFunction<R>;

/** A summary of a column over some records. Nothing to sum up, or an unknown kind, gives an empty text. */
export function getSummary<R extends Entity>(
  records: readonly R[],
  type: SummaryType<R> | undefined,
  read: (record: R) => unknown,
  settings?: SummarySettings,
): unknown {
  const values = records.map(read);
  return typeof type === "function" ? type(values, records) : summarize(values, type, settings);
}
