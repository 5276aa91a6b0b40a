import type { Entity, Reason, RecordHolder } from "./Entity";
import type { Field } from "./fields";
import { needsWriting } from "./needsWriting";

type Row = Readonly<Record<string, unknown>>;
type OwnedClass = (new (data?: Row) => Entity) & Pick<typeof Entity, "settings">;

/** The lists of records that one record owns: a change of theirs is a change of its field. */
export class OwnedRecords {
  readonly #owners = new Map<string, RecordHolder>();

  constructor(readonly touch: (name: string, reason: Reason) => void) {}

  /** The rows of a loaded list. Those known by their id, or else by their place, stay the same objects. */
  load(
    name: string,
    field: Field<never>,
    present: readonly Entity[],
    raw: unknown,
  ): { rows: readonly Entity[]; differ: boolean } {
    const byId = new Map(present.map((record) => [record.getId(), record]));
    let differ = false;
    const rows = (Array.isArray(raw) ? (raw as Row[]) : []).map((row, index) => {
      const Class = ownedClass(field, row);
      const id = row[Class.settings.id];
      const record = id ? byId.get(String(id)) : present[index];
      const taken = record?.constructor === Class ? record : new Class();
      if (taken.load(row, { whole: taken === record }).length) differ = true;
      return taken;
    });
    if (rows.length === present.length && rows.every((record, index) => record === present[index]))
      return { rows: present, differ };
    this.hand(name, present, rows);
    return { rows, differ: true };
  }

  /** The present rows go, the next ones come. */
  hand(name: string, present: readonly Entity[], next: readonly Entity[]): void {
    const owner = this.#ownerOf(name);
    for (const record of present) record.releasedBy(owner);
    for (const record of next) record.heldBy(owner);
  }

  #ownerOf(name: string): RecordHolder {
    const known = this.#owners.get(name);
    if (known) return known;
    const owner: RecordHolder = {
      recordChanged: (_record, _names, reason) => {
        if (needsWriting(reason)) this.touch(name, reason);
      },
    };
    this.#owners.set(name, owner);
    return owner;
  }
}

/** The class of one row: it can depend on what the row holds. */
export function ownedClass(field: Field<never>, row: Row): OwnedClass {
  return field.owned?.(row) as OwnedClass;
}
