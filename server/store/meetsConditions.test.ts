/*
 * Judges conditions, parsed from their text, against small documents and compares the outcome with
 * a table. The first two tests give the data to meetsConditions() directly; the last sends it
 * through judgedContent() first, so that values are read by the types of the template's fields.
 */
import { expect, test } from "vitest";
import { Restrictor } from "../../src/base/templates/restrictor.ts";
import type { Form } from "../records/Form.ts";
import type { FormContent } from "../records/FormContent.ts";
import type { Template } from "../records/Template.ts";
import { judgedContent } from "./judgedContent.ts";
import { meetsConditions } from "./meetsConditions.ts";

/**
 * Rows and choices carry an index in their keys, while conditions name them without: "rows.n"
 * finds "rows.1.n". The fields neverTicked and missing have no entry, so they are judged as blank.
 */
const values = {
  done: false,
  size: 1.2,
  code: "007",
  pipe: '3/4" long',
  due: "2026-03-01T10:00:00Z",
  lands: ["NO", "VN"],
  "rows.1.n": 3,
  "colours.0._": "Red",
  "colours.1._": "Blue",
};
const form = {
  tags: [] as string[],
  data: Object.entries(values).map(([k, v]) => ({ k, v })),
} as FormContent;

// A field with several values meets a condition if one of them does, and a negation only if none
// does: of NO and VN, the second matches, so "not lands:VN" fails. A day too far off for a Date,
// as in NOW(999999999999), matches nothing.
test.each([
  ["size>1 AND rows.n:3", true],
  ['size<"{rows.n}"', true],
  ["size>1,5", false],
  ["not size>1,1", false],
  ["size>1 and code:9", false],
  ["not code:007", false],
  ["not lands:VN", false],
  ["colours:Blue AND colours._:Red", true],
  ["not colours:Red", false],
  ['not pipe:3/4" long', false],
  ["not missing:0", true],
  ["done:false AND neverTicked:false", true],
  ["not neverTicked:false", false],
  ["done:{neverTicked} AND neverTicked:{done} AND neverTicked:{missing}", true],
  ["not done:{neverTicked}", false],
  ["size:{neverTicked}", false],
  ["size:false", false],
  ["due>NOW(0)", false],
  ["due:NOW() AND due<NOW(+1)", true],
  ["due<NOW(7", false],
  ["due<NOW(999999999999)", false],
])("a filter covers no more than it says: %s", (text, isMet) => {
  expect(meetsConditions(form, Restrictor.serializer(text), { today: "2026-03-01" })).toBe(isMet);
});

const beforeShortValues = [{ k: "maker", v: "Lotus" }];
const withShortValue = [
  { k: "maker", v: "LOT" },
  { k: "maker-display", v: "Lotus" },
];

// Each row lists the documents covered where a condition gives rights, then how many it finds as a
// wish. For "maker:LOT" as a right, only the stored LOT counts; as a wish, the older document's
// Lotus also counts by its present name, which makes two.
test.each([
  ["not maker:Lotus", [], 0],
  ["not maker:LOT", [], 0],
  ["not maker-display:Lotus", [], 0],
  ["not maker:Oak", [beforeShortValues, withShortValue], 2],
  ["maker:Lotus", [beforeShortValues, withShortValue], 2],
  ["maker-display:Lotus", [beforeShortValues, withShortValue], 2],
  // Whoever edits the list could call any item so.
  ["maker:LOT", [withShortValue], 2],
])("an item is meant, whether or not its list had short values: %s", (text, covered, wished) => {
  const presentNamesAt = (key: string) => (key === "maker" ? new Map([["Lotus", "LOT"]]) : undefined);
  const met = (areWishes: boolean) =>
    [beforeShortValues, withShortValue].filter((data) =>
      meetsConditions({ tags: [], data, presentNamesAt }, Restrictor.serializer(text), {
        today: "",
        areWishes,
      }),
    );
  expect([met(false), met(true).length]).toEqual([covered, wished]);
});

// Both sides are read by the field's type before they are compared: "1,5" and 1.5 are the same in
// the number field size, but not in the text field code.
test.each([
  ["day:05 Mar 2026 AND day>=3/1/2026 AND day<6.3.2026", true],
  ["formerText:2026-03-05 AND formerText:{day}", true],
  ["done:yes AND not done:No", true],
  ["start:9:30 AND start>=9:00", true],
  ['not size:"1,5"', false],
  ['not size:"007"', true],
  ["size:1.50 AND formerSize:1.5", true],
  ["code:1.5", false],
])("a condition means what its value means in the field: %s", (text, isMet) => {
  const types = {
    day: "date",
    formerText: "date",
    done: "boolean",
    start: "time",
    size: "number",
    code: "string",
  };
  const template = {
    templateId: "t",
    pages: [],
    keyMap: Object.entries(types).map(([key, type]) => ({ key, type })),
    formerKeys: { formerSize: "size" },
  } as unknown as Template;
  // The dates in day and formerText are written differently, and "formerText:{day}" still matches,
  // since both are read as dates.
  const shown = {
    day: "2026-03-05",
    formerText: "05 Mar 2026",
    done: true,
    start: "09:30",
    size: 1.5,
    code: "1,5",
  };
  const data = Object.entries(shown).map(([k, v]) => ({ k, v }));
  const document = {
    content: { templateId: "t", tags: [], files: [], data },
    attachments: [],
  } as unknown as Form;
  const readings = { templates: new Map([["t", template]]), lists: new Map() };
  const judged = judgedContent(readings, document);
  expect(meetsConditions(judged, Restrictor.serializer(text), { today: "2026-03-01" })).toBe(isMet);
});
