import { Tag, type TagRow } from "../../ui/fields/Tag";
import { readTags } from "./hooks/prepareField";
import type { OpenForm } from "./OpenForm";

/** Takes over what changes in fields that hold several values. Each value is a row in the document. */
export class Tags {
  constructor(readonly form: OpenForm) {}

  onChange(field: Tag): void {
    const { dataKey } = field;
    if (this.form.isReadOnly || !dataKey) return;
    this.form.changes.during(() => {
      const { rows } = field;
      this.#dropMissing(field, dataKey, rows);
      if (!rows.length) this.form.values.setValue(dataKey, null, field);
      rows.forEach((row, position) => {
        for (const [property, value] of Object.entries(row)) {
          const shownIn = property === "_" ? field : undefined;
          this.form.values.setValue(`${dataKey}.${position}.${property}`, value, shownIn);
        }
      });
      this.form.repeaters.show(dataKey, rows);
    });
  }

  /** Shows what others than the field have written as one of its choices, and returns that field. */
  showChoice(dataKey: string): Tag | undefined {
    const [, key = ""] = /^(.+)\.\d+\._$/.exec(dataKey) ?? [];
    const field = this.form.fields.getField(key);
    if (!(field instanceof Tag)) return undefined;
    field.silently(() => field.setValue(readTags(this.form, key).map(({ _ }) => _)));
    this.form.repeaters.show(key, field.rows);
    return field;
  }

  /** The choices have stayed under another filter, and what is stored beside each follows its item. */
  onItemChange(field: Tag): void {
    field.rows.forEach(({ _: value }, position) => {
      this.form.lists.onItemChange(field, `${field.dataKey}.${position}._`, value);
    });
  }

  /** Rows whose value isn't chosen any more go, with all that belongs to them. */
  #dropMissing(field: Tag, dataKey: string, rows: readonly TagRow[]): void {
    const chosen = new Set(rows.map(({ _ }) => _));
    const { document } = this.form;
    for (let row = document.countData(dataKey) - 1; row >= 0; row -= 1) {
      if (!chosen.has(document.getValue(`${dataKey}.${row}._`))) this.form.rows.onDelete(field, row);
    }
  }
}
