import { controlType } from "../../../base/templates/controlTypes";
import type { Component, ComponentOf, ComponentTypes } from "../../../ui/Component";
import { classNames } from "../../../ui/classNames";
import { Container } from "../../../ui/components/Container";
import { readLayout } from "../../../ui/components/layout/readLayout";
import { BaseField } from "../../../ui/fields/BaseField";
import type { ComboBox } from "../../../ui/fields/ComboBox";
import { showsFile, takesValue } from "../../controls/kinds";
import { BlockTable } from "../../controls/measurements/BlockTable";
import { Repeatable } from "../../controls/rows/Repeatable";
import type { OpenForm } from "../OpenForm";
import { prepareField, prepareTags } from "./prepareField";
import { prepareAttachmentButton, prepareDrawing, prepareFiles } from "./prepareFiles";
import { prepareMeasurements, prepareRows, prepareTable } from "./prepareRows";
import { restrictAccess } from "./restrictAccess";

/** A method's type: the table below pairs each hook with its component, the look-up can't. */
type Hook<C extends Component = Component> = { prepare(form: OpenForm, component: C): void }["prepare"];
type Hooks = { readonly [Type in keyof ComponentTypes]?: readonly Hook<ComponentOf<Type>>[] };

const list: Hook<ComboBox> = (form, combo) => form.lists.initCombo(combo);

/** What a component needs before it sets itself up, by its type. A list comes before the value chosen from it. */
const hooks: Hooks = {
  combo: [list],
  multilinecombo: [list],
  "vexo-treecombo": [list],
  "vexo-multilinetreecombo": [list],
  "vexo-blocksfield": [list],
  listcol: [(form, column) => form.lists.initListColumn(column)],
  tagfield: [list, prepareTags],
  "vexo-tagfield": [list, prepareTags],
  "vexo-treetagfield": [list, prepareTags],
  image: [prepareFiles],
  photofield: [prepareFiles],
  video: [prepareFiles],
  canvas: [prepareDrawing],
  flextable: [prepareField],
  table: [prepareTable],
  dynamicpanel: [prepareRows],
  dynamicpages: [prepareRows],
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
  restrictAccess(form, component);
  prepareForMode(form, component);

  const ownHooks: Readonly<Record<string, readonly Hook[] | undefined>> = hooks;
  for (const hook of ownHooks[component.type] ?? []) hook(form, component);
  if (controlType(component.type).isFormField) prepareField(form, component);
  if (component instanceof BlockTable) prepareMeasurements(form, component);
  if (component instanceof BaseField) form.refusedTexts.prepare(component);
}

function prepareForMode(form: OpenForm, component: Component): void {
  if (form.mode === "design") prepareDesign(component);
  if (form.mode === "enabled" && component.type === "mergeform") component.set({ disabled: true });
  if (form.mode === "enabled" && showsOther(form, component)) component.lock({ readOnly: true });
  if (!form.isReadOnly) return;

  if (isLockable(component)) component.lock({ readOnly: true });
  if (component.get("toolbar")) component.set({ toolbar: false });
  if (form.mode !== "print") return;
  if (component.get("drawsAll") === false) component.set({ drawsAll: true });
  const hideOnPrint = component.get("hideOnPrint");
  if (typeof hideOnPrint === "boolean") component.lock({ hidden: hideOnPrint });
}

/** A field that shows another one's data stores nothing. A size chart takes only its blocks from a matrix. */
function showsOther({ repeaters }: OpenForm, component: Component): boolean {
  if (repeaters.isEmpty) return false;
  const isField = takesValue(component) || showsFile(component);
  return isField && !(component instanceof BlockTable) && repeaters.isTarget(component.dataKey ?? "");
}

/** Fields, tables, buttons and what holds rows. Other containers stay: what lies in them is locked by itself. */
function isLockable(component: Component): boolean {
  if (component instanceof Container) return component instanceof Repeatable;
  return !component.get("isGridFilter");
}

/** In the designer components are moved, sized and picked rather than filled in. */
function prepareDesign(component: Component): void {
  component.set({ isDesigned: true, searchesOnPress: false });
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
