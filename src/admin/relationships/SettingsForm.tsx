/*
 * Shows the fields of one relationship, each bound directly to the draft, so an entry is in the
 * draft at once and the controller can compare it with what is saved. The action comes first and
 * decides whether the rest is shown. The same form serves a target and the defaults: fields that
 * just one of them has depend on the kind of values or on whether the draft has a target. The
 * toggle for the rows opens their grid in the controller, not here.
 */
import { observer } from "mobx-react-lite";
import { useCallback } from "react";
import { MergeTemplate } from "../../data/merging/MergeTemplate";
import { ToggleGroup } from "../../ui/buttons/ToggleGroup";
import { type Binding, Field } from "../../ui/fields/Field";
import { type ListItem, valueIn } from "../../ui/fields/lists/items";
import { type Draft, rowLists } from "./Draft";
import { isTopLevel } from "./KeyPickers";
import type { Relationship } from "./Relationships";
import type { RelationshipsController } from "./RelationshipsController";
import { rowKinds } from "./RowGrid";

type Props = { editor: RelationshipsController; draft: Draft };

/**
 * The lists hold records such as { value: "rows", name: "ROWS (rows)" }: the name is shown, and
 * the value goes into the draft.
 */
const named = { valueField: "value", displayField: "name", forceSelection: true };
/**
 * For keys of the origin. They are optional, so the user can empty them again.
 */
const key = { ...named, clearable: true };
/**
 * For short fixed lists, where the user picks and doesn't type.
 */
const option = { ...named, editable: false };
/** "Save" is enabled with the first letter. */
const text = { checkChangeBuffer: 0 };
const FILTER_TIP = "Auto-selects this target if this field on the origin equals this value.";

/**
 * Label, word for the tooltip, and property. The property is used twice: "sourceRestrictions"
 * names both the list in the options and the field of the values, so the two have to be spelled
 * alike.
 */
const restricted = [
  ["Source Restrictions", "source", "sourceRestrictions"],
  ["Target Restrictions", "target", "targetRestrictions"],
] as const;

/** The fields of a relationship. Without an action, the others mean nothing. */
export const SettingsForm = observer(({ editor, draft }: Props) => (
  <div className="relationship-fields">
    <Field
      type="vexo-enumfield"
      label="Action"
      tooltip="Select what actions are available for this target."
      emptyText="Select Action"
      store={editor.options.actions}
      bind={[draft.values, "action"]}
      {...option}
    />
    {draft.hasAction && (
      <>
        <OfferFields editor={editor} draft={draft} />
        <ToggleGroup
          label="Rows"
          vertical
          mayBeNone
          choices={rowLists.map((list) => ({
            value: list,
            text: rowKinds[list].title,
            hidden: list === "prefillFields" && !draft.target,
          }))}
          value={editor.rowGrid?.list}
          onChange={editor.showRows}
        />
        <KeyFields draft={draft} />
      </>
    )}
  </div>
));

/** When the relationship is offered, and what it makes. */
function OfferFields({ editor: { options }, draft: { values } }: Props) {
  // The kind of values decides the first field. A target stands for one template and can be given
  // a name of its own, while the defaults apply to many and say which targets are available
  // instead. The fields after it are shared by both.
  return (
    <>
      {values instanceof MergeTemplate ? (
        <Field
          type="textfield"
          label="Name"
          tooltip="Show to users under this name instead of the template name."
          bind={[values, "name"]}
          {...text}
        />
      ) : (
        <Field
          type="vexo-enumfield"
          label="Target"
          tooltip="Select what target templates are available for this setting."
          emptyText="Select Target"
          store={options.targets}
          bind={[values, "target"]}
          {...option}
        />
      )}
      {restricted.map(([label, part, name]) => (
        <Field
          key={name}
          type="combo"
          label={label}
          tooltip={`Select which restrictions apply to the ${part} of this operation.`}
          emptyText="None"
          store={options[name]}
          bind={[values, name]}
          {...option}
        />
      ))}
      <Switch
        label="Create As Uploaded"
        tooltip="Create as uploaded instead of letting the user edit first."
        bind={[values, "createRemote"]}
      />
      <Switch
        label="Map All Fields"
        tooltip="Map all origin fields to the target."
        bind={[values, "mapAllKeys"]}
      />
      <Switch
        label="Update All Fields"
        tooltip="Update all origin fields on the target when changed on the origin."
        bind={[values, "updateAllKeys"]}
      />
    </>
  );
}

/** The fields of the origin that steer the relationship. */
const KeyFields = observer(({ draft: { values, keys, target } }: Pick<Props, "draft">) => {
  // Read here, so that this observer renders again when another list is chosen above.
  const { pluckKey } = values;
  // Offers just the keys that are top-level once the chosen row has been flattened, so the choices
  // change with the pluck key. The callback stays the same object until then, which gives the
  // field a new filter only when the result can differ.
  const namesDataSet = useCallback(
    (item: ListItem) => isTopLevel(String(valueIn(item, "value")), pluckKey),
    [pluckKey],
  );
  // The last two fields are bound to the target instead of the shared values, because they select
  // one certain target by a field of the origin. The defaults have no target to select, so the
  // fields are left out there. Both carry the same tooltip, as neither means anything without the
  // other.
  return (
    <>
      <Field
        type="combo"
        label="Pluck Key"
        tooltip="Enable the user to pick a row from a list and flatten into top-level fields."
        store={keys.paths}
        bind={[values, "pluckKey"]}
        {...key}
      />
      <Switch
        label="Skip Default Data"
        tooltip="Do not apply any default data to the output, e.g. during re-inspections."
        bind={[values, "skipDefaultData"]}
      />
      <Field
        type="combo"
        label="Default Data Set Key"
        tooltip="Use this field's value on the origin to select a default data set by name."
        store={keys.source}
        itemFilter={namesDataSet}
        bind={[values, "defaultDataSetKey"]}
        {...key}
      />
      {target && (
        <>
          <Field
            type="combo"
            label="Filter Key"
            tooltip={FILTER_TIP}
            store={keys.topLevel}
            bind={[target, "filterKey"]}
            {...key}
          />
          <Field
            type="textfield"
            label="Filter Value"
            tooltip={FILTER_TIP}
            bind={[target, "filterValue"]}
            {...text}
          />
        </>
      )}
    </>
  );
});

/**
 * The binding is typed for Relationship, so a switch can be bound just to what a target and the
 * defaults have in common. The fixed label width lines the boxes up below each other.
 */
function Switch(props: { label: string; tooltip: string; bind: Binding<Relationship> }) {
  return <Field type="checkbox" labelAlign="left" labelWidth={170} {...props} />;
}
