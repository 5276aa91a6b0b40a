/*
 * Maps the events of a form's components to the parts of the form that deal with them. handleEvent
 * passes an event on if the component belongs to the form; handlerFor then looks for a handler by
 * the component's type, and after that by its class. The first one found is the only one that
 * runs, so an entry for a type replaces the general one instead of adding to it. What a handler
 * returns goes back to the emitter, where false stops the event.
 */
import { controlType } from "../../base/templates/controlTypes";
import { removeKeyIndices } from "../../base/text/strings";
import { Component, type ComponentOf, type ComponentTypes } from "../../ui/Component";
import { BaseField } from "../../ui/fields/BaseField";
import { ComboBox } from "../../ui/fields/ComboBox";
import type { Tag } from "../../ui/fields/Tag";
import type { BlockTable } from "../controls/measurements/BlockTable";
import type { Repeatable } from "../controls/rows/Repeatable";
import { autoFill, autoFillRows } from "./autoFill";
import { buttonEvents } from "./buttons/buttonEvents";
import { captureEvents } from "./capture/captureEvents";
import type { OpenForm } from "./OpenForm";

/** What the form does about events of a component, by their names. False stops an event. */
type Handlers<C extends Component> = {
  /**
   * The names and arguments come from the component's own `emits`, so a handler for an event that
   * it doesn't declare fails to compile.
   */
  readonly [Name in keyof C["emits"]]?: C["emits"][Name] extends infer Args extends unknown[]
    ? (form: OpenForm, component: C, ...args: Args) => unknown
    : never;
};

/** The same for components of several types. */
export type FormEvents = { readonly [Type in keyof ComponentTypes]?: Handlers<ComponentOf<Type>> };

const tags: Handlers<Tag> = {
  change: (form, field) => form.tags.onChange(field),
  itemchange: (form, field) => form.tags.onItemChange(field),
};

const movableRows: Handlers<Repeatable> = {
  beforedelete: (form, container, rows) => form.rows.mayRemove(container, rows),
  // The flush has to come before the renumbering: afterwards a key such as "rows.1.name" means
  // another row.
  beforerenumber: (form) => form.values.flush(),
  insert: (form, container, index) => form.rows.onInsert(container, index),
  delete: (form, container, index) => form.rows.onDelete(container, index),
  swap: (form, container, from, to) => form.rows.onSwap(container, from, to),
};

const measurements: Handlers<BlockTable> = {
  change: (form, table, row, fields) => form.measurements.onChange(table, row, fields),
  settingchange: (form, table, suffix, value) => form.measurements.onSettingChange(table, suffix, value),
  update: (form, table, before) => form.measurements.onUpdate(table, before),
  // What is pasted into many cells is calculated once.
  beforeputcelldata: (form) => form.changes.hold(),
  afterputcelldata: (form) => form.changes.release(),
};

const ownEvents: FormEvents = {
  "vexo-tagfield": tags,
  "vexo-treetagfield": tags,
  counter: { change: (form, counter, text) => form.values.onFieldChange(counter, text) },
  timefield: {
    focus(form, field) {
      if (field.get("isCustomValue")) return; // the editor of a cell, which its column prepares
      // Set at each focus, to false as well, since the value or the form's mode may have changed
      // since the last one.
      const isFree = form.document.getValue(field.dataKey ?? "") === null;
      field.set({ proposesNow: form.mode === "enabled" && isFree });
    },
  },
  flextable: { change: (form, table, value) => form.values.onFieldChange(table, value) },
  dynamicpanel: {
    ...movableRows,
    afterrender: (form, panel) => autoFillRows(form, panel.children),
    insert(form, panel, index) {
      form.rows.onInsert(panel, index);
      // A panel that wasn't drawn yet is left alone, because its afterrender fills all of its
      // rows, this one included.
      if (panel.wasDrawn) autoFillRows(form, [panel.children[index]]);
    },
  },
  dynamicpages: movableRows,
  page: { tab: (form) => form.values.flush() },
  measurementtable: measurements,
  chemicaltesttable: measurements,
  matrixtable: {
    ...measurements,
    afterrender: (form, table) => form.repeaters.show(table.dataKey ?? "", table),
  },
  table: {
    beforedelete: (form, table, rows) => form.rows.mayRemove(table, rows),
    beforerenumber: (form) => form.values.flush(),
    insert: (form, table, index) => form.rows.onInsert(table, index),
    delete: (form, table, index, count) => form.rows.onDelete(table, index, count),
    swap: (form, table, from, to) => form.rows.onSwap(table, from, to),
    change: (form, table, row, saved, changed) => form.tables.onChange(table, row, saved, changed),
    itemchange: (form, _, list, cellKey, value) => form.lists.onItemChange(list, cellKey, value),
    leftout: (form, _, cellKey) => form.styles.onLeftOut(cellKey),
    beforeputcelldata: (form) => form.changes.hold(),
    afterputcelldata(form, { dataKey = "" }, text) {
      form.changes.release();
      // Indices are removed so that "t.0.name" and "t.1.name" count as one field. A size of 1 thus
      // means that all records of the table belong to a single column.
      const fields = new Set(form.document.getRecords(dataKey, true).map(({ k }) => removeKeyIndices(k)));
      // Names that are pasted beside something else are the rows' new ones, as if they were typed.
      form.measurements.followNames({ isOtherList: text.includes("\t") || fields.size === 1 });
    },
  },
};

const comboEvents: Handlers<ComboBox> = {
  focus: (form, combo) => form.lists.onComboFocus(combo),
  itemchange(form, combo) {
    // The editor of a table's cell is passed over here; tables report such a choice through their
    // own itemchange, with the key of the cell.
    if (!combo.get("isCustomValue")) form.lists.onItemChange(combo, combo.dataKey, combo.value);
  },
  leftout: (form, combo) => form.styles.onLeftOut(combo.dataKey),
  advancedSearchClicked: (form, combo) => form.lists.onAdvancedSearchClicked(combo),
};

const fieldEvents: Handlers<BaseField> = {
  change(form, field, value) {
    form.styles.onChange(field);
    if (controlType(field.type).isFormField) form.values.onFieldChange(field, value);
    form.refusedTexts.onChange(field);
  },
  blur(form, field) {
    form.refusedTexts.onLeave(field);
    form.lists.onLeave(field);
    form.values.onLeave();
    form.styles.onLeave();
    form.measurements.followNames();
  },
};

const commonEvents: Handlers<Component> = {
  afterrender: autoFill,
  destroy: (form, component) => form.drop(component),
  validitychange: (form, component) => form.captions.noteValidity(component),
  resized: (form, component, width, height) => form.panel?.design?.onDesignResize(component, width, height),
};

/** Does what an event of one of the form's components asks for. The component's own type goes first. */
export function handleEvent(
  form: OpenForm,
  component: Component,
  event: string,
  args: readonly unknown[],
): unknown {
  // A component that the form doesn't have gives undefined, not false, so its event isn't stopped.
  return form.has(component) ? handlerFor(component, event)?.(form, component, ...args) : undefined;
}

/**
 * A handler as it is looked up. Where it is declared, the compiler has compared it with the events of its component;
 * here it is a method's type, which lets it be called with what that component has emitted.
 */
type AnyHandler = {
  /**
   * TypeScript compares the parameters of methods less strictly than those of function properties.
   * That is why handlers for a ComboBox or a Tag fit a type that speaks of any Component.
   */
  handle(form: OpenForm, component: Component, ...args: readonly unknown[]): unknown;
}["handle"];
type AnyHandlers = Readonly<Record<string, AnyHandler | undefined>>;

const byType: readonly Readonly<Record<string, AnyHandlers | undefined>>[] = [
  ownEvents,
  captureEvents,
  buttonEvents,
];
/**
 * Special classes stand before general ones. An event that comboEvents doesn't name, such as
 * change, goes on to fieldEvents and then to commonEvents.
 */
const byClass: readonly (readonly [Class: typeof Component, handlers: AnyHandlers])[] = [
  [ComboBox, comboEvents],
  [BaseField, fieldEvents],
  [Component, commonEvents],
];

function handlerFor(component: Component, event: string): AnyHandler | undefined {
  for (const types of byType) {
    const handler = types[component.type]?.[event];
    if (handler) return handler;
  }
  for (const [Class, handlers] of byClass) {
    // The handler is looked up first, so a class without one for this event is skipped even when
    // the component is an instance of it.
    if (handlers[event] && component instanceof Class) return handlers[event];
  }
  return undefined;
}
