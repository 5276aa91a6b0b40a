/*
 * Offers the groups that fit a document's template and moves the document in and out of them. A
 * toggle sends one request and then writes the new ids into the form, the same object that `isIn`
 * reads. Loading starts in the constructor, and the window ends itself if no group fits.
 */
import { reportFailure } from "../../base/events/reportFailure";
import { View } from "../../base/records/View";
import type { AbstractForm } from "../../data/documents/AbstractForm";
import { takeOver } from "../../data/documents/takeOver";
import type { FormGroup } from "../../data/formGroups/FormGroup";
import { FormGroupService } from "../../data/formGroups/FormGroupService";
import { FormGroups } from "../../data/formGroups/FormGroups";
import { FormIO } from "../../data/remoteForms/FormIO";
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
    // Fixed before the request, so that the call and the list written after it agree on the
    // direction.
    const adds = !this.isIn(group);
    const isDone = await this.attempt(async () => {
      await FormGroupService[adds ? "add" : "remove"](form.formId ?? "", formGroupId);
      // Read after the answer, so ids that other ticks changed meanwhile are kept. Taking the id
      // out first rules out a duplicate: adding "b" to ["a", "b"] gives ["b", "a"].
      const others = form.formGroupIds.filter((id) => id !== formGroupId);
      takeOver(form, { formGroupIds: adds ? [formGroupId, ...others] : others });
    }, this.savingText);
    if (isDone) return;
    // The answer may have been lost on its way: only the server knows.
    const present = await FormIO.load(form.formId ?? "").catch(reportFailure);
    if (present) takeOver(form, { formGroupIds: present.formGroupIds });
  }

  async #load(): Promise<void> {
    // A load that did not succeed returns here too, without the message about missing groups.
    if (!(await this.loadOrClose(FormGroups)) || this.groups.length) return;
    UI.ghostMsg("No groups defined for this template.");
    this.end();
  }
}
