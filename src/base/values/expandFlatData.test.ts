import { expect, test } from "vitest";
import { expandFlatData } from "./expandFlatData";

test("each innermost item makes a row, with the values around it", () => {
  const row = {
    name: "A",
    _formIds: ["f1"],
    "items.1.no": 2,
    "items.0.no": 1,
    "items.0.parts.0.size": "S",
    "items.0.parts.1.size": "L",
    "notes.0.text": "late",
  };
  const around = { name: "A", _formIds: ["f1"] };
  expect(expandFlatData(row)).toEqual([
    { ...around, "items.no": 1, "items.parts.size": "S" },
    { ...around, "items.no": 1, "items.parts.size": "L" },
    { ...around, "items.no": 2 },
    { ...around, "notes.text": "late" },
  ]);
  expect(expandFlatData(around)).toEqual([around]);
});
