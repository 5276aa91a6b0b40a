/*
 * Shows one partner in a side panel and lets the user change the notes about it. The controller
 * copies the partner into a draft, the editable fields work on that draft, and Save hands it to
 * the callback from the inputs once the form validates. The panel itself doesn't call the server:
 * storing the draft, updating the original partner and closing after a save are left to whoever
 * supplies the inputs.
 */
import { loaded } from "../../base/records/records";
import { Account } from "../../core/session/Account";
import { ManagePartner } from "../../data/partners/ManagePartner";
import { Button } from "../../ui/buttons/Button";
import { IconButton } from "../../ui/buttons/IconButton";
import { Field, FormOfFields } from "../../ui/fields/Field";
import { FieldForm } from "../../ui/fields/FieldForm";
import type { Named } from "../../ui/grid/columns/Names";
import { ViewController, view } from "../../ui/screens";
import { categoryText } from "../wizard/choices";
import { tierText } from "./partnerColumns";
import "./partners.css";

/**
 * Lets both tag fields take values that aren't among their suggestions: typed text becomes a tag
 * on Enter, and also when the field loses focus, so it isn't lost on the way to the Save button.
 */
const freeTags = { createNewOnEnter: true, createNewOnBlur: true };

export interface DetailsInputs {
  partner: ManagePartner;
  /** Those that any partner has, to be suggested. */
  labels: readonly string[];
  chatPermissions: readonly Named[];
  /**
   * Receives the draft, not the partner that came in, so the receiver has to carry the new values
   * over to its own record.
   */
  save(changed: ManagePartner): Promise<void>;
  hide(): void;
}

/** What the company notes about one partner. It edits a copy, so what isn't saved is forgotten. */
class DetailsController extends ViewController<DetailsInputs> {
  /**
   * Copied once, when the controller is made. Another partner therefore needs a new controller,
   * which the partners window gets by using the partner's key as the key of this screen.
   */
  readonly draft = loaded(ManagePartner, this.inputs.partner.toStored());
  readonly labelStore = this.inputs.labels.map((t) => ({ t }));
  readonly form = new FieldForm();

  /**
   * Upper-casing comes before the Set, so that spellings which differ only in case fall together:
   * "eu", "EU" and "Asia" become "EU" and "ASIA". In the other order, "EU" would be stored twice.
   */
  setLabels = (labels: readonly string[]) =>
    this.draft.set({ labels: [...new Set(labels.map((label) => label.toUpperCase()))] }, "edit");

  /**
   * When validation fails, the callback isn't called and the draft stays as typed. The promise
   * settles only after the callback's own work has ended.
   */
  save = async () => {
    if (this.form.validate()) await this.inputs.save(this.draft);
  };
}

/**
 * Labels use value and onChange instead of bind, because each change has to pass through
 * setLabels. The checkbox for the connection appears only for a user with a service level other
 * than zero, and Save stays disabled until the draft has changed.
 */
export default view(DetailsController, (details: DetailsController) => {
  const { draft, inputs } = details;
  return (
    <aside className="partner-details" aria-label={draft.name}>
      <div className="window-header">
        <div className="window-titles">
          <h2>{draft.name}</h2>
        </div>
        <IconButton glyph="xmark" label="Close details" onClick={inputs.hide} />
      </div>
      <div className="window-body">
        <FormOfFields value={details.form}>
          {draft.disabled && (
            <p className="partner-warning">Account Disabled. Contact support to enable this partner.</p>
          )}
          <Field type="textfield" label="Organization Name" value={draft.name} readOnly />
          {Boolean(Account.getUser()?.serviceLevel) && (
            <Field
              type="checkbox"
              cls="partner-warning"
              boxLabel="Disable Connection"
              tooltip="Stops collaboration with this partner."
              bind={[draft, "connectionDisabled"]}
            />
          )}
          <Field
            type="textfield"
            label="Short Name"
            tooltip="The colloquial name you use for this organization."
            bind={[draft, "shortName"]}
          />
          <Field
            type="textfield"
            label="Code"
            tooltip="Your supplier or partner code, e.g. from the ERP system."
            bind={[draft, "codeName"]}
          />
          <Field
            type="tagfield"
            label="Labels"
            tooltip="Your own labels for this partner, e.g. country or category."
            items={details.labelStore}
            autoSelect={false}
            value={draft.labels}
            onChange={details.setLabels}
            {...freeTags}
          />
          <div className="partner-facts">
            <Field type="textfield" label="Tier" value={tierText(draft.tier)} readOnly />
            <Field type="textfield" label="Country" value={draft.country} readOnly />
            <Field type="textfield" label="Category" value={categoryText(draft.category)} readOnly />
          </div>
          <Field
            type="combo"
            label="Chat Permission"
            tooltip="The chat permission this partner has to interact with your organization."
            bind={[draft, "chatPermission"]}
            items={inputs.chatPermissions}
            displayField="name"
            valueField="value"
            editable={false}
            forceSelection
          />
          <Field
            type="tagfield"
            label="Default Match Values"
            tooltip="Determines if the partner receives resources automatically based on supplier codes, categories, locations etc."
            bind={[draft, "defaultTemplateMatches"]}
            hideTrigger
            triggerOnClick={false}
            {...freeTags}
          />
        </FormOfFields>
      </div>
      <div className="window-foot">
        <Button look="primary" disabled={!draft.isChanged} onClick={details.save}>
          Save
        </Button>
      </div>
    </aside>
  );
});
