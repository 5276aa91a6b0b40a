/*
 * Enters the same texts in six ways and expects the same stored values from them, whichever
 * decimal mark the text and the user have. The fields, the table columns and the repeated row are
 * made from enteredTexts, where the position links a text to its key and its expected value. A way
 * builds its own form, template or designer, and has to return the values in the order of the
 * keys, as they are compared by position.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { ManualClock, setClock } from "../../../base/dates/clock";
import { separators } from "../../../base/numbers/numberFormat";
import type { PageComponent } from "../../../base/templates/PageComponent";
import { enteredTexts } from "../../../base/testing/enteredTexts";
import type { DynamicPanel } from "../../../forms/controls/rows/DynamicPanel";
import { pasteRows } from "../../../forms/controls/rows/pasteRows";
import type { Table } from "../../../forms/controls/tables/Table";
import { openTestForm } from "../../../forms/runtime/testing/openTestForm";
import type { BaseField } from "../../../ui/fields/BaseField";
import { openDesigner, pageOf, templateOf } from "../../testing/openDesigner";
import { DefaultDataController } from "./DefaultDataController";

beforeEach(() => setClock(new ManualClock()));
// The separators are one shared object that the test changes in place; without this, a later test
// could start with a decimal comma.
afterEach(() => {
  setClock();
  Object.assign(separators, { decimal: ".", thousands: "," });
});

/**
 * A type of field in enteredTexts that has no entry here would give a column without an xtype.
 */
const columnTypes: Record<string, string> = {
  numberfield: "numbercol",
  textfield: "gridcol",
  datefield: "datecol",
  timefield: "timecol",
  combo: "listcol",
};
const keys = enteredTexts.map((_, at) => `f${at}`);
const fields = enteredTexts.map(([field], at): PageComponent => ({ ...field, key: keys[at] }));
const columns = fields.map((field) => ({ ...field, xtype: columnTypes[field.xtype] }));
const row = { xtype: "container", itemId: "_row", items: fields };

/** Enters a text into each field in one way, and returns what the document holds then. */
const ways: Record<string, (texts: readonly string[]) => unknown[]> = {
  "typed into fields"(texts) {
    const { find, stored } = open(fields);
    for (const [at, text] of texts.entries()) {
      const field = find<BaseField>(keys[at]);
      field.enter();
      field.enterText(text);
      field.leave();
    }
    return stored("");
  },
  "typed into cells"(texts) {
    const { find, stored } = open([{ xtype: "table", key: "t", columns }]);
    const { grid, source } = find<Table>("t");
    for (const [at, text] of texts.entries()) {
      grid.editing.start(source.records[0], grid.columns.shown[at]);
      grid.editing.edit?.field.enterText(text);
      grid.editing.complete();
    }
    return stored("t.0.");
  },
  "pasted into a table"(texts) {
    const { find, stored } = open([{ xtype: "table", key: "t", clipboard: true, columns }]);
    find<Table>("t").grid.clipboard.putCellData(texts.join("\t"));
    return stored("t.0.");
  },
  "pasted into a repeated panel"(texts) {
    const { find, stored } = open([{ xtype: "dynamicpanel", key: "p", items: [row] }]);
    const panel = find<DynamicPanel>("p");
    // Pasting starts at the first field of the first row: the panel's first child is the row, and
    // the first child of that is the field f0.
    pasteRows(panel, panel.children[0].children[0], texts.join("\t"));
    return stored("p.0.");
  },
  "entered as default values"(texts) {
    const template = templateOf([pageOf(fields)], { defaultData: [{ name: "One", data: [] }] });
    const editor = new DefaultDataController({ template });
    editor.sets.selection.select(editor.sets.rows.records[0]);
    editor.addItem(keys[0]);
    editor.entries.clipboard.putCellData(texts.map((text, at) => `${keys[at]}\t${text}`).join("\n"));
    // Nothing is awaited between the paste and the reading of the template. The entry added in
    // between belongs to no field, and the filter below leaves it out.
    editor.addItem("none");
    return template.defaultData[0].data.filter(({ k }) => keys.includes(k)).map(({ v }) => v);
  },
  "typed as what a template proposes"(texts) {
    const { properties, select, items } = openDesigner([pageOf(fields)]);
    return texts.map((text, at) => {
      select(`_${keys[at]}`);
      properties.setProperty("value", text);
      return items()[at].value;
    });
  },
};

function open(components: PageComponent[]) {
  const { find, form, document } = openTestForm(components);
  const stored = (path: string) => {
    // Flushed first, so that values still waiting in the form are in the document when it is read.
    form.values.flush();
    return keys.map((key) => document.getValue(path + key));
  };
  return { find, stored };
}

/**
 * The three ways whose name starts with "typed" get two cases, the other three get four, which
 * makes 18. Renaming a way can therefore change how it is tested.
 */
const marks = [".", ","];
/** Only a typed number has to have the user's own mark: other programs write what they like. */
const cases = Object.keys(ways).flatMap((way) =>
  marks.flatMap((decimal) =>
    marks.filter((own) => own === decimal || !way.startsWith("typed")).map((own) => [way, decimal, own]),
  ),
);

test.each(cases)(
  "a text %s is the same value everywhere, with the decimal mark %s for a user of %s",
  (way, decimal, own) => {
    // Set before the way runs, so that its fields are made with the user's marks.
    Object.assign(separators, { decimal: own, thousands: own === "." ? "," : "." });
    const texts = enteredTexts.map(([{ xtype }, text]) =>
      xtype === "numberfield" ? text.replace(".", decimal) : text,
    );
    expect(ways[way](texts)).toEqual(enteredTexts.map(([, , stored]) => stored));
  },
);
