/*
 * Draws the wizard: one of three steps, with a foot whose buttons depend on the step. The
 * controller's model decides which step is shown and whether one can go on; the buttons only call
 * the controller. Entries live in the model's records, so they outlast a step that is taken off
 * the screen. The one piece of state kept here is which templates were selected when the picker
 * opened.
 */
import { observer } from "mobx-react-lite";
import { useState } from "react";
import { Data } from "../../base/reference/Data";
import { Button } from "../../ui/buttons/Button";
import { IconButton } from "../../ui/buttons/IconButton";
import { Field, FormOfFields } from "../../ui/fields/Field";
import { Grid } from "../../ui/grid/view/Grid";
import { view } from "../../ui/screens";
import { CreateController } from "./CreateController";
import { tiers } from "./choices";
import "./wizard.css";

type StepProps = { wizard: CreateController };

export default view(CreateController, (wizard: CreateController) => {
  const { activeTabName: step, btnNextDisabled, warningMessage } = wizard.model;
  // One component for each step name. They are constants declared further down, so this lookup has
  // to stay inside the function and can't move to the top of the module.
  const Shown = { general: General, templates: TemplateChoice, users: Users }[step];
  // "Share" and "Next" take the same place but have different keys, so React replaces one button
  // with the other instead of reusing it. The label of "Next" names the step to come: from the
  // details that is the users step if a template was passed in, otherwise the templates. A warning
  // blocks both buttons, "Next" by way of btnNextDisabled.
  return (
    <div className="wizard">
      <Shown wizard={wizard} />
      <div className="window-foot">
        {step !== "general" && (
          <Button glyph="angle-left" onClick={wizard.back}>
            Back
          </Button>
        )}
        {wizard.batchImportVisible && (
          <Button glyph="paste" onClick={wizard.batchImportFromClipboard}>
            Batch Import
          </Button>
        )}
        <span className="space" />
        {step === "users" ? (
          <Button
            key="share"
            glyph="share"
            look="primary"
            disabled={Boolean(warningMessage)}
            onClick={wizard.share}
          >
            Share
          </Button>
        ) : (
          <Button key="next" look="primary" disabled={btnNextDisabled} onClick={wizard.next}>
            {step === "general" && !wizard.inputs.template ? "Select Templates" : "Add users"}
          </Button>
        )}
      </div>
    </div>
  );
});

const General = observer(({ wizard }: StepProps) => {
  const { tenant, existing, warningMessage } = wizard.model;
  const { existingTenants, requireComplete } = wizard.inputs;
  // Picking an organization that exists disables every field but the name, which stays open so
  // that another can be chosen or typed.
  const disabled = Boolean(existing);
  // Shared by category and tier, where a value can only be picked from the list. Country accepts
  // typing, so it doesn't take these.
  const listOnly = { disabled, editable: false, forceSelection: true, valueField: "v" };
  return (
    <FormOfFields value={wizard.details}>
      <div className="wizard-step wizard-details">
        <Field
          type="combo"
          cls="wide"
          label="Organization Name"
          tooltip="The full legal entity name."
          bind={[tenant, "name"]}
          items={existingTenants ?? none}
          displayField="name"
          valueField="clientId"
          allowBlank={false}
          validateOnFocusLeave={false}
          autoFocus
        />
        {/* Below the name: above it, they would move it away from its open list. */}
        {warningMessage && (
          <p className="wizard-warning wide" role="alert">
            {warningMessage}
          </p>
        )}
        {existing?.isAwaited && <p className="wide">{AWAITED}</p>}
        <Field
          type="textfield"
          label="Short Name"
          tooltip="The colloquial name you use for this organization."
          bind={[tenant, "shortName"]}
          allowBlank={false}
          disabled={disabled}
        />
        <Field
          type="textfield"
          label="System Code"
          tooltip="The system code you use for this organization, e.g. from your ERP."
          bind={[tenant, "codeName"]}
          disabled={disabled}
        />
        <Field
          type="textfield"
          cls="wide"
          label="Address"
          bind={[tenant, "address"]}
          allowBlank={!requireComplete}
          disabled={disabled}
        />
        <Field
          type="combo"
          label="Country"
          bind={[tenant, "country"]}
          items={Data.countries}
          forceSelection
          allowBlank={false}
          disabled={disabled}
        />
        <Field type="textfield" label="Phone" bind={[tenant, "phone"]} disabled={disabled} />
        <Field
          type="combo"
          label="Category"
          bind={[tenant, "category"]}
          items={Data.clientCategories}
          allowBlank={false}
          {...listOnly}
        />
        <Field
          type="combo"
          label="Tier"
          tooltip="The supply chain tier level of this organization."
          bind={[tenant, "tier"]}
          items={tiers}
          allowBlank={!requireComplete}
          {...listOnly}
        />
      </div>
    </FormOfFields>
  );
});

const AWAITED = "Nobody has signed in there yet. Whom you add is invited in place of those before.";
/**
 * One constant array, so the name field gets the same items at each render when no organizations
 * are passed in.
 */
const none = [] as const;

const TemplateChoice = observer(({ wizard }: StepProps) => {
  // The selection is the ids from before the picker opened plus those ticked since. With "a"
  // selected, opening offers the rest; ticking "b" selects "a" and "b", and "b" stays in the list
  // with its tick. After closing, "b" is no longer offered and appears only in the list below.
  const { availableTemplates, selectedTemplates, templateIds, lockTemplates } = wizard.model;
  // The picker starts empty each time: it offers what wasn't selected when it opened.
  const [before, setBefore] = useState<readonly string[]>();
  // While the picker is closed this is the whole selection, so its value is empty. While it is
  // open this stays fixed, or a ticked template would vanish from the list at once.
  const kept = before ?? templateIds;
  return (
    <div className="wizard-step">
      <Field
        type="vexo-multiselect"
        emptyText="Select Templates"
        items={availableTemplates.filter(({ value }) => !kept.includes(value))}
        displayField="name"
        valueField="value"
        disabled={lockTemplates}
        value={templateIds.filter((id) => !kept.includes(id))}
        onChange={(ticked: string[]) => before && wizard.selectTemplates([...before, ...ticked])}
        field={(picker) => {
          // Reads the model at the time of the event, since the ids captured by the render that
          // set up this handler may be outdated by then.
          picker.on("expand", () => setBefore(wizard.model.templateIds));
          // Without a remembered selection, a change reported by the closed picker is ignored.
          picker.on("collapse", () => setBefore(undefined));
        }}
      />
      {!selectedTemplates.length && <p className="wizard-hint">No templates selected</p>}
      <ul className="wizard-templates" aria-label="Selected templates">
        {selectedTemplates.map(({ value, name }) => (
          <li key={value}>
            {name}
            <IconButton
              glyph="trash-can"
              label={`Remove ${name}`}
              disabled={lockTemplates}
              onClick={() => wizard.selectTemplates(templateIds.filter((id) => id !== value))}
            />
          </li>
        ))}
      </ul>
    </div>
  );
});

const Users = observer(({ wizard }: StepProps) => {
  const { existing, mayInvite } = wizard.model;
  // True for a new organization and for one where nobody has signed in yet. Only the second has an
  // existing record, and so the note.
  if (mayInvite)
    return (
      <>
        {existing && <p className="wizard-awaited">{AWAITED}</p>}
        <Grid grid={wizard.users} label="Users" inheritsFocus />
      </>
    );
  // Here an existing organization is certain, since mayInvite is true without one. Sharing still
  // works from this step: the model then sends an empty list of users.
  return (
    <div className="wizard-step">
      <p className="wizard-hint">
        {existing?.name} has an account already. Its own administrators add its users.
      </p>
    </div>
  );
});
