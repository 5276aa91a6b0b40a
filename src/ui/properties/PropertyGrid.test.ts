/*
 * Checks which editor a property gets from its value or settings, that a boolean can be emptied,
 * and that a new source spares a running edit. The edits are started on the grid's own editing
 * model, with nothing drawn, and the outcome is read from the field or from getSource.
 */
import { expect, test } from "vitest";
import "../fields/views";
import type { ComboBox } from "../fields/ComboBox";
import { PropertyGrid } from "./PropertyGrid";

function edit(properties: PropertyGrid, name: string) {
  const { grid } = properties;
  const property = properties.properties.records.find((one) => one.name === name);
  const column = grid.columns.find("value");
  if (!property || !column) throw new Error(`There is no "${name}".`);
  grid.editing.start(property, column);
  return grid.editing.edit?.field;
}

test("each property has the editor of its value, or its own", () => {
  const properties = new PropertyGrid({
    source: { title: "A", width: 5, hidden: true, since: new Date(2026, 0, 1), list: "x" },
    sourceConfig: { list: { editor: { xtype: "combo" } } },
  });
  const types = ["title", "width", "hidden", "since", "list"].map((name) => edit(properties, name)?.type);
  expect(types).toEqual(["textfield", "numberfield", "combo", "datefield", "combo"]);
  // editorOf puts this mark on its copy of a given editor; the usual ones go without it.
  expect(edit(properties, "list")?.get("isPropertyGridComponent")).toBe(true);
});

test("a true or false property can be set to none", () => {
  const properties = new PropertyGrid({ source: { hidden: true } });
  const field = edit(properties, "hidden") as ComboBox;
  expect(field.text).toBe("true");
  // The third item carries null, so the value becomes null rather than false.
  field.pick(field.allItems[2]);
  properties.grid.editing.complete();
  expect(properties.getSource()).toEqual({ hidden: null });
});

test("properties that are shown anew leave an edit as it is, unless its property is gone", () => {
  const properties = new PropertyGrid({ source: { title: "A" } });
  const end = properties.grid.follow();
  edit(properties, "title")?.enterText("New");
  // The edit outlives the load because "title" is still in the source, though its value is now
  // "B".
  properties.setSource({ title: "B", width: 5 });
  expect(properties.grid.editing.edit?.field.text).toBe("New");
  properties.setSource({ width: 5 });
  expect(properties.grid.editing.edit).toBe(undefined);
  end();
});
