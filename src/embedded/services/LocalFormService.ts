/*
 * Passes each change straight to the `localForms` part of the store, without a request or a copy
 * of its own: `setForms` a whole list, the others additions, updates and, by id alone, removals.
 */
import type { LocalFormSummary } from "../../core/embedding/EmbeddedLayer";
import { store } from "../store/store";

/** The documents of this device, pushed in by the main layer. */
export class LocalFormService {
  async setForms(forms: readonly LocalFormSummary[]): Promise<void> {
    store.localForms.setLocalFormsDict(forms);
  }

  addForms(forms: readonly LocalFormSummary[]): void {
    store.localForms.addLocalForms(forms);
  }

  updateForm(form: LocalFormSummary): void {
    store.localForms.updateLocalForm(form);
  }

  removeForms(formIds: readonly string[]): void {
    store.localForms.removeLocalForms(formIds);
  }
}
