/*
 * Measures a fully editable table of 200 rows: changing one cell from opening its editor to the
 * written text, and opening the whole table. The baseline for the change is `PlainEditor`, which
 * is driven from outside through the functions of `plainEditor`; for the opening it is
 * `PlainTable`. Each step of an edit goes through `flushSync`, as the next one needs what the step
 * before has drawn. The rows drawn by the grid are counted first and give `PlainTable` its number.
 */
import { type ReactNode, useState } from "react";
import { flushSync } from "react-dom";
import { test } from "vitest";
import { Collection } from "../../src/base/records/Collection";
import { undeclaredField } from "../../src/base/records/Entity";
import { int, text } from "../../src/base/records/fields";
import { record } from "../../src/base/records/record";
import { textColumn } from "../../src/ui/grid/columns/kinds/textColumn";
import { GridModel } from "../../src/ui/grid/GridModel";
import { Grid } from "../../src/ui/grid/view/Grid";
import { draw } from "../draw";
import "../../src/ui/theme/base.css";
import { compare } from "../compare";
import { PlainTable } from "./PlainTable";

const names = ["a", "b", "c", "d", "e", "f", "g", "h"] as const;
const fields = Object.fromEntries(names.map((name) => [name, text("")]));
/**
 * The names from `Object.fromEntries` are plain strings to the type checker, so the class has
 * these fields without declaring them. That is why `makeTable` names them through
 * `undeclaredField`.
 */
class Row extends record({ id: int(), ...fields }) {}

const data = Array.from({ length: 200 }, (_, id) => ({
  id,
  ...Object.fromEntries(names.map((name) => [name, `${name} ${id}`])),
}));
/**
 * The same texts as in `data`: the first row has "a 0" to "h 0".
 */
const plainRows = data.map((row) => ({ id: row.id, values: names.map((name) => `${name} ${row.id}`) }));

test("a table of 200 rows with 8 editable columns, as high as its rows", async () => {
  await document.fonts.load("1rem FontAwesome", "\uf078");
  const grid = makeTable();
  const measured = draw(<Page grid={grid} />);
  const drawn = document.querySelectorAll(".grid-row").length;

  // Shared by both sides and counted up once per change, so the text written differs from the one
  // before.
  let turn = 0;
  const [record] = grid.rows.records;
  const [column] = grid.columns.shown;
  const table = draw(<PlainEditor />);
  await compare(`Change a cell, ${drawn} rows drawn`, {
    "plain React": () => {
      // Must be drawn before the next step, because `plainEditor.type` becomes the setter of the
      // new input only when that input renders.
      flushSync(() => plainEditor.open(true));
      flushSync(() => plainEditor.type(`Changed ${turn}`));
      // Writes the text typed just before, and counts up only after it.
      flushSync(() => plainEditor.change(`Changed ${turn++}`));
      // Reading the height makes the browser lay out the page now, so the layout counts in the
      // time.
      return document.body.offsetHeight;
    },
    grid: () => {
      flushSync(() => grid.editing.start(record, column));
      flushSync(() => grid.editing.edit?.field.enterText(`Changed ${turn++}`));
      flushSync(() => grid.editing.complete());
      return document.body.offsetHeight;
    },
  });
  table.close();
  measured.close();

  await compare(`Open, ${drawn} rows drawn`, {
    "plain React": () => draw(<PlainTable rows={plainRows} drawn={drawn} />).close(),
    grid: () => draw(<Page grid={makeTable()} />).close(),
  });
});

/**
 * Each call loads a collection of its own, so an edit in one table doesn't show in another that is
 * opened later.
 */
function makeTable(): GridModel<Row> {
  const source = new Collection(Row);
  source.loadData(data);
  const columns = names.map((name) =>
    textColumn<Row>({ dataIndex: undeclaredField<Row>(name), text: name, width: 120, editor: {} }),
  );
  return new GridModel<Row>({ source, columns, fullHeight: true });
}

function Page({ grid }: { grid: GridModel<Row> }) {
  return (
    <div style={{ height: 600, overflow: "auto" }}>
      <Grid grid={grid} />
    </div>
  );
}

/**
 * These do nothing until the components render. Each render then puts its state setters here, so
 * the component drawn last is the one that is driven.
 */
const plainEditor = {
  open: (_isOpen: boolean) => {},
  type: (_text: string) => {},
  change: (_text: string) => {},
};

/** The same rows with an input in the place of a cell: what it costs to open it, and to write its text. */
function PlainEditor(): ReactNode {
  const [rows, setRows] = useState(plainRows);
  const [isOpen, setOpen] = useState(false);
  plainEditor.open = setOpen;
  // Closing and writing are two state changes, but within one `flushSync` they give one render.
  // Only the first row is replaced, and only its first value.
  plainEditor.change = (next) => {
    setOpen(false);
    setRows(([first, ...others]) => [{ id: first.id, values: [next, ...first.values.slice(1)] }, ...others]);
  };
  return (
    <>
      {isOpen && <PlainInput text={rows[0].values[0]} />}
      {rows.slice(0, 25).map((row) => (
        <div key={row.id} style={{ display: "grid", gridTemplateColumns: "repeat(8, 120px)", height: 33 }}>
          {row.values.map((value) => (
            <div key={value}>{value}</div>
          ))}
        </div>
      ))}
    </>
  );
}

/**
 * Takes its text from the cell only when it mounts. Closing removes it, so the next opening starts
 * from the text written last.
 */
function PlainInput({ text }: { text: string }) {
  const [typed, setTyped] = useState(text);
  plainEditor.type = setTyped;
  // biome-ignore lint/a11y/noAutofocus: an editor has it, too
  return <input autoFocus value={typed} onChange={({ target }) => setTyped(target.value)} />;
}
