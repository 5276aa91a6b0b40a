import { computed } from "mobx";

/** An id with the name that people know it by. */
export type Named<Id = string> = { value: Id; name: string };

const byName = new Intl.Collator(undefined, { numeric: true }).compare;

/** The names of ids, live: a column shows them, and its editor offers them. */
export class Names<Id extends string | number = string> {
  constructor(readonly read: () => readonly Named<Id>[]) {}

  /** The records of a collection that the server has, in the order of their names. */
  static of<R extends { readonly isNew: boolean }>(
    source: { readonly records: readonly R[] },
    idOf: (record: R) => string | undefined,
    nameOf: (record: R) => string | undefined,
  ): Names {
    return new Names(() =>
      source.records
        .filter((record) => !record.isNew && idOf(record))
        .map((record) => ({ value: idOf(record) ?? "", name: nameOf(record) ?? "" }))
        .sort((a, b) => byName(a.name, b.name)),
    );
  }

  @computed get records(): readonly Named<Id>[] {
    return this.read();
  }

  @computed get #byId(): ReadonlyMap<unknown, string> {
    return new Map(this.records.map(({ value, name }) => [value, name]));
  }

  nameOf(id: unknown): string | undefined {
    return this.#byId.get(id);
  }

  /** Sorted. An id that has no name stands for itself, or for what `unknown` makes of it. */
  namesOf(ids: readonly unknown[] | null | undefined, unknown: (id: unknown) => string = String): string[] {
    return (ids ?? []).map((id) => this.nameOf(id) ?? unknown(id)).sort(byName);
  }

  /** The id that a pasted text stands for: the id itself, or its name. */
  idFor(text: string): Id | undefined {
    return this.records.find(({ value, name }) => String(value) === text || name === text)?.value;
  }
}
