/*
 * Builds a form from two descriptions of each field in the toolbox, keeps those that read numbers,
 * and puts the same sample numbers through the field itself, the import's check and the text for
 * paper. The results are compared as lists of number, acceptance and shown text.
 */
import { expect, test } from "vitest";
import { plainNumber } from "../../src/base/numbers/numberFormat.ts";
import { controlType } from "../../src/base/templates/controlTypes.ts";
import { shownText } from "../../src/base/templates/shownText.ts";
import { componentCatalog } from "../../src/designer/catalog/componentCatalog.ts";
import { toolboxGroups } from "../../src/designer/catalog/toolbox.ts";
import { openTestForm } from "../../src/forms/runtime/testing/openTestForm.ts";
import { BaseField } from "../../src/ui/fields/BaseField.ts";
import { refusalOf } from "./refusalOf.ts";

const numbers = [-1, 0, 1, 2.5, 3.2, 5, 9, 12.345, 101];

test("every number field of the toolbox shows and refuses the same on its page, on paper and in an import", () => {
  // As the designer makes them, and as a template may have them that says nothing more.
  const described = toolboxGroups.Fields.flatMap((xtype) => {
    const configs = Object.entries(componentCatalog.get(xtype)?.configs ?? {});
    return [{ xtype, ...Object.fromEntries(configs.filter(([, value]) => value !== null)) }, { xtype }];
  });
  const { find } = openTestForm(described.map((each, at) => ({ ...each, key: `f${at}` })));
  // What counts as a number field is decided by what it makes of a pasted "3", so a new one joins
  // by itself.
  const fields = described.flatMap((description, at) => {
    const field = find(`f${at}`);
    const isMeant = field instanceof BaseField && typeof field.valueOfPasted("3") === "number";
    return isMeant ? { description, field } : [];
  });
  // Without this, the loop could pass by checking nothing.
  expect(fields.length).toBeGreaterThan(2);

  for (const { description, field } of fields) {
    expect([description.xtype, controlType(description.xtype).dataType]).toEqual([
      description.xtype,
      "number",
    ]);
    const onPage = numbers.map((number) => {
      // A number is taken only if its text reads back unchanged and isn't refused: 12.345 read as
      // 12.35 would fail.
      const takes = field.valueOfPasted(plainNumber(number)) === number && !field.refusalOf(number);
      field.setValue(number);
      return [number, takes, field.text];
    });
    const elsewhere = numbers.map((number) => [
      number,
      !refusalOf(description, number, new Date()),
      shownText(number, description),
    ]);
    // The description stands on both sides so that a failure shows which field differs.
    expect([description, elsewhere]).toEqual([description, onPage]);
  }
});
