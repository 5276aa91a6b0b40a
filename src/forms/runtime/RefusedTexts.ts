import { isSameData } from "../../base/values/isSameData";
import { BaseField } from "../../ui/fields/BaseField";
import { BlockTable } from "../controls/measurements/BlockTable";
import { FlexTable } from "../controls/tables/flex/FlexTable";
import { Table } from "../controls/tables/Table";
import { addMissingRows } from "./FieldFinder";
import type { OpenForm } from "./OpenForm";

/**
 * What was typed and refused is no value, and stays with the document until it is mended: whenever the form is opened, it
 * is there again and refused again.
 */
export class RefusedTexts {
  constructor(readonly form: OpenForm) {}

  /** What was typed and isn't in the document, by data key. Once all else is written, it is what was refused. */
  get open(): Readonly<Record<string, string>> {
    const texts: Record<string, string> = {};
    for (const { dataKey, openText } of this.form.componentsOf(BaseField))
      if (dataKey && openText !== undefined) texts[dataKey] = openText;
    for (const table of this.#tables) Object.assign(texts, table.openTexts);
    return texts;
  }

  /** Notes them in the document, while the pages are there to tell. */
  keep(): void {
    const { form } = this;
    if (form.mode !== "enabled" || !form.pages || form.pages.isDestroyed) return;
    const texts = this.open;
    if (isSameData(texts, form.document.refusedTexts)) return;
    form.document.set({ refusedTexts: texts, dirty: true, valid: false });
    form.changes.count += 1;
  }

  /** Enters them anew, with what was being typed on pages that these replace. */
  showAgain(): void {
    const { mode, document, fields, deferredRows } = this.form;
    const { refusedTexts, typedTexts } = document;
    document.typedTexts = {};
    const texts = mode === "enabled" ? Object.entries({ ...refusedTexts, ...typedTexts }) : [];
    if (texts.length) deferredRows.finish();
    for (const [dataKey, text] of texts) {
      const row = fields.getRow(dataKey);
      if (row) addMissingRows(row);
      const field = fields.getField(dataKey);
      if (field instanceof BaseField) field.retype(text);
      else this.#tables.find((table) => dataKey.startsWith(`${table.dataKey}.`))?.retype(dataKey, text);
    }
  }

  get #tables(): readonly (Table | BlockTable | FlexTable)[] {
    const { form } = this;
    return [...form.componentsOf(Table), ...form.componentsOf(BlockTable), ...form.componentsOf(FlexTable)];
  }
}
