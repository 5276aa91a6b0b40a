import { memo, type ReactNode, useState } from "react";

export interface PlainRow {
  readonly id: number;
  readonly values: readonly (string | number)[];
}

/** What the table last drawn offers to a measurement. */
export const plain: { rows: readonly PlainRow[]; show(rows: readonly PlainRow[], first: number): void } = {
  rows: [],
  show: () => {},
};

interface PlainTableProps {
  rows: readonly PlainRow[];
  /** As many as the grid draws. */
  drawn: number;
  edit?: (row: PlainRow) => ReactNode;
}

/** The baseline: the same rows, in view only, in plain React without anything else that a grid can do. */
export function PlainTable({ rows, drawn }: PlainTableProps) {
  const [state, setState] = useState({ rows, first: 0 });
  plain.rows = state.rows;
  plain.show = (next, first) => setState({ rows: next, first });
  return (
    <div style={{ height: 600, overflow: "auto", position: "relative" }}>
      <div style={{ height: rows.length * 33 }}>
        {state.rows.slice(state.first, state.first + drawn).map((row, index) => (
          <div key={row.id} style={{ position: "absolute", top: (state.first + index) * 33 }}>
            <Cells row={row} />
          </div>
        ))}
      </div>
    </div>
  );
}

const Cells = memo(function Cells({ row }: { row: PlainRow }) {
  return (
    <div style={{ display: "grid", gridTemplateColumns: "repeat(8, 120px)", height: 33 }}>
      {row.values.map((value, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a column is known by nothing but its place here
        <div key={index} style={{ padding: "6px 10px", overflow: "hidden", whiteSpace: "nowrap" }}>
          {value}
        </div>
      ))}
    </div>
  );
});
