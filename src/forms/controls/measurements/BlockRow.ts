import type { RecordList } from "../../../base/records/RecordList";
import { record } from "../../../base/records/record";

/** A line of a table of blocks: its own fields, and the values of each block under keys such as "items.{A}._". */
export class BlockRow extends record({}, { undeclared: "keep" }) {}

/** The fields that have changed in each row. None at all: rows have come, gone or moved. */
type Edits = ReadonlyMap<BlockRow, ReadonlySet<string>>;

/** Reports the changes of rows; those made together are reported once. */
export function watchRows({ events }: RecordList<BlockRow>, tell: (edits: Edits) => void): void {
  let edits = new Map<BlockRow, Set<string>>();
  let isRestructured = false;
  const restructured = () => {
    isRestructured = true;
  };
  events.on("add", restructured);
  events.on("remove", restructured);
  events.on("update", (row, names) => {
    edits.set(row, new Set([...(edits.get(row) ?? []), ...names]));
  });
  events.on("change", () => {
    const told: Edits = isRestructured ? new Map() : edits;
    edits = new Map();
    isRestructured = false;
    tell(told);
  });
}
