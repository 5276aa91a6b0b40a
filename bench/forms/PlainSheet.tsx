import { memo, useState } from "react";

export type Cells = readonly number[];

/** What the sheet that was drawn last offers to a measurement. */
export const sheet = {
  change: (_change: (rows: readonly Cells[]) => readonly Cells[]) => {},
  edit: (_text: string | undefined) => {},
};

const keys = new WeakMap<Cells, number>();
let lastKey = 0;

/** The baseline for tables in forms: rows of numbers in a state, those in view drawn, a sum below, one editor. */
export function PlainSheet({ start, drawn }: { start: readonly Cells[]; drawn: number }) {
  const [rows, setRows] = useState(start);
  const [typed, setTyped] = useState<string>();
  sheet.change = setRows;
  sheet.edit = setTyped;
  return (
    <div style={{ width: 1000, height: 700, overflow: "auto" }}>
      <div style={{ height: rows.length * 33 }}>
        {rows.slice(0, drawn).map((cells) => (
          <Row key={keyOf(cells)} cells={cells} />
        ))}
      </div>
      {typed !== undefined && (
        // biome-ignore lint/a11y/noAutofocus: an editor has it, too
        <input autoFocus value={typed} onChange={({ target }) => setTyped(target.value)} />
      )}
      <div>{rows.reduce((sum, cells) => sum + cells[0] * cells[1], 0)}</div>
    </div>
  );
}

/** Reads rows as a document stores them: one entry for each cell. */
export function readRows(entries: Readonly<Record<string, unknown>>): Cells[] {
  const rows: number[][] = [];
  for (const [key, value] of Object.entries(entries)) {
    const row = Number(key.split(".")[1]);
    rows[row] ??= [];
    if (typeof value === "number") rows[row].push(value);
  }
  return rows;
}

/** And back, as any change has to be stored. */
export function writeRows(rows: readonly Cells[]): { k: string; v: number }[] {
  return rows.flatMap((cells, row) => cells.map((v, column) => ({ k: `rows.${row}.c${column}`, v })));
}

const Row = memo(function Row({ cells }: { cells: Cells }) {
  return (
    <div style={{ display: "flex", height: 33 }}>
      {cells.map((value, column) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a column is known by nothing but its place here
        <div key={column} style={{ flex: "none", width: 100, color: value > 900 ? "red" : undefined }}>
          {value.toFixed(2)}
        </div>
      ))}
    </div>
  );
});

function keyOf(cells: Cells): number {
  if (!keys.has(cells)) keys.set(cells, ++lastKey);
  return keys.get(cells) ?? 0;
}
