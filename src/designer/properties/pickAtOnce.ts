import type { Entity } from "../../base/records/Entity";
import type { BaseField } from "../../ui/fields/BaseField";
import { ComboBox } from "../../ui/fields/ComboBox";
import type { GridModel } from "../../ui/grid/GridModel";

/** For a column's `prepareEditor`: a list opens with its cell, and picking a value completes the edit. */
export function pickAtOnce<R extends Entity>(gridOf: () => GridModel<R>): (field: BaseField) => void {
  const prepared = new WeakSet<BaseField>();
  return (field) => {
    if (prepared.has(field)) return;
    prepared.add(field);
    if (field instanceof ComboBox) field.set({ openOnFocus: true });
    field.on("select", () => gridOf().editing.completePick());
  };
}
