/*
 * Checks that withOwnRows renames just the rows that the earlier content lacks, and carries the
 * new name into the calculated keys.
 */
import { expect, test } from "vitest";
import type { FormContent } from "./Form.ts";
import { withOwnRows } from "./ownRows.ts";

test("a row that an editor has begun gets a name of its own, also where its results are noted", () => {
  const contentWith = (rows: number[], calculated: string[] = []) =>
    ({
      data: rows.map((row) => ({ k: `t.${row}.qty`, v: 1 })),
      files: [],
      calculated,
    }) as unknown as FormContent;
  const template = { pages: [{ xtype: "page", items: [{ xtype: "table", key: "t", toolbar: true }] }] };
  // Row 0 is in both contents and stays "#0"; row 1 is new and becomes "copy#1", while "fee" lies
  // in no row.
  const own = contentWith([0, 1], ["fee", "t.#0.cost", "t.#1.cost"]);
  const named = withOwnRows(own, { before: contentWith([0]), attachments: [] }, template, "copy");
  expect(named).toMatchObject({
    rowNames: { t: ["#0", "copy#1"] },
    calculated: ["fee", "t.#0.cost", "t.copy#1.cost"],
  });
});
