import { loaded } from "../../base/records/records";
import { ManagePartner } from "../../data/partners/ManagePartner";
import { FieldForm } from "../../ui/fields/FieldForm";
import type { Named } from "../../ui/grid/columns/Names";
import { ViewController } from "../../ui/screens";

export interface DetailsInputs {
  partner: ManagePartner;
  /** Those that any partner has, to be suggested. */
  labels: readonly string[];
  chatPermissions: readonly Named[];
  save(changed: ManagePartner): Promise<void>;
  hide(): void;
}

/** What the company notes about one partner. It edits a copy, so what isn't saved is forgotten. */
export class DetailsController extends ViewController<DetailsInputs> {
  readonly draft = loaded(ManagePartner, this.inputs.partner.toStored());
  readonly labelStore = this.inputs.labels.map((t) => ({ t }));
  readonly form = new FieldForm();

  setLabels = (labels: readonly string[]) =>
    this.draft.set({ labels: [...new Set(labels.map((label) => label.toUpperCase()))] }, "edit");

  save = async () => {
    if (this.form.validate()) await this.inputs.save(this.draft);
  };
}
