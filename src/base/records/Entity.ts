import { createAtom, type IAtom, runInAction } from "mobx";
import type { Derived, Field } from "./fields";

/** Why something changed: the user, the program, what storage or server answered, or a change taken back. */
export type Reason = "edit" | "program" | "load" | "commit" | "reject";

export type FieldTable = Record<string, Field<never> | Derived<unknown>>;

/** What is true of all records of a class. */
export interface RecordSettings {
  /** The field that storage and server know the record by. */
  id: string;
  /** Members that no field declares: kept and written back, or dropped. */
  undeclared: "keep" | "drop";
  /** An update carries the changed fields only, or always all. */
  update: "all" | "changed";
  /** One object for each id, in whatever shared collections the record is. */
  shared: boolean;
  /** In a tree, the member that lists a record's children. */
  children: string;
}

/** What a record held when it was handed to a storage. */
export interface Snapshot {
  readonly revision: number;
  readonly values: Readonly<Record<string, unknown>>;
}

/** Whoever holds a record and must hear of its changes. */
export interface RecordHolder {
  recordChanged(record: Entity, names: readonly string[], reason: Reason): void;
}

type Values = Record<string, unknown>;

let lastKey = 0;

/** Base of all records. A record is one observable: whoever reads one of its fields hears of every change. */
export class Entity {
  static readonly fields: FieldTable = {};
  static readonly settings: RecordSettings = {
    id: "id",
    undeclared: "drop",
    update: "changed",
    shared: false,
    children: "children",
  };

  /** Identity within this page. Rows, selection and editors hang on it; the id can change or be empty. */
  readonly key: string = `r${++lastKey}`;

  readonly #atom: IAtom = createAtom("record");
  readonly #values: Values = {};
  #owners: Map<string, RecordHolder> | undefined;
  #undeclared: Values | undefined;
  /** For each changed field its saved value, and when it last changed. */
  #unsaved: Map<string, { saved: unknown; revision: number }> | undefined;
  #revision = 0;
  #holders: readonly RecordHolder[] = [];
  #isNew = true;

  constructor(data: Values = {}) {
    for (const [name, field] of storedFields(this.#fields)) {
      const given = data[name];
      this.#put(name, given === undefined ? field.initial() : (given as never));
    }
    if (this.#settings.undeclared === "keep") this.#keepUndeclared(data);
  }

  get #fields(): FieldTable {
    return (this.constructor as typeof Entity).fields;
  }

  get #settings(): RecordSettings {
    return (this.constructor as typeof Entity).settings;
  }

  /** The id that storage and server know the record by; none for a record that they haven't seen. */
  getId(): string | undefined {
    const id = this.get(this.#settings.id);
    return id === undefined || id === null || id === "" ? undefined : String(id);
  }

  /** Neither storage nor server has the record yet. */
  get isNew(): boolean {
    this.#atom.reportObserved();
    return this.#isNew;
  }

  get isChanged(): boolean {
    this.#atom.reportObserved();
    return Boolean(this.#unsaved?.size);
  }

  /** Names of the fields that differ from what was last loaded or saved. */
  get changedFields(): string[] {
    this.#atom.reportObserved();
    return [...(this.#unsaved?.keys() ?? [])];
  }

  /** The value of a field or of an undeclared member, by name. */
  get(name: string): unknown {
    this.#atom.reportObserved();
    const field = this.#fields[name];
    if (field && "derive" in field) return field.derive(this as never);
    return field ? this.#values[name] : this.#undeclared?.[name];
  }

  /** Changes several fields in one step: one event, one write, one redraw. Answers the names that differ now. */
  set(changes: Values, reason: Reason = "program"): string[] {
    const names = Object.keys(changes).filter((name) => this.#differs(name, changes[name]));
    if (!names.length) return names;
    runInAction(() => {
      for (const name of names) this.#change(name, changes[name]);
      this.#changed(names, reason);
    });
    return names;
  }

  /** Reports a field whose list or object was changed in place. */
  touch(name: string, reason: Reason = "program"): void {
    runInAction(() => {
      this.#remember(name);
      this.#changed([name], reason);
    });
  }

  /** Takes over what storage or server hold. What the user changed meanwhile stays, still to be saved. */
  load(data: Readonly<Values>): void {
    runInAction(() => {
      this.#isNew = false;
      if (this.#settings.undeclared === "keep") this.#keepUndeclared(data);
      const names: string[] = [];
      for (const [name, field] of storedFields(this.#fields))
        if (name in data && this.#loadField(name, readField(field, data[name], data))) names.push(name);
      this.#changed(names, "load");
    });
  }

  /** What is handed to a storage now: `commit` takes it when the storage has it. */
  snapshot(): Snapshot {
    return { revision: this.#revision, values: { ...this.#values } };
  }

  /** The present state, or the one of a snapshot, counts as saved. */
  commit(snapshot: Snapshot = this.snapshot()): void {
    const saved = [...(this.#unsaved ?? [])].filter(([, change]) => change.revision <= snapshot.revision);
    runInAction(() => {
      this.#isNew = false;
      for (const [name] of saved) this.#unsaved?.delete(name);
      for (const [name, change] of this.#unsaved ?? []) change.saved = snapshot.values[name];
      for (const [name, field] of storedFields(this.#fields))
        if (field.owned && !this.#unsaved?.has(name)) for (const record of this.#owned(name)) record.commit();
      this.#changed(
        saved.map(([name]) => name),
        "commit",
      );
    });
  }

  /** Takes every change since the last load or save back. */
  reject(): void {
    const unsaved = this.#unsaved;
    if (!unsaved) return;
    runInAction(() => {
      this.#unsaved = undefined;
      for (const [name, { saved }] of unsaved) {
        this.#put(name, saved);
        if (isOwned(this.#fields[name])) for (const record of this.#owned(name)) record.reject();
      }
      this.#changed([...unsaved.keys()], "reject");
    });
  }

  /** All values by field name, derived ones left out. */
  getData(): Values {
    this.#atom.reportObserved();
    return { ...this.#undeclared, ...this.#values };
  }

  /** What storage and server get: all written fields, or only those named. */
  toStored(names?: readonly string[]): Values {
    this.#atom.reportObserved();
    const stored: Values = { ...this.#undeclared };
    for (const [name, field] of storedFields(this.#fields)) {
      if (field.readOnly || (names && !names.includes(name))) continue;
      const value = this.#values[name] as never;
      const written = field.write ? field.write(value, this) : value;
      if (written !== undefined) stored[name] = written;
    }
    return stored;
  }

  /** What is wrong, by field name; empty for a valid record. */
  get errors(): Record<string, string> {
    this.#atom.reportObserved();
    const errors: Record<string, string> = {};
    for (const [name, field] of storedFields(this.#fields)) {
      const error = firstError(field, this.#values[name], this.#values);
      if (error) errors[name] = error;
    }
    return errors;
  }

  get isValid(): boolean {
    return !Object.keys(this.errors).length;
  }

  /** A new record of the same class with the same values; it belongs to no collection. */
  copy(changes: Values = {}): this {
    const Class = this.constructor as new (data: Values) => this;
    return new Class({ ...structuredClone(this.toPlain()), ...changes });
  }

  /** All values as plain data, owned records included. */
  toPlain(): Values {
    const plain = this.getData();
    for (const [name, field] of storedFields(this.#fields))
      if (field.owned) plain[name] = (plain[name] as Entity[]).map((record) => record.toPlain());
    return plain;
  }

  /** The collections, and the owner if it has one, that hold this record. */
  get holders(): readonly RecordHolder[] {
    return this.#holders;
  }

  heldBy(holder: RecordHolder): void {
    if (!this.#holders.includes(holder)) this.#holders = [...this.#holders, holder];
  }

  releasedBy(holder: RecordHolder): void {
    this.#holders = this.#holders.filter((other) => other !== holder);
  }

  #differs(name: string, next: unknown): boolean {
    const field = this.#fields[name];
    if (!field) return this.#settings.undeclared === "keep" && !Object.is(this.#undeclared?.[name], next);
    if ("derive" in field) return false;
    const equal = (field.equal ?? Object.is) as (a: unknown, b: unknown) => boolean;
    return !equal(this.#values[name], next);
  }

  #change(name: string, next: unknown): void {
    if (!this.#fields[name]) {
      this.#undeclared = { ...this.#undeclared, [name]: next };
      return;
    }
    this.#remember(name);
    this.#put(name, next);
    const backAtSaved = !isOwned(this.#fields[name]) && Object.is(this.#unsaved?.get(name)?.saved, next);
    if (backAtSaved) this.#unsaved?.delete(name);
  }

  #remember(name: string): void {
    this.#unsaved ??= new Map();
    this.#revision += 1;
    const saved = this.#unsaved.get(name)?.saved ?? this.#values[name];
    this.#unsaved.set(name, { saved, revision: this.#revision });
  }

  #loadField(name: string, next: unknown): boolean {
    const change = this.#unsaved?.get(name);
    if (change) {
      change.saved = next;
      return false;
    }
    if (!this.#differs(name, next)) return false;
    this.#put(name, next);
    return true;
  }

  #changed(names: readonly string[], reason: Reason): void {
    this.#atom.reportChanged();
    for (const holder of this.#holders) holder.recordChanged(this, names, reason);
  }

  #put(name: string, next: unknown): void {
    const field = this.#fields[name];
    if (!isOwned(field)) {
      this.#values[name] = next;
      return;
    }
    const Class = field.owned?.() as new (data: Values) => Entity;
    const owner = this.#ownerOf(name);
    for (const record of (this.#values[name] as Entity[] | undefined) ?? []) record.releasedBy(owner);
    const records = (next as (Entity | Values)[]).map((row) =>
      row instanceof Entity ? row : new Class(row),
    );
    for (const record of records) record.heldBy(owner);
    this.#values[name] = records;
  }

  #ownerOf(name: string): RecordHolder {
    this.#owners ??= new Map();
    const known = this.#owners.get(name);
    if (known) return known;
    const owner: RecordHolder = {
      recordChanged: (_record, _names, reason) => {
        if (reason === "edit" || reason === "program") this.touch(name, reason);
      },
    };
    this.#owners.set(name, owner);
    return owner;
  }

  #owned(name: string): Entity[] {
    return this.#values[name] as Entity[];
  }

  #keepUndeclared(data: Readonly<Values>): void {
    const names = Object.keys(data).filter((name) => !(name in this.#fields));
    if (!names.length) return;
    this.#undeclared = {
      ...this.#undeclared,
      ...Object.fromEntries(names.map((name) => [name, data[name]])),
    };
  }
}

const storedByTable = new WeakMap<FieldTable, [string, Field<never>][]>();

function storedFields(fields: FieldTable): [string, Field<never>][] {
  const known = storedByTable.get(fields);
  if (known) return known;
  const stored = Object.entries(fields).filter(
    (entry): entry is [string, Field<never>] => "initial" in entry[1],
  );
  storedByTable.set(fields, stored);
  return stored;
}

function isOwned(field: Field<never> | Derived<unknown> | undefined): field is Field<never> {
  return Boolean(field && "owned" in field && field.owned);
}

function readField(field: Field<never>, raw: unknown, data: Readonly<Values>): unknown {
  if (raw === undefined || (raw === null && !field.optional)) return field.initial();
  return field.read ? field.read(raw, data) : raw;
}

function firstError(field: Field<never>, value: unknown, data: Values): string | undefined {
  for (const check of field.checks ?? []) {
    const error = check(value as never, data);
    if (error) return error;
  }
  return undefined;
}
