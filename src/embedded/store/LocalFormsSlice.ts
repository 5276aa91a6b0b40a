/*
 * Holds form summaries in a dictionary by `formId`. Each change puts a new dictionary in place of
 * the old one, so what a reader already holds stays as it was.
 */
import type { LocalFormSummary } from "../../core/embedding/EmbeddedLayer";
import { type Dictionary, keyedBy } from "./dictionaries";
import { Slice } from "./Slice";

export class LocalFormsSlice extends Slice<{ forms: Dictionary<LocalFormSummary> }> {
  constructor() {
    super({ forms: {} });
  }

  setLocalFormsDict(forms: readonly LocalFormSummary[]): void {
    this.update({ forms: byId(forms) });
  }

  /**
   * A form with a known `formId` replaces the stored one whole; its fields aren't merged.
   */
  addLocalForms(forms: readonly LocalFormSummary[]): void {
    this.update({ forms: { ...this.state.forms, ...byId(forms) } });
  }

  updateLocalForm(form: LocalFormSummary): void {
    this.addLocalForms([form]);
  }

  /**
   * Ids that aren't stored are passed over.
   */
  removeLocalForms(formIds: readonly string[]): void {
    const removed = new Set(formIds);
    this.update({
      forms: byId(Object.values(this.state.forms).filter(({ formId }) => !removed.has(formId))),
    });
  }
}

function byId(forms: readonly LocalFormSummary[]): Dictionary<LocalFormSummary> {
  return keyedBy(forms, ({ formId }) => formId);
}
