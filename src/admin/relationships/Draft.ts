import { action, compareStructural, computed, observableRef } from "mobx";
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
  /** What was sent last. The server may have it although saving has failed: what is taken back since is a change, too. */
  @observableRef accessor #sent: Relationship | undefined;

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
    const now = contentOf(this.values);
    const others = [this.saved, this.#sent ?? this.saved].map(contentOf);
    const names = Object.keys(Object.assign({}, now, ...others));
    return names.filter((name) => others.some((other) => !compareStructural(other[name], now[name])));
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
  @action
  toSend(): Relationship {
    const { saved, values } = this;
    if (saved.isNew) return values.copy();
    const plain: Readonly<Record<string, unknown>> = { ...values.toPlain(), action: values.action || null };
    const changes = Object.fromEntries(this.#changedFields.map((name) => [name, plain[name]]));
    this.#sent ??= copyOf(saved);
    this.#sent.setByName(changes, "edit");
    return this.#sent;
  }
}

function copyOf(relationship: Relationship): Relationship {
  const stored = relationship.toStored();
  return relationship instanceof MergeTemplate
    ? loaded(MergeTemplate, stored)
    : loaded(MergeSettings, stored);
}

/** What users enter, without empty values and rows: "", 0, false and nothing all mean the same. */
function contentOf(record: Entity): Readonly<Record<string, unknown>> {
  const { lastChange, ...data } = record.getData();
  const entries = Object.entries(data).map(([name, value]) => {
    const isRowList = rowLists.some((list) => list === name);
    return [
      name,
      isRowList ? (value as Entity[]).filter((row) => !row.get("isEmpty")).map(contentOf) : value,
    ];
  });
  return Object.fromEntries(entries.filter(([, value]) => value));
}
