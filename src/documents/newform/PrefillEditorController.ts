/*
 * Builds a value grid for some of a template's fields and answers with the data entered there. The
 * constructor starts the setup without waiting for it, so the values appear later.
 */
import type { DataEntry } from "../../base/entries/DataEntry";
import type { Template } from "../../data/templates/Template";
import { DataValuesViewController } from "../../forms/valueGrid/DataValuesViewController";
import type { AnyController } from "../../ui/screens";

export interface PrefillEditorInputs {
  /** The template of the new documents. */
  template: Template;
  prefillFields: readonly { targetKey: string }[];
}

/** Asks for the values that all documents of a batch start with. */
export class PrefillEditorController extends DataValuesViewController<PrefillEditorInputs, DataEntry[]> {
  constructor(inputs: PrefillEditorInputs, parent?: AnyController) {
    super(inputs, parent);
    const { template, prefillFields } = inputs;
    const keys = new Set(prefillFields.map(({ targetKey }) => targetKey));
    // Keeps the order of the key map, not that of prefillFields, and passes over keys that the
    // template lacks.
    const fields = template.keyMap.filter(({ key }) => keys.has(key));
    void this.setup(template, fields, { showKeyInDisplayName: true, nameColumn: { width: 200 } });
  }

  confirm = (): void => {
    // An edit that can't be completed keeps the editor open.
    if (this.completeEdit()) this.answerWith(this.getFormData());
  };
}
