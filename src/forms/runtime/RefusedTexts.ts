import { isSameData } from "../../base/values/isSameData";
import { BaseField } from "../../ui/fields/BaseField";
import { BlockTable } from "../controls/measurements/BlockTable";
import { FlexTable } from "../controls/tables/flex/FlexTable";
import { Table } from "../controls/tables/Table";
import { addMissingRows } from "./FieldFinder";
import type { OpenForm } from "./OpenForm";

/**
 * What was typed stays with the document as such until its field has taken it. What is refused is there again and refused
 * again whenever the form is opened, until it is mended; what somebody was typing goes on.
 */
export class RefusedTexts {
  /** What is to be entered anew once the pages are made, by data key. */
  #awaited: ReadonlyMap<string, string> | undefined;

  constructor(readonly form: OpenForm) {}

  /** What was typed and its fields have yet to take, by data key. */
  get open(): Readonly<Record<string, string>> {
    const texts: Record<string, string> = {};
    for (const field of this.form.componentsOf(BaseField)) {
      const { openText } = field;
      if (openText !== undefined && field.dataKey) texts[field.dataKey] = openText;
    }
    for (const table of this.#tables) Object.assign(texts, table.openTexts);
    return texts;
  }

  /** A browser can end without a word: what was refused is noted as soon as its field is left, and what was mended. */
  onLeave({ openText }: BaseField): void {
    const isAnyNoted = Object.keys(this.form.document.refusedTexts).length > 0;
    if (isAnyNoted || openText !== undefined) this.keep();
  }

  /** What takes the place of a noted text counts, even if the browser ends before the field is left. */
  onChange({ dataKey = "" }: BaseField): void {
    if (!this.#awaited?.size && dataKey in this.form.document.refusedTexts) this.keep();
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

  /** Tells a field of pages that are being made that its text is still to come. */
  prepare(field: BaseField): void {
    this.#awaited ??= this.#noted;
    const typedText = this.#awaited.size ? this.#awaited.get(field.dataKey ?? "") : undefined;
    if (typedText !== undefined) field.set({ typedText });
  }

  /** Enters them anew, with what was being typed on pages that these replace. */
  showAgain(): void {
    const { document, fields, deferredRows } = this.form;
    const texts = this.#noted;
    if (texts.size) deferredRows.finish();
    for (const [dataKey, text] of texts) {
      const row = fields.getRow(dataKey);
      if (row) this.form.changes.follow(() => addMissingRows(row));
      const field = fields.getField(dataKey);
      if (field instanceof BaseField) field.retype(text);
      else this.#tables.find((table) => dataKey.startsWith(`${table.dataKey}.`))?.retype(dataKey, text);
    }
    document.typedTexts = {};
    this.#awaited = new Map();
  }

  get #noted(): ReadonlyMap<string, string> {
    const { mode, document } = this.form;
    const texts = { ...document.refusedTexts, ...document.typedTexts };
    return new Map(mode === "enabled" ? Object.entries(texts) : []);
  }

  get #tables(): readonly (Table | BlockTable | FlexTable)[] {
    const { form } = this;
    return [...form.componentsOf(Table), ...form.componentsOf(BlockTable), ...form.componentsOf(FlexTable)];
  }
}
