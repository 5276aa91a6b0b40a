import { controlType } from "../../base/templates/controlTypes";
import type { Component } from "../../ui/Component";
import type { ComboBox } from "../../ui/fields/ComboBox";
import { autoFill, autoFillRows } from "./autoFill";
import { buttonEvents } from "./buttons/buttonEvents";
import { captureEvents } from "./capture/captureEvents";
import type { MeasurementControl, TableControl, TagControl } from "./controls";
import type { OpenForm } from "./OpenForm";

/** Handles an event with its arguments, the component itself left out. False stops the event. */
// biome-ignore lint/suspicious/noExplicitAny: each event has arguments of its own
type Handler = (form: OpenForm, component: any, ...args: any[]) => unknown;
/** By the type of the component, then by the event. */
export type FormEvents = Readonly<Record<string, Readonly<Record<string, Handler>>>>;

const rows = {
  beforerenumber: (form: OpenForm) => form.values.flush(),
  insert: (form: OpenForm, container: Component, index: number) => form.rows.onInsert(container, index),
  delete: (form: OpenForm, container: Component, index: number, count?: number) =>
    form.rows.onDelete(container, index, count),
};

const movableRows = {
  ...rows,
  swap: (form: OpenForm, container: Component, from: number, to: number) =>
    form.rows.onSwap(container, from, to),
};

const tags = { change: (form: OpenForm, field: TagControl) => form.tags.onChange(field) };

/** What is pasted into many cells is calculated once. */
const pastes = {
  beforeputcelldata: (form: OpenForm) => form.changes.hold(),
  afterputcelldata: (form: OpenForm) => form.changes.release(),
};

const ownEvents: FormEvents = {
  "vexo-tagfield": tags,
  "vexo-treetagfield": tags,
  tagfield: tags,
  dynamicpanel: {
    ...movableRows,
    afterrender: (form, panel: Component) => autoFillRows(form, panel.children),
    insert(form, panel: Component, index: number) {
      form.rows.onInsert(panel, index);
      if (panel.wasDrawn) autoFillRows(form, [panel.children[index]]);
    },
  },
  dynamicpages: movableRows,
  measurementtable: pastes,
  chemicaltesttable: pastes,
  matrixtable: {
    ...pastes,
    afterrender: (form, table: MeasurementControl) => form.repeaters.show(table.dataKey ?? "", table),
  },
  table: {
    ...rows,
    ...pastes,
    change: (form, table: TableControl, record, toSave, changed) =>
      form.tables.onChange(table, record, toSave, changed),
  },
};

/** What all components of a kind have in common. */
const commonEvents: Readonly<Record<string, Handler>> = {
  change(form, component: Component, ...args: unknown[]) {
    const { isFormField, isMeasurementTable } = controlType(component.type);
    if (isMeasurementTable) onMeasurement(form, component as MeasurementControl, args);
    else if (isFormField || component.type === "counter" || component.type === "flextable") {
      form.values.onFieldChange(component, args[0]);
    }
  },
  update(form, component: Component) {
    if (controlType(component.type).isMeasurementTable) {
      form.measurements.onUpdate(component as MeasurementControl);
    }
  },
  afterrender: autoFill,
  destroy: (form, component: Component) => form.drop(component),
  focus(form, component: Component) {
    if (component.get("isCombo")) form.lists.onComboFocus(component as ComboBox);
  },
  advancedSearchClicked: (form, combo: ComboBox) => form.lists.onAdvancedSearchClicked(combo),
  validitychange: (form, component: Component) => form.captions.noteValidity(component),
  resized: (form, component: Component, width: number, height: number) =>
    form.panel?.design?.onDesignResize(component, width, height),
};

/** Does what an event of one of the form's components asks for. */
export function handleEvent(
  form: OpenForm,
  component: Component,
  event: string,
  args: readonly unknown[],
): unknown {
  if (!form.has(component)) return;
  const [first, ...others] = args;
  const told = first === component ? others : args;
  for (const events of [ownEvents, captureEvents, buttonEvents]) {
    const handler = events[component.type]?.[event];
    if (handler) return handler(form, component, ...told);
  }
  return commonEvents[event]?.(form, component, ...told);
}

function onMeasurement(form: OpenForm, table: MeasurementControl, [what, value]: unknown[]): void {
  if (typeof what === "string") form.measurements.onSettingChange(table, what, value);
  else form.measurements.onChange(table, what as { get(field: string): unknown }, value as string[]);
}
