import { controlType } from "../../../base/templates/controlTypes";
import type { Component } from "../../../ui/Component";
import { classNames } from "../../../ui/classNames";
import { Container } from "../../../ui/components/Container";
import { readLayout } from "../../../ui/components/layout/readLayout";
import type { ComboBox } from "../../../ui/fields/ComboBox";
import {
  isRepeatable,
  type MeasurementControl,
  type RepeatableControl,
  type TableControl,
  type TagControl,
} from "../controls";
import type { OpenForm } from "../OpenForm";
import { prepareField, prepareTags } from "./prepareField";
import { prepareAttachmentButton, prepareDrawing, prepareFiles } from "./prepareFiles";
import { prepareMeasurements, prepareRows, prepareTable } from "./prepareRows";
import { restrictAccess } from "./restrictAccess";

type Hook = (form: OpenForm, component: Component) => void;

const list: Hook = (form, component) => form.lists.initCombo(component as ComboBox);
const tags: Hook = (form, component) => prepareTags(form, component as TagControl);
const rows: Hook = (form, component) => prepareRows(form, component as RepeatableControl);

/** What a component needs before it sets itself up, by its type. A list comes before the value chosen from it. */
const hooks: Readonly<Record<string, readonly Hook[]>> = {
  combo: [list],
  multilinecombo: [list],
  "vexo-treecombo": [list],
  "vexo-multilinetreecombo": [list],
  "vexo-blocksfield": [list],
  listcol: [(form, component) => form.lists.initListColumn(component)],
  tagfield: [list, tags],
  "vexo-tagfield": [list, tags],
  "vexo-treetagfield": [list, tags],
  image: [prepareFiles],
  photofield: [prepareFiles],
  video: [prepareFiles],
  canvas: [prepareDrawing],
  flextable: [prepareField],
  table: [(form, component) => prepareTable(form, component as TableControl)],
  dynamicpanel: [rows],
  dynamicpages: [rows],
  attachmentbutton: [prepareAttachmentButton],
};

const designBoxes = new Set([
  "page",
  "container",
  "fieldset",
  "panel",
  "dynamicpanel",
  "documentheader",
  "documentfooter",
]);
const lockedInDesign = new Set(["photofield", "canvas", "video", "photobutton"]);

/** Gives a new component of a form its value, its lists, files and rows, and what the mode makes of it. */
export function prepareComponent(form: OpenForm, component: Component): void {
  form.take(component);
  if (form.mode !== "design") restrictAccess(form, component);
  prepareForMode(form, component);

  for (const hook of hooks[component.type] ?? []) hook(form, component);
  const { isFormField, isMeasurementTable } = controlType(component.type);
  if (isFormField) prepareField(form, component);
  if (isMeasurementTable) prepareMeasurements(form, component as MeasurementControl);
}

function prepareForMode(form: OpenForm, component: Component): void {
  if (form.mode === "design") prepareDesign(component);
  if (form.mode === "enabled" && component.type === "mergeform") component.set({ disabled: true });
  if (!form.isReadOnly) return;

  if (isLockable(component)) component.lock({ readOnly: true });
  if (component.get("toolbar")) component.set({ toolbar: false });
  const hideOnPrint = component.get("hideOnPrint");
  if (form.mode === "print" && typeof hideOnPrint === "boolean") component.lock({ hidden: hideOnPrint });
}

/** Fields, tables, buttons and what holds rows. Other containers stay: what lies in them is locked by itself. */
function isLockable(component: Component): boolean {
  if (component instanceof Container) return isRepeatable(component);
  return !component.get("isGridFilter");
}

/** In the designer components are moved, sized and picked rather than filled in. */
function prepareDesign(component: Component): void {
  component.set({ isDesigned: true });
  if (lockedInDesign.has(component.type)) component.lock({ readOnly: true });
  if (!designBoxes.has(component.type)) return;

  const hasDraggableItems = readLayout(component).type === "absolute";
  component.set({
    cls: classNames("design-box", hasDraggableItems && "design-grid", component.cls),
    hasDraggableItems,
  });
  if (component.type === "page") component.lock({ skip: false });
  else component.set({ isResizable: true });
}
