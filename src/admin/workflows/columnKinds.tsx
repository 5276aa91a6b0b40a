import type { FieldName } from "../../base/records/Entity";
import type { BaseField } from "../../ui/fields/BaseField";
import type { ColumnSettings } from "../../ui/grid/columns/ColumnSettings";
import { checkColumn } from "../../ui/grid/columns/kinds/checkColumn";
import { type IdsColumnSettings, idsColumn } from "../../ui/grid/columns/kinds/idsColumn";
import { listColumn } from "../../ui/grid/columns/kinds/listColumn";
import { numberColumn } from "../../ui/grid/columns/kinds/numberColumn";
import { type KindSettings, textColumn } from "../../ui/grid/columns/kinds/textColumn";
import { Names } from "../../ui/grid/columns/Names";
import { UI } from "../../ui/UI";
import type { Workflow } from "./Workflow";
import type { WorkflowOptions } from "./WorkflowOptions";

// The kinds of cells that workflows have. Each takes its field and its header first.

export type Column = ColumnSettings<Workflow>;
type Field = FieldName<Workflow>;
type List = Names<string | number>;
type ListSettings = Partial<IdsColumnSettings<Workflow>>;

export const noNames = new Names(() => []);

export function check(dataIndex: Field, text: string, help?: string): Column {
  return checkColumn({ dataIndex, text, help, width: 44 + 7 * text.length });
}

export function line(dataIndex: Field, text: string, more?: KindSettings<Workflow, "textarea">): Column {
  return textColumn({ dataIndex, text, width: 170, editor: {}, ...more });
}

export function wholeNumber(dataIndex: Field, text: string, help?: string, minValue?: number): Column {
  return numberColumn({ dataIndex, text, help, width: 140, editor: { allowDecimals: false, minValue } });
}

/** One entry of a list. */
export function one(
  dataIndex: Field,
  text: string,
  names: List,
  more?: KindSettings<Workflow, "combo">,
): Column {
  const list = { store: names, valueField: "value", displayField: "name" };
  return listColumn({ dataIndex, text, width: 160, ...list, editor: {}, ...more });
}

/** One entry of a short list, which needs no typing. An unlisted value shows nothing. */
export function option(dataIndex: Field, text: string, names: List, more?: Omit<Column, "editor">): Column {
  const toText = (value: unknown) => names.nameOf(value) ?? "";
  return one(dataIndex, text, names, { width: 140, toText, editor: { editable: false }, ...more });
}

/** Several entries of a list. */
export function several(dataIndex: Field, text: string, names: List, more?: ListSettings): Column {
  return idsColumn({ dataIndex, text, names, width: 160, sortable: false, editor: {}, ...more });
}

const typed = { forceSelection: false, autoSelect: false, createNewOnEnter: true, createNewOnBlur: true };

/** Any texts. Those of a list, if there is one, are offered. */
export function entries(dataIndex: Field, text: string, more?: ListSettings): Column {
  return several(dataIndex, text, noNames, {
    width: 200,
    editor: { ...typed, hideTrigger: !more?.names, openOnFocus: false },
    ...more,
  });
}

/** Texts that nobody is to read, not even while they are typed. */
export function secrets(dataIndex: Field, text: string, help: string): Column {
  const editor = { ...typed, hideTrigger: true, openOnFocus: false, masksTags: true, ...hiddenInput };
  return entries(dataIndex, text, { help, width: 150, toText: masked, editor });
}

export const hiddenInput = { inputType: "password", autoComplete: "new-password" } as const;

export function masked(value: unknown): string {
  return [value]
    .flat()
    .filter((text) => text && typeof text === "string")
    .map(() => "●●●●●")
    .join(" ");
}

const keyList = { store: undefined, valueField: "key", displayField: "description", matchFieldWidth: false };

/** Data keys, typed or picked from the fields of the workflow's documents. */
export function keys(dataIndex: Field, text: string, options: WorkflowOptions, help: string): Column {
  return entries(dataIndex, text, {
    help,
    width: 160,
    editor: { ...typed, ...keyList },
    prepareEditor: offerKeys(options),
  });
}

export function key(dataIndex: Field, text: string, options: WorkflowOptions): Column {
  const editor = { ...keyList, forceSelection: false };
  return one(dataIndex, text, noNames, { width: 200, editor, prepareEditor: offerKeys(options) });
}

/** The list is made when the editor opens: all templates together can have very many fields. */
function offerKeys(options: WorkflowOptions) {
  return (field: BaseField, workflow: Workflow) => {
    const items = options.keysFor(workflow);
    if (items) field.set({ items });
    else UI.ghostMsg("Please select a template first.");
  };
}

export function pill(name: string | undefined, backgroundColor?: string, color?: string, id?: string) {
  return (
    <span key={id} className="workflow-pill" style={{ backgroundColor, color }}>
      {name}
    </span>
  );
}
