/*
 * Builds a real column from the settings made for each kind of field, then checks its id, label,
 * width and editor and the text it shows for a stored value.
 */
import { expect, test } from "vitest";
import { ListItem } from "../../data/lists/ListItem";
import { Column } from "../../ui/grid/columns/Column";
import { getCustomFieldColumnConfig } from "./getCustomFieldColumnConfig";

/**
 * Rows hold the key and the cell shows its text, so "fail" comes out as "Fail".
 */
const options = { pass: "Pass", fail: "Fail" };

test.each([
  [{ type: "string" }, 150, "textfield", "a\nb", "a\nb"],
  [{ type: "string", isMultiline: true, width: 300 }, 300, "textarea", "a\nb", "a\nb"],
  [{ type: "string", options }, 150, "combo", "fail", "Fail"],
  [{ type: "string", options, isMultiline: true }, 150, "multilinecombo", "pass", "Pass"],
  [{ type: "number" }, 120, "numberfield", 2.5, "2.5"],
  [{ type: "date" }, 120, "datefield", "2027-05-01", "01 May 2027"],
  [{ type: "other" }, 120, undefined, "x", "x"],
])("%j", (field, width, xtype, value, text) => {
  const settings = getCustomFieldColumnConfig<ListItem>({ name: "x", displayName: "X", ...field } as never);
  const column = new Column(settings);
  expect([column.id, column.label, column.width]).toEqual(["cf-x", "X", width]);
  // An unknown type such as "other" gets no editor, so the xtype is undefined and the value shows
  // as it is.
  expect((settings.editor as { xtype?: string } | undefined)?.xtype).toBe(xtype);
  expect(column.textOf(new ListItem({ "cf-x": value } as never))).toBe(text);
});
