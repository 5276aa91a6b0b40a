import { expect, test } from "vitest";
import { testFor } from "./arrangeRows.ts";

test("a number equals what its column shows of it", () => {
  const isWanted = testFor(
    [{ field: "mass", op: "Eq", value: 1001.4 }],
    [],
    [{ dataIndex: "mass", format: "0.000,0 kg" }],
  );
  expect([1001.3764, 1001.4, 1001.3, "1001.4"].map((mass) => isWanted({ mass }))).toEqual([
    true,
    true,
    false,
    true,
  ]);
});
