/*
 * Checks what workOut gives back when a Refusal ends the calculation: the documents with their own
 * data and a title.
 */
import { expect, test } from "vitest";
import { Refusal } from "../base/Refusal.ts";
import type { Template } from "../records/Template.ts";
import type { FormAccess } from "./FormAccess.ts";
import { workOut } from "./workOut.ts";

test("a document whose results take too long keeps its values, and is called by them", () => {
  const takesTooLong = () => {
    throw new Refusal(503);
  };
  const access = { store: { templates: { where: takesTooLong } }, caller: {} } as unknown as FormAccess;
  const template = {
    titleTpl: "Lot {lot}",
    keyMap: [{ key: "lot" }, { key: "sum" }],
    calculations: [{ display: "{sum}", formula: "{lot} + 1" }],
  } as unknown as Template;
  const data = [{ k: "lot", v: 3 }];
  // The formula would make sum 4, but the fallback drops the calculations, so only the title is
  // filled, with the 3 from lot.
  expect(workOut(access, template, { documents: [{ data, files: [] }] })).toEqual([{ data, title: "Lot 3" }]);
});
