import { expect, test } from "vitest";
import type { Template } from "../templates/Template.ts";
import type { FormContent } from "./Form.ts";
import { joinEdits } from "./joinEdits.ts";

const names = {
  "t.parameter": "Tests.Parameter",
  "t.samples.name": "Tests.Name",
  "t.samples._": "Tests.Result",
};
const template = {
  keyMap: Object.entries(names).map(([key, name]) => ({ key, name })),
} as unknown as Template;

/** A report on eight substances with the results of some samples. */
function report(results: Record<string, number>): FormContent {
  const data = Array.from({ length: 8 }, (_, row) => [
    { k: `t.${row}.parameter`, v: `P${row}` },
    ...Object.entries(results).flatMap(([name, v], place) => [
      { k: `t.${row}.samples.${place}.name`, v: name },
      { k: `t.${row}.samples.${place}._`, v },
    ]),
  ]);
  return { data: data.flat(), files: [], tags: [], parentIds: [] } as unknown as FormContent;
}

test("results don't join those of a colleague who has removed a sample, until the editor has removed it, too", () => {
  const before = report({ Shell: 1, Lining: 1 });
  const present = report({ Lining: 1 });
  const join = (own: FormContent) => joinEdits(own, before, present, template);
  expect(() => join(report({ Shell: 1, Lining: 5 }))).toThrow("Others have changed Tests, too.");
  expect(join(report({ Lining: 5 })).data).toEqual(report({ Lining: 5 }).data);
});
