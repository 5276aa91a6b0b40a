/*
 * Checks that results stay with their samples while the list of samples is edited. Each case opens
 * a report with two tables, changes the samples by typing, pasting, inserting or deleting rows,
 * and compares the results by block name afterwards. The edits go through the grid's own editing
 * and clipboard, so the cases cover the way from a cell to the renamed blocks and not just
 * `BlockNames` alone. The order of edits within a case matters, as names are followed after each
 * one.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { readMeasurements } from "../../base/calculation/readRows";
import { ManualClock, setClock } from "../../base/dates/clock";
import type { ChemicalTable } from "../controls/measurements/ChemicalTable";
import type { Table } from "../controls/tables/Table";
import type { FormMode } from "./OpenForm";
import { openTestForm } from "./testing/openTestForm";

const clock = new ManualClock();
beforeEach(() => setClock(clock));
afterEach(() => setClock());

/** A report with results 1, 2 and 3 for its samples A, B and C, and 4 for A and B together. */
function openReport({
  mode = "enabled" as FormMode,
  settings = {},
  materials = ["Twill", "Lining", "Button"],
} = {}) {
  // Data is given as flat paths, such as "samples.0.sample" for A. With `materials` empty, the
  // rows hold nothing but names.
  const samples = [
    ...["A", "B", "C"].map((sample, row) => [`samples.${row}.sample`, sample]),
    ...materials.map((material, row) => [`samples.${row}.material`, material]),
  ];
  // The value is the position plus one, so it tells where a result came from whatever its block is
  // called later.
  const results = ["A", "B", "C", "A | B"].flatMap((name, at) => [
    [`results.0.samples.${at}.name`, name],
    [`results.0.samples.${at}._`, at + 1],
  ]);
  const { form, document, find } = openTestForm(
    [
      {
        xtype: "table",
        key: "samples",
        clipboard: true,
        columns: ["sample", "material"].map((key) => ({ xtype: "gridcol", key })),
      },
      { xtype: "chemicaltesttable", key: "results", blockDataListT: "samples.sample", ...settings },
    ],
    { mode, data: Object.fromEntries([...samples, ...results]) },
  );
  const table = find<Table>("samples");
  const { editing, columns, clipboard, selection } = table.grid;
  // The first column holds the names, so typing changes a name, and pasted text fills the names
  // first and the materials after a tab.
  const [column] = columns.shown;

  // Leaves the edit open, so that a case can look at a name that is only half entered; `enter`
  // completes it.
  const type = (row: number, text: string) => {
    editing.start(table.source.records[row], column);
    editing.edit?.field.set({ hasFocus: true });
    editing.edit?.field.enterText(text);
  };
  return {
    find,
    type,
    editing,
    enter(...names: [row: number, name: string][]) {
      for (const [row, name] of names) {
        type(row, name);
        editing.complete();
      }
    },
    paste(text: string) {
      selection.selectCell?.(table.source.records[0], column);
      clipboard.putCellData(text);
    },
    table,
    // Reads from the document and not from the table on the screen. Without measurements the
    // result is an empty object.
    results(): Record<string, unknown> {
      const [{ samples = [] } = {}] = readMeasurements({ document }, "results") as { samples?: object[] }[];
      return Object.fromEntries((samples as { name: string; _: unknown }[]).map(({ name, _ }) => [name, _]));
    },
    form,
  };
}

type Report = ReturnType<typeof openReport>;
/**
 * Also expected where a new name is empty or ambiguous, since blocks then keep the names they had.
 */
const unchanged = { A: 1, B: 2, C: 3, "A | B": 4 };

// Row numbers count the rows as they stand at that moment: once row 1 is deleted, row 1 is the
// former C.
test.each<[string, (report: Report) => void, Record<string, number>]>([
  ["one is corrected", ({ enter }) => enter([0, "A1"]), { A1: 1, B: 2, C: 3, "A1 | B": 4 }],
  [
    "a correction is still being typed",
    ({ type, form }) => {
      type(0, "A1");
      form.flush();
    },
    unchanged,
  ],
  ["a correction is taken back", ({ enter }) => enter([0, "A1"], [0, "A"]), unchanged],
  [
    "all were one too low",
    ({ enter }) => enter([0, "B"], [1, "C"], [2, "D"]),
    { B: 1, C: 2, D: 3, "B | C": 4 },
  ],
  ["two change their names", ({ enter }) => enter([0, "B"], [1, "A"]), { B: 1, A: 2, C: 3, "B | A": 4 }],
  ["one has another's name", ({ enter }) => enter([1, "A"]), unchanged],
  [
    "one has had another's name for a while",
    ({ enter }) => enter([1, "A"], [1, "B1"]),
    { A: 1, B1: 2, C: 3, "A | B1": 4 },
  ],
  ["one has no name", ({ enter }) => enter([0, ""]), unchanged],
  [
    "one had no name for a while",
    ({ enter }) => enter([0, ""], [0, "A1"]),
    { A1: 1, B: 2, C: 3, "A1 | B": 4 },
  ],
  [
    "one gets a name that was typed above the results",
    ({ enter, find }) => {
      // D is now a block that belongs to no row. Renaming A to D would give two blocks one name,
      // so A keeps its own.
      find<ChemicalTable>("results").changeBlocks(["A", "D"]);
      enter([0, "D"]);
    },
    { A: 1 },
  ],
  [
    "one is corrected after another was removed",
    ({ enter, table }) => {
      // A's row is gone, but no other row takes its name, so its results stay under A, alone and
      // in the group.
      table.deleteRows(0);
      enter([0, "B1"]);
    },
    { A: 1, B1: 2, C: 3, "A | B1": 4 },
  ],
  [
    "one is added in the middle, and those below get the next names",
    ({ enter, table }) => {
      // For a while two rows are called B, then two are called C. Blocks are renamed only once the
      // last name is entered: B becomes C, and C becomes D.
      table.insertRows(1);
      enter([1, "B"], [2, "C"], [3, "D"]);
    },
    { A: 1, C: 2, D: 3, "A | C": 4 },
  ],
  [
    "those below a deleted one get the next names",
    ({ enter, table }) => {
      // C takes the name of the deleted B and brings its 3 along, so the old 2 goes. "A | B" would
      // shrink to A, which has a block already, so the 4 goes too.
      table.deleteRows(1);
      enter([1, "B"]);
    },
    { A: 1, B: 3 },
  ],
  [
    "one gets the name of a deleted one that was only tested together with others",
    ({ enter, find, table }) => {
      // Here A has no block of its own, so "A | B" goes on as A and keeps the 4.
      find<ChemicalTable>("results").changeBlocks(["C", "A | B"]);
      table.deleteRows(1);
      enter([1, "B"]);
    },
    { B: 3, A: 4 },
  ],
  [
    "a deleted one is entered again, and gets another name",
    ({ enter, table }) => {
      // The inserted row has no blocks, so by entering B it takes over those of the deleted row.
      // It then swaps names with the former C, and the 2 follows it to C.
      table.deleteRows(1);
      table.insertRows(2);
      enter([2, "B"], [2, "C"], [1, "B"]);
    },
    { A: 1, C: 2, B: 3, "A | C": 4 },
  ],
  [
    "two change their names, one of them by way of none",
    ({ enter }) => enter([1, ""], [2, "B"], [1, "C"]),
    { A: 1, C: 2, B: 3, "A | C": 4 },
  ],
  [
    "only their names are pasted, each the next one's",
    ({ paste }) => paste("B\nC\nD"),
    { B: 1, C: 2, D: 3, "B | C": 4 },
  ],
  ["the list is pasted in another order", ({ paste }) => paste("C\tButton\nA\tTwill\nB\tLining"), unchanged],
  [
    "a list is pasted that begins with a new one",
    ({ paste }) => paste("X\tZip\nA\tTwill\nB\tLining"),
    unchanged,
  ],
  [
    "a corrected list is pasted",
    ({ paste }) => paste("A1\tTwill\nB\tLining\nC\tButton"),
    { A1: 1, B: 2, C: 3, "A1 | B": 4 },
  ],
])("results go with their samples: %s", (_what, change, expected) => {
  const report = openReport();
  change(report);
  expect(report.results()).toEqual(expected);
});

test("where samples have nothing but names, a name that is pasted again stands for the same one", () => {
  // No material ties a row to its old name, so the names decide: C and A keep their results
  // although they stand in other rows, and X gets none.
  const { paste, results } = openReport({ materials: [] });
  paste("X\nC\nA");
  expect(results()).toEqual(unchanged);
});

test("what was typed as a result and refused goes with its sample, too", () => {
  const { enter, find } = openReport();
  const results = find<ChemicalTable>("results");
  // The path holds the block's name in braces. After the first edit both rows are called B, so the
  // refused text moves from {A} to {B} only with the second.
  results.retype("results.0.samples.{A}._", "<0,5");
  enter([0, "B"], [1, "A"]);
  expect(results.openTexts).toEqual({ "results.0.samples.{B}._": "<0,5" });
});
