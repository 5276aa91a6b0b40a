import type { Entity } from "../../../../base/records/Entity";
import "../../../fields/TagField";
import type { ColumnSettings } from "../ColumnSettings";
import type { Names } from "../Names";
import { editorOf, type KindSettings } from "./textColumn";

export interface IdsColumnSettings<R extends Entity> extends KindSettings<R, "tagfield"> {
  names: Names<string | number>;
  /** Between two names: a line break by default. */
  separator?: string;
  /** What stands for an id without a name: the id itself by default. */
  unknown?(id: unknown): string;
}

/**
 * Several ids in a cell, shown by their names. An id without a name survives every edit of its cell: dropping the
 * last one could turn "only these" into "all".
 */
export function idsColumn<R extends Entity>(settings: IdsColumnSettings<R>): ColumnSettings<R> {
  const { names, separator = "\n", unknown, editor, ...rest } = settings;
  const idsIn = (record: R) => (record.get(settings.dataIndex ?? "") ?? []) as unknown[];
  const toText = (ids: unknown[] | undefined) => names.namesOf(ids, unknown).join(separator);
  const list = {
    store: names,
    valueField: "value",
    displayField: "name",
    forceSelection: true,
    openOnFocus: true,
  };
  const takesAnyText = editor && "createNewOnBlur" in editor && editor.createNewOnBlur;
  return {
    width: 180,
    cellWrap: true,
    filter: "string",
    toText,
    sortValue: (record) => toText(idsIn(record)),
    parse: (text) => text.split(",").map((part) => names.idFor(part.trim()) ?? part.trim()),
    validate: (ids: unknown[], record) => {
      const isKnown = (id: unknown) => names.nameOf(id) !== undefined || idsIn(record).includes(id);
      return takesAnyText || ids.every(isKnown) ? undefined : "Not in the list";
    },
    ...rest,
    editor: editorOf("tagfield", editor && { ...list, ...editor }),
  };
}
