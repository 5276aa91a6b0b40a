/*
 * Shows one list of a draft as an editable grid: field mappings, merge rules or input fields. The
 * grid holds no rows itself: it reads them from the draft, and adding or deleting hands the draft
 * a whole new list, which the grid then shows. What differs between the lists is kept in one
 * table, from which the window takes its texts, too.
 */
import type { Entity } from "../../base/records/Entity";
import { KeyMapping, MergeRule, PrefillField } from "../../data/merging/AbstractMerge";
import type { Template } from "../../data/templates/Template";
import { actionColumn } from "../../ui/grid/columns/kinds/actionColumn";
import type { Names } from "../../ui/grid/columns/Names";
import { GridModel } from "../../ui/grid/GridModel";
import { RowSelection } from "../../ui/grid/selection/RowSelection";
import { painted } from "../../ui/painted";
import { UI } from "../../ui/UI";
import type { Draft, RowList } from "./Draft";
import { inputColumns, mappingColumns, ruleColumns } from "./rowColumns";

/**
 * The keys are the names of the lists in the draft. Each entry needs a row class that can be made
 * without values, and a function that builds the columns from the draft and the operations.
 */
export const rowKinds = {
  map: {
    Row: KeyMapping,
    columns: mappingColumns,
    title: "Field Mappings",
    emptyText: "You have not added any field mappings, yet.",
    addText: "Add Field Mapping",
  },
  rules: {
    Row: MergeRule,
    columns: ruleColumns,
    title: "Merge Rules",
    emptyText: "You have not added any merge rules, yet.",
    addText: "Add Merge Rule",
  },
  prefillFields: {
    Row: PrefillField,
    columns: inputColumns,
    title: "Input fields for batch creation",
    emptyText: "You have not added any input fields, yet.",
    addText: "Add Input fields",
  },
};

/** Edits one of the three lists of a draft. */
export class RowGrid extends GridModel {
  constructor(
    readonly draft: Draft,
    readonly list: RowList,
    operations: Names<number>,
  ) {
    const { columns, emptyText } = rowKinds[list];
    const remove = {
      glyph: "trash-can",
      label: "Delete",
      press: (row: Entity) => deleteRow(draft, list, row),
    } as const;
    super({
      source: {
        // A getter, so that the rows are read from the draft each time and replaced lists show up.
        get records() {
          return draft.rowsOf(list);
        },
      },
      columns: [...columns(draft, operations), actionColumn([remove], { tooltip: "Delete" })],
      selection: new RowSelection({ mode: "multi" }),
      completesOnPick: true,
      columnLines: true,
      emptyText,
    });
    // An input field keeps the key that it got first.
    this.events.on("beforeedit", ({ originalValue }) => list !== "prefillFields" || !originalValue);
  }

  /** Appends an empty row, and opens its first cell. */
  addRow = () => {
    const row = new rowKinds[this.list].Row();
    this.#append([row]);
    void this.goTo(row);
    // Tries the columns in their order and stops at the first one that lets its cell be edited.
    this.columns.shown.some((column) => this.editing.start(row, column));
  };

  /** Maps each field of the origin that isn't mapped yet to the same key; with a target, those that it has. */
  async addAllFieldMappings(target: Template | undefined): Promise<void> {
    if (!(await UI.confirm("Confirm", "Do you want to add all field mappings?"))) return;
    const { values, keys } = this.draft;
    const mapped = new Set(values.map.map(({ sourceKey }) => sourceKey));
    // With a target that has a, b and c, an origin with b, a, c and x, and a already mapped, b and
    // c are added. For the defaults, the origin's own fields are used, so x is added as well. If
    // the target's template isn't found, nothing is known and nothing is added.
    const schema = target ?? (this.draft.target ? undefined : keys.origin);
    const known = new Set(schema?.keyMap.map(({ key }) => key));
    const added = keys.origin.keyMap.filter(({ key }) => known.has(key) && !mapped.has(key));
    this.#append(added.map(({ key }) => new KeyMapping({ sourceKey: key, targetKey: key })));
  }

  async goTo(row: Entity): Promise<void> {
    this.selection.select(row);
    await painted(); // only a row that is drawn can be scrolled to
    this.reveal(row);
  }

  #append(rows: readonly Entity[]): void {
    this.draft.setRows(this.list, [...this.draft.rowsOf(this.list), ...rows]);
  }
}

async function deleteRow(draft: Draft, list: RowList, row: Entity): Promise<void> {
  if (!(await UI.confirmWarning("Confirm Delete Record", "Do you want to delete this record?"))) return;
  // Read after the question, so rows that were added meanwhile stay. Rows are compared as objects:
  // another one with the same content is kept.
  const others = draft.rowsOf(list).filter((other) => other !== row);
  draft.setRows(list, others);
}
