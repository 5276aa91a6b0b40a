import { compareStructural, computed } from "mobx";
import type { Entity } from "../../base/records/Entity";
import { loaded } from "../../base/records/records";
import { MergeSettings } from "../../data/merging/MergeSettings";
import { MergeTemplate } from "../../data/merging/MergeTemplate";
import { findTemplate } from "../../data/templates/findTemplate";
import type { Template } from "../../data/templates/Template";
import { KeyPickers } from "./KeyPickers";
import type { Relationship } from "./Relationships";

export const rowLists = ["map", "rules", "prefillFields"] as const;
export type RowList = (typeof rowLists)[number];

/** A relationship while it is edited: the form and the grids change a copy, so discarding is dropping the draft. */
export class Draft {
  readonly values: Relationship;
  readonly keys: KeyPickers;

  constructor(
    readonly saved: Relationship,
    origin: Template,
  ) {
    this.values = copyOf(saved);
    this.keys = new KeyPickers(origin, findTemplate(this.target?.templateId));
  }

  /** The values, where they are those of a listed target and not the defaults. */
  get target(): MergeTemplate | undefined {
    return this.values instanceof MergeTemplate ? this.values : undefined;
  }

  get hasAction(): boolean {
    return Number(this.values.action) > 0;
  }

  @computed get isChanged(): boolean {
    return this.saved.isNew || this.#changedFields.length > 0;
  }

  get #changedFields(): string[] {
    const [before, now] = [contentOf(this.saved), contentOf(this.values)];
    return Object.keys({ ...before, ...now }).filter((name) => !compareStructural(before[name], now[name]));
  }

  rowsOf(list: RowList): readonly Entity[] {
    return this.values[list];
  }

  setRows(list: RowList, rows: readonly Entity[]): void {
    this.values.setByName({ [list]: rows }, "edit");
  }

  /** Drops the rows that were left empty, and returns the first new or edited one that lacks something. */
  checkRows(): { list: RowList; row: Entity; error: string } | undefined {
    const isTouched = (row: Entity) => row.isNew || row.isChanged;
    for (const list of rowLists) {
      const rows = this.rowsOf(list).filter((row) => !isTouched(row) || !row.get("isEmpty"));
      this.setRows(list, rows);
      const row = rows.find((row) => isTouched(row) && !row.isValid);
      if (row) return { list, row, error: Object.values(row.errors)[0] };
    }
    return undefined;
  }

  /** The saved relationship with what the user has changed. The draft itself stays as it is, in case sending fails. */
  toSend(): Relationship {
    const { saved, values } = this;
    if (saved.isNew) return values.copy();
    const sent = copyOf(saved);
    const plain: Readonly<Record<string, unknown>> = { ...values.toPlain(), action: values.action || null };
    sent.setByName(Object.fromEntries(this.#changedFields.map((name) => [name, plain[name]])), "edit");
    return sent;
  }
}

function copyOf(relationship: Relationship): Relationship {
  const stored = relationship.toStored();
  return relationship instanceof MergeTemplate
    ? loaded(MergeTemplate, stored)
    : loaded(MergeSettings, stored);
}

/** A record's values without the empty ones and without empty rows: "", 0, false and nothing all mean the same. */
function contentOf(record: Entity): Readonly<Record<string, unknown>> {
  const entries = Object.entries(record.getData()).map(([name, value]) => {
    const isRowList = rowLists.some((list) => list === name);
    return [
      name,
      isRowList ? (value as Entity[]).filter((row) => !row.get("isEmpty")).map(contentOf) : value,
    ];
  });
  return Object.fromEntries(entries.filter(([, value]) => value));
}
