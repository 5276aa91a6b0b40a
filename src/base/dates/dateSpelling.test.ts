import { expect, test } from "vitest";
import { dateSpelling } from "./dateSpelling";

test.each([
  [
    ["03/04/2026", "13/04/2026", "5-6-2026", "soon"],
    ["2026-04-03", "2026-04-13", "2026-06-05", "soon"],
  ],
  [["03/04/2026", "04/13/2026"], undefined],
  [["03/04/2026", "05 Jun 2026"], undefined],
  [["03/04/2026", "13/04/2026", "04/13/2026"], undefined],
])("the dates %j are spelled %j", (table, spelled = table) => {
  expect(table.map(dateSpelling(table))).toEqual(spelled);
});
