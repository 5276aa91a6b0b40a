import { BaseField } from "../../ui/fields/BaseField";
import { Table } from "../controls/tables/Table";
import { addMissingRows } from "./FieldFinder";
import type { OpenForm } from "./OpenForm";

/**
 * What was typed and refused is no value, and stays with the document until it is mended: whenever the form is opened, it
 * is there again and refused again.
 */
export class RefusedTexts {
  constructor(readonly form: OpenForm) {}

  /** Notes them in the document. */
  keep(): void {
    const { form } = this;
    if (form.mode !== "enabled") return;
    const texts: Record<string, string> = {};
    for (const { dataKey, refusedText } of form.componentsOf(BaseField))
      if (dataKey && refusedText) texts[dataKey] = refusedText;
    for (const table of form.componentsOf(Table)) Object.assign(texts, table.refusedTexts);
    form.document.keepRefused(texts);
  }

  showAgain(): void {
    const { mode, document, fields } = this.form;
    if (mode !== "enabled") return;
    for (const [dataKey, text] of Object.entries(document.refusedTexts)) {
      const row = fields.getRow(dataKey);
      if (row) addMissingRows(row);
      const component = fields.getFieldOrTable(dataKey);
      if (component instanceof Table) component.retype(dataKey, text);
      else if (component instanceof BaseField) component.retype(text);
    }
  }
}
