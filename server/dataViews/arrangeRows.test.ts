/*
 * Checks how rows are matched against filters and put in order where stored values differ from
 * what readers see.
 */
import { expect, test } from "vitest";
import { sortRows, testFor } from "./arrangeRows.ts";

test("a number equals what its column shows of it", () => {
  const isWanted = testFor(
    [{ field: "mass", op: "Eq", value: 1001.4 }],
    [],
    [{ dataIndex: "mass", format: "0.000,0 kg" }],
  );
  // With one decimal shown, 1001.3764 reads as 1001.4 and passes, while 1001.3 stays different;
  // the string passes because Eq compares texts.
  expect([1001.3764, 1001.4, 1001.3, "1001.4"].map((mass) => isWanted({ mass }))).toEqual([
    true,
    true,
    false,
    true,
  ]);
});

test("a text that is a number is found as its reader writes it", () => {
  const finds = (wanted: string) =>
    testFor([{ field: "mass", op: "Like", value: wanted }], [], [], ",")({ mass: 12.25 });
  expect(["12,25", "12.25"].map(finds)).toEqual([true, false]);
});

test("without a tick, a box reads as unticked", () => {
  const fields = [{ name: "ok", type: "boolean" }];
  const rows = [{ ok: true }, {}, { ok: false }];
  expect(sortRows(rows, [{ field: "ok", order: "ascending" }], fields)).toEqual([
    {},
    { ok: false },
    { ok: true },
  ]);
  // The missing tick and the false one share one key, so these two keep their given order.
  expect(sortRows(rows, [{ field: "ok", order: "descending" }], fields)).toEqual(rows);
});
