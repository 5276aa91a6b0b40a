/*
 * Builds the column settings for three grids that edit a draft: key mappings, rules and input
 * fields. List columns go through `namesColumn`, some by way of `keyColumn`, and the caller's
 * settings are spread last, so they win over the shared defaults. Keys are drawn by name through
 * `drawKey`, and a key that its store doesn't know stays visible with a note.
 */
import type { Entity } from "../../base/records/Entity";
import { Const } from "../../base/reference/Const";
import type { ColumnSettings } from "../../ui/grid/columns/ColumnSettings";
import { checkColumn } from "../../ui/grid/columns/kinds/checkColumn";
import { idsColumn } from "../../ui/grid/columns/kinds/idsColumn";
import { listColumn } from "../../ui/grid/columns/kinds/listColumn";
import { textColumn } from "../../ui/grid/columns/kinds/textColumn";
import { Names } from "../../ui/grid/columns/Names";
import type { Draft } from "./Draft";

/**
 * `namesColumn` sets the editor itself, so its callers can't pass one.
 */
type Settings = Omit<ColumnSettings, "editor">;

const plain = { flex: 1, minWidth: 130, sortable: false, filter: false } as const;

export function mappingColumns({ keys, target }: Draft): ColumnSettings[] {
  const help = "Maps the source field to a target field.";
  // Shared by both forms of the column: a list if the draft has a target, free text if not.
  const targetKey = { text: "Target Key", emptyCellText: "Target Key", help, dataIndex: "targetKey" };
  return [
    keyColumn(keys.source, {
      text: "Source Key",
      emptyCellText: "Source Key",
      help,
      dataIndex: "sourceKey",
      // A picked source key also fills an empty target key: source "a" with no target gives target
      // "a", while a target "b" stays.
      changes: (sourceKey, row) => ({ sourceKey, targetKey: row.get("targetKey") || sourceKey }),
    }),
    // The defaults hold for many templates: any key can be meant.
    target ? keyColumn(keys.target, targetKey) : textColumn({ ...plain, ...targetKey, editor: {} }),
    checkColumn({
      text: "Update",
      help: "Update the target field when the origin field changes.",
      dataIndex: "update",
      width: 90,
      sortable: false,
      filter: false,
    }),
  ];
}

export function ruleColumns({ keys }: Draft, operations: Names<number>): ColumnSettings[] {
  const isWriteConflict = (rule: Entity) => rule.get("operation") === Const.MERGE_RULES_WRITE_CONFLICT;
  return [
    namesColumn(operations, {
      text: "Operation",
      help: "Aggregate or ignore data.",
      dataIndex: "operation",
      emptyCellText: "Select Operation",
      toText: (operation) => operations.nameOf(operation) ?? "",
    }),
    keyColumn(keys.source, {
      text: "Operation Key",
      help: "The fields used by the operation.",
      dataIndex: "operationKey",
      emptyCellText: "Operation Key",
      // Only a write conflict rule shows "All" for an empty key; for other operations an empty key
      // draws nothing.
      render: (key: string, rule) =>
        !key && isWriteConflict(rule) ? grayed("All") : drawKey(keys.source, key),
    }),
    idsColumn({
      ...plain,
      text: "Group Keys",
      help: "Groups list structures by these fields to create aggregates.",
      dataIndex: "primaryKeys",
      emptyCellText: "Primary Keys",
      names: keys.source,
      // Write conflict rules show "N/A" whatever keys they hold. Otherwise each key gets a line of
      // its own.
      render: (chosen: string[], rule) => {
        if (isWriteConflict(rule)) return grayed("N/A");
        const lines = chosen.map((key) => <div key={key}>{drawKey(keys.source, key)}</div>);
        return lines.length ? <div>{lines}</div> : undefined;
      },
      editor: {},
    }),
  ];
}

export function inputColumns({ keys, values }: Draft): ColumnSettings[] {
  const unused = new Names(() => {
    // With inputs a, b and c and a prefill field for b, the list offers a and c.
    const used = new Set(values.prefillFields.map(({ targetKey }) => targetKey));
    return keys.inputs.records.filter(({ value }) => !used.has(value));
  });
  return [
    namesColumn(unused, {
      text: "Target Key",
      help: "The target fields allow input upon batch creation",
      dataIndex: "targetKey",
      emptyCellText: "Target Key",
      // Looks the name up among all inputs, since a key that a row already uses is missing from
      // `unused`.
      render: (key: string) => drawKey(keys.inputs, key),
    }),
  ];
}

function keyColumn(keys: Names, settings: Settings): ColumnSettings {
  const cellTip = (key: unknown) => keys.nameOf(key);
  // A `render` in `settings`, such as that of the operation key, replaces this one, while the tip
  // stays.
  return namesColumn(keys, { render: (key: string) => drawKey(keys, key), cellTip, ...settings });
}

function namesColumn(store: Names<string | number>, settings: Settings): ColumnSettings {
  return listColumn({ ...plain, store, valueField: "value", displayField: "name", editor: {}, ...settings });
}

function drawKey(keys: Names, key: string | undefined) {
  if (!key) return undefined;
  return (
    keys.nameOf(key) ?? (
      <span>
        {key} {grayed("(not found)")}
      </span>
    )
  );
}

function grayed(text: string) {
  return <i className="grid-blank">{text}</i>;
}
