/*
 * Checks which field names are suggested for a filter, and in what order, using one list that
 * stores codes and one that doesn't.
 */
import { expect, test } from "vitest";
import type { KeyMapRow } from "../../base/templates/KeyMapRow";
import { Lists } from "../../data/lists/Lists";
import { fieldHints } from "./fieldHints";

test("indexed fields are suggested, and last the shown texts of lists that store codes", () => {
  Lists.loadData([
    { id: "1", listId: "coded", valueField: true },
    { id: "2", listId: "plain" },
  ]);
  const rows = [
    { key: "a", name: "Color", listReference: { listId: "coded" } },
    { key: "a-display", name: "Color-display" },
    { key: "b", name: "Size", listReference: { listId: "plain" } },
    { key: "b-display", name: "Size-display" },
    { key: "c", name: "Note", indexed: false },
    { key: "d", name: null },
    { key: "order-no", name: "Order" },
  ].map((row) => ({ indexed: true, ...row }) as KeyMapRow);
  // "Color" gives way to its display row, which comes last. "Note" is not indexed and the row "d"
  // has no name, so both are left out.
  expect(fieldHints(rows)).toEqual([{ t: "Size" }, { t: "Order" }, { t: "Color-display" }]);
});
