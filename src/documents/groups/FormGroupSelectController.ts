import { View } from "../../base/records/View";
import type { AbstractForm } from "../../data/documents/AbstractForm";
import { takeOver } from "../../data/documents/takeOver";
import type { FormGroup } from "../../data/formGroups/FormGroup";
import { FormGroupService } from "../../data/formGroups/FormGroupService";
import { FormGroups } from "../../data/formGroups/FormGroups";
import { type AnyController, ViewController } from "../../ui/screens";
import { UI } from "../../ui/UI";

export interface FormGroupSelectInputs {
  /** A document of the server. Its `formGroupIds` follow each tick. */
  form: AbstractForm;
  animateTarget?: Element;
}

/** Puts a document into groups and takes it out of them. Each tick is sent at once. */
export class FormGroupSelectController extends ViewController<FormGroupSelectInputs> {
  readonly groups = new View(FormGroups, {
    filter: ({ templateIds }) =>
      !templateIds.length || templateIds.includes(this.inputs.form.templateId ?? ""),
  });

  constructor(inputs: FormGroupSelectInputs, parent?: AnyController) {
    super(inputs, parent);
    void this.#load();
  }

  isIn({ formGroupId = "" }: FormGroup): boolean {
    return this.inputs.form.formGroupIds.includes(formGroupId);
  }

  async toggle(group: FormGroup): Promise<void> {
    const { form } = this.inputs;
    const { formGroupId = "" } = group;
    const adds = !this.isIn(group);
    await this.attempt(async () => {
      await FormGroupService[adds ? "add" : "remove"](form.formId ?? "", formGroupId);
      const others = form.formGroupIds.filter((id) => id !== formGroupId);
      takeOver(form, { formGroupIds: adds ? [formGroupId, ...others] : others });
    }, this.savingText);
  }

  async #load(): Promise<void> {
    if (!(await this.loadOrClose(FormGroups)) || this.groups.length) return;
    UI.ghostMsg("No groups defined for this template.");
    this.end();
  }
}
