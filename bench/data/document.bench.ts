/*
 * Times reading, writing and deleting values in a document of 1,000 rows and five columns, against
 * searches through a plain list of the same entries. The list and the document are made once and
 * shared by all comparisons, so written values stay. The deletion comes last because it makes the
 * document shorter.
 */
import { test } from "vitest";
import type { DataEntry } from "../../src/base/entries/DataEntry";
import { Form } from "../../src/data/documents/Form";
import { compare } from "../compare";

const ROWS = 1_000;
const columns = ["a", "b", "c", "d", "e"];

test("a document of 5,000 entries", async () => {
  const plain = makeData();
  const form = new Form({ data: makeData() });
  const keys = Array.from({ length: ROWS }, (_, row) => `tbl.${row}.c`);

  await compare("Look up 1,000 of 5,000 values", {
    "search the list": () => keys.map((key) => plain.find(({ k }) => k === key)),
    "the document": () => keys.map((key) => form.getValue(key)),
    "the document, after a value was added": () => {
      // Removing the entry first makes the next line add it anew in every run.
      form.removeRecord("new");
      form.setValue("new", 1);
      return keys.map((key) => form.getValue(key));
    },
  });

  // Both works raise it, so each run writes a number not written before.
  let value = 0;
  await compare("Write 1,000 of 5,000 values", {
    "search the list": () => {
      value += 1;
      for (const key of keys) plain.find(({ k }) => k === key)!.v = value;
    },
    "the document": () => {
      value += 1;
      for (const key of keys) form.setValue(key, value);
    },
  });

  await compare("Read a column of 1,000 rows 1,000 times", {
    "search the list": () => repeat(() => plain.filter(({ k }) => /^tbl\.\d+\.c$/.test(k))),
    "the document": () => repeat(() => form.getRecords("tbl.c")),
  });

  await compare("Delete a row in the middle of 1,000", {
    "copy the list": () => plain.map((entry) => ({ ...entry })),
    "the document, then one look-up": () => {
      // Row 500 is deleted, 501 becomes 500, 999 becomes 998, and undefined leaves the rows before
      // 500 alone. After 21 rounds 979 rows remain, so there is still a row 500 to look up.
      form.keyOperation("tbl.", (row) => {
        if (row === 500) return false;
        return row > 500 ? row - 1 : undefined;
      });
      return form.getValue("tbl.500.c");
    },
  });
});

function repeat(work: () => unknown): void {
  for (let run = 0; run < 1_000; run++) work();
}

function makeData(): DataEntry[] {
  return Array.from({ length: ROWS }, (_, row) =>
    columns.map((column) => ({ k: `tbl.${row}.${column}`, v: row })),
  ).flat();
}
