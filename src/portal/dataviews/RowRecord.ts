import { Entity } from "../../base/records/Entity";
import type { DataViewRow } from "../../data/dataViews/DataViewService";

/** A row of a data view in a grid. It never changes, so tens of thousands are read where they lie, uncopied. */
export class RowRecord extends Entity {
  override readonly key: string;

  /** With the same key, it is the same row when it is fetched again: chosen, and where the keyboard is. */
  constructor(
    readonly row: DataViewRow,
    readonly idProperty = "id",
    key?: string,
  ) {
    super();
    this.key = key ?? `r${this.keyNumber}`;
  }

  override get(name: string): unknown {
    return this.row[name];
  }

  override getId(): string | undefined {
    const id = this.row[this.idProperty] ?? "";
    return id === "" ? undefined : String(id);
  }

  /** The document that the row comes from, when it is one. */
  get formId(): string | undefined {
    const { _id, _formIds } = this.row;
    const formId = _id || (Array.isArray(_formIds) && _formIds.length === 1 && _formIds[0]);
    return formId ? String(formId) : undefined;
  }
}
