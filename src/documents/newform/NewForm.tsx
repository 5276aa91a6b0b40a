/*
 * Draws the dialog in which a template or merge target is picked for new documents. All state
 * lives in the controller and its NewFormModel; the components observe these, write the choices
 * back through field bindings and call the controller for everything else. The flag
 * isSendToPartners swaps the body between the template grid and the partner list, and the buttons
 * change with it. Create only closes the dialog with the model's choice.
 */
import { observer } from "mobx-react-lite";
import { Const } from "../../base/reference/Const";
import { Button } from "../../ui/buttons/Button";
import { IconButton } from "../../ui/buttons/IconButton";
import { Field } from "../../ui/fields/Field";
import { SearchField } from "../../ui/fields/SearchField";
import { Grid } from "../../ui/grid/view/Grid";
import type { Icon } from "../../ui/icons";
import { pageSize } from "../../ui/pageSize";
import { view } from "../../ui/screens";
import { Window } from "../../ui/windows/Window";
import { NewFormController } from "./NewFormController";
import type { NewFormModel } from "./NewFormModel";
import "./newForm.css";

interface DialogProps {
  dialog: NewFormController;
}

/**
 * Actions without an entry fall back to "plus" in Buttons, and so does a missing action, which is
 * looked up as 0.
 */
const actionGlyphs: Readonly<Record<number, Icon>> = {
  [Const.MERGE_ACTION_CREATE_AS_PARENT]: "arrow-up",
  [Const.MERGE_ACTION_COPY]: "copy",
};

/**
 * Shared by the fields in Choices, which are shown only when there is something to decide, so none
 * of them may be left blank.
 */
const required = { type: "combo", allowBlank: false, forceSelection: true, width: "100%" } as const;

export default view(NewFormController, (dialog) => (
  <Window
    title="Create New"
    subtitle={<Origin dialog={dialog} />}
    width={640}
    height="100%"
    className="new-form"
    origin={dialog.inputs.animateTarget}
    onClose={() => dialog.close()}
    submitsOnEnter
    buttons={<Buttons dialog={dialog} />}
  >
    {dialog.model.isSendToPartners ? <Partners model={dialog.model} /> : <Targets dialog={dialog} />}
  </Window>
));

/**
 * Clearing empties model.forms, so the text turns to the template hint by itself and the button
 * goes with it.
 */
const Origin = observer(({ dialog }: DialogProps) => {
  const { length } = dialog.model.forms;
  if (!length) return "by selecting a template below";
  return (
    <>
      based on <b>{length} selected</b>
      {dialog.inputs.allowDeselect && (
        <button type="button" className="new-form-clear" onClick={dialog.clearSelected}>
          (clear selected)
        </button>
      )}
    </>
  );
});

/**
 * Choices is keyed by the selected record: another row mounts fresh fields, so nothing typed for
 * the previous template lingers in them.
 */
const Targets = observer(({ dialog }: DialogProps) => (
  <>
    <div className="new-form-search">
      <SearchField hint="Search" autoFocus value={dialog.model.searchTerm} onSearch={dialog.search} />
      <ShrinkingButton glyph="arrows-rotate" text="Refresh Templates" onClick={dialog.refreshTemplates} />
    </div>
    <Grid grid={dialog.grid} label="Templates" />
    <Choices key={dialog.selection.record?.key} model={dialog.model} />
  </>
));

/**
 * A field appears only for two or more items. A single action or output needs none, because the
 * model's select() has already set it. The last two fields bind the number in "v", the first one
 * the name of a data set.
 */
const Choices = observer(({ model }: { model: NewFormModel }) => (
  <div className="new-form-choices">
    {model.templateDefaults.length > 1 && (
      <Field
        {...required}
        emptyText="Select Type"
        openOnFocus
        items={model.templateDefaults}
        bind={[model, "defaultDataSetName"]}
      />
    )}
    {model.mergeActions.length > 1 && (
      <Field
        {...required}
        emptyText="Select Action"
        editable={false}
        valueField="v"
        items={model.mergeActions}
        bind={[model, "mergeAction"]}
      />
    )}
    {model.mergeOutputs.length > 1 && (
      <Field
        {...required}
        emptyText="Select Expected Output"
        editable={false}
        valueField="v"
        items={model.mergeOutputs}
        bind={[model, "mergeOutput"]}
      />
    )}
  </div>
));

/**
 * Ticks count as chosen at once, so the list below follows while the drop-down is open. On
 * collapse keepTicked turns them into added partners, which also takes them out of the offered
 * items.
 */
const Partners = observer(({ model: { partners, selectedTemplate } }: { model: NewFormModel }) => (
  <>
    <p>
      Create and send <b>"{selectedTemplate?.name}"</b> to the following partners
    </p>
    <Field
      type="vexo-multiselect"
      emptyText="Select Partners"
      width="100%"
      valueField="id"
      displayField="name"
      items={partners.offered}
      bind={[partners, "ticked"]}
      field={(field) => void field.on("collapse", partners.keepTicked)}
    />
    <ul className="new-form-partners" aria-label="Chosen partners">
      {partners.chosen.map((partner) => (
        <li key={partner.id}>
          {partner.name}
          <IconButton
            glyph="xmark"
            label={`Remove ${partner.name}`}
            onClick={() => partners.remove(partner)}
          />
        </li>
      ))}
      {!partners.chosen.length && <li className="none">No partners selected</li>}
    </ul>
  </>
));

/**
 * Sharing needs only the required inputs, whereas Create needs a complete choice: in the partner
 * view it stays disabled until at least one partner is chosen.
 */
const Buttons = observer(({ dialog }: DialogProps) => {
  const { model } = dialog;
  return (
    <>
      {model.isSendToPartners && (
        <ShrinkingButton glyph="arrow-left" text="Back" onClick={dialog.showTemplates} />
      )}
      {!model.isSendToPartners && model.canSendToPartners && (
        <ShrinkingButton
          glyph="share"
          text="Share To Partners"
          disabled={!model.hasRequiredInputs}
          onClick={() => dialog.showPartners()}
        />
      )}
      <Button
        look="primary"
        className="new-form-create"
        glyph={actionGlyphs[model.mergeAction ?? 0] ?? "plus"}
        disabled={!model.choice}
        onClick={dialog.create}
      >
        <span>{createText(model)}</span>
      </Button>
    </>
  );
});

function createText({ selected, mergeAction }: NewFormModel): string {
  const name = selected?.name ?? "";
  // Without an action, "Visit" becomes "Create Visit", while "Create Report" stays as it is. With
  // an action the name stands alone. With nothing selected, trim leaves just "Create".
  return mergeAction || name.startsWith("Create ") ? name : `Create ${name}`.trim();
}

interface ShrinkingButtonProps {
  glyph: Icon;
  text: string;
  disabled?: boolean;
  /**
   * The result is ignored, so handlers that return a promise, such as refreshTemplates, fit as
   * well.
   */
  onClick: () => unknown;
}

/** Only its icon on a narrow page. */
const ShrinkingButton = observer(({ text, ...button }: ShrinkingButtonProps) =>
  pageSize.width < 450 ? <IconButton label={text} {...button} /> : <Button {...button}>{text}</Button>,
);
