import { _isComputingDerivation, createAtom, type IAtom, runInAction } from "mobx";
import { type ChangedFrom, changedSince, hasArrived, type TakenBack } from "../values/applyChange";
import { copyDeep } from "../values/copyDeep";
import { isBlank } from "../values/isEmpty";
import { isSameData } from "../values/isSameData";
import type { Field } from "./fields";
import { errorsOf, type FieldTable, isEqual, rawValue, readField, startOf, storedFields } from "./fieldTable";
import { OwnedRecords, ownedClass } from "./OwnedRecords";
import { type Snapshot, UnsavedChanges } from "./UnsavedChanges";

/** Why something changed: the user, the program, what storage or server returned, or a change taken back. */
export type Reason = "edit" | "program" | "load" | "commit" | "reject";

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
  /** Loaded data are kept as they came until more than a plain value is asked for. Nobody may change them meanwhile. */
  readsLate: boolean;
}

/** Whoever holds a record and must be notified of its changes. */
export interface RecordHolder {
  recordChanged(record: Entity, names: readonly string[], reason: Reason): void;
}

/** The name of a field that the record declares; any name for a record that declares none. */
export type FieldName<R extends Entity> = keyof R["declared"] extends never
  ? string
  : keyof R["declared"] & string;

/** Names a member that is known at run time only, such as a custom field, where a declared one is expected. */
export function undeclaredField<R extends Entity>(name: string): FieldName<R> {
  return name as FieldName<R>;
}

type Values = Record<string, unknown>;

let lastKey = 0;
/** Given to the constructor of a record that `loadFirst` is about to fill. */
export const toBeLoaded: Values = Object.freeze({});
const noHolders: readonly RecordHolder[] = [];

/** Base of all records. A record is one observable: whoever reads one of its fields is notified of every change. */
export class Entity {
  static readonly fields: FieldTable = {};
  static readonly settings: RecordSettings = {
    id: "id",
    undeclared: "drop",
    update: "changed",
    shared: false,
    children: "children",
    readsLate: false,
  };

  /** The number in `key`. Where thousands are looked up once, it is several times quicker than the text. */
  readonly keyNumber = ++lastKey;
  /** Identity within this page. Rows, selection and editors hang on it; the id can change or be empty. */
  readonly key: string = `r${this.keyNumber}`;

  /** For the compiler only: what `set` takes, and the declared fields by name. `record` narrows both. */
  declare readonly settable: object;
  declare readonly declared: object;

  // A list makes thousands of records at once, and few of them are ever drawn or changed: these are made on demand.
  #madeAtom: IAtom | undefined;
  #madeUnsaved: UnsavedChanges | undefined;
  #madeValues: Values | undefined;
  /** What was loaded, until the values are made of it. */
  #unread: Readonly<Values> | undefined;
  #owned: OwnedRecords | undefined;
  #holders: readonly RecordHolder[] = noHolders;
  #isNew = true;

  constructor(data?: Values) {
    if (data === toBeLoaded) return;
    for (const [name, field] of data ? storedFields(this.#fields) : startOf(this.#fields).others) {
      const value = data?.[name] === undefined ? field.initial() : data[name];
      if (field.owned) this.#put(name, value);
      else this.#values[name] = value;
    }
    if (data) for (const name of this.#undeclaredIn(data)) this.#values[name] = data[name];
  }

  get #values(): Values {
    return this.#madeValues ?? this.#makeValues();
  }

  get #atom(): IAtom {
    this.#madeAtom ??= createAtom("record");
    return this.#madeAtom;
  }

  get #unsaved(): UnsavedChanges {
    this.#madeUnsaved ??= new UnsavedChanges(this.#values);
    return this.#madeUnsaved;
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
    return isBlank(id) ? undefined : String(id);
  }

  /** Neither storage nor server has the record. */
  get isNew(): boolean {
    this.#atom.reportObserved();
    return this.#isNew;
  }

  get isChanged(): boolean {
    return this.changedFields.length > 0;
  }

  /** Names of the fields that differ from what was last loaded or saved. */
  get changedFields(): string[] {
    this.#atom.reportObserved();
    return this.#unsaved.names;
  }

  /** The value of a field or of an undeclared member, by name. */
  get(name: string): unknown {
    if (_isComputingDerivation()) this.#atom.reportObserved();
    const field = this.#fields[name];
    if (field && "derive" in field) return field.derive(this as never);
    const data = this.#unread;
    const isPlain = data && field?.isFixed && !field.read;
    return isPlain ? readField(field, rawValue(name, field, data), data) : this.#values[name];
  }

  /** What was last loaded or saved of a field. */
  savedValue(name: string): unknown {
    this.#atom.reportObserved();
    return this.#unsaved.savedValue(name);
  }

  /** Changes several fields in one step: one event, one write, one redraw. Returns the names that differ now. */
  set(changes: this["settable"], reason: Reason = "program"): string[] {
    return this.setByName(changes as Values, reason);
  }

  /** Like `set`, for names that are known at run time only, such as a template's keys. */
  setByName(changes: Readonly<Values>, reason: Reason = "program"): string[] {
    const names = Object.keys(changes).filter((name) => this.#accepts(name, changes[name]));
    if (names.length)
      runInAction(() => {
        for (const name of names) {
          this.#unsaved.note(name);
          this.#put(name, changes[name]);
          if (this.#isBackAtSaved(name)) this.#unsaved.forget(name);
        }
        this.#changed(names, reason);
      });
    return names;
  }

  /** Reports a field whose list or object was changed in place. */
  touch(name: string, reason: Reason = "program"): void {
    runInAction(() => {
      this.#unsaved.note(name, !this.#ownedField(name));
      this.#changed([name], reason);
    });
  }

  /**
   * Takes over what storage or server hold. What the user changed meanwhile stays, still to be saved.
   * What the data doesn't mention stays, too, unless they are the `whole` record, and so do the fields of `except`.
   * Returns the names that differ now.
   */
  load(
    data: Readonly<Values>,
    { whole = false, except }: { whole?: boolean; except?: ReadonlySet<string> } = {},
  ): string[] {
    // Most of a long list that comes again is as it was.
    if (this.#unread && !this.#isNew && isSameData(this.#unread, data)) return [];
    const wasNew = this.#isNew;
    return runInAction(() => {
      this.#isNew = false;
      const names: string[] = [];
      for (const [name, field] of storedFields(this.#fields)) {
        if (except?.has(name)) continue;
        const raw = rawValue(name, field, data);
        const isMeant = raw !== undefined || (whole && name !== this.#settings.id);
        if (isMeant && this.#loadField(name, field, raw, data)) names.push(name);
      }
      for (const name of this.#undeclaredIn(data))
        if (!except?.has(name) && this.#loadValue(name, data[name])) names.push(name);
      if (names.length || wasNew) this.#changed(names, "load");
      return names;
    });
  }

  /** Like `load`, for a record that was made just now: there is nothing to compare with, and nobody to notify. */
  loadFirst(data: Readonly<Values>): void {
    this.#isNew = false;
    if (this.#settings.readsLate && !this.#madeValues) this.#unread = data;
    else this.#readFirst(data);
  }

  /**
   * To be called with what a storage is given now. It stays a change until `commit`, also when the value is set back to
   * what was saved before: an answer may come late, or get lost after the storage has taken it.
   */
  handOver(stored: Readonly<Values>): Snapshot {
    const snapshot = this.#snapshot();
    this.#unsaved.hand(snapshot, stored);
    return snapshot;
  }

  /** The storage has refused what it was given: what reads as before is no change any more. */
  handBack(snapshot: Snapshot): void {
    runInAction(() => {
      this.#unsaved.takeBack(snapshot);
      const names = this.#unsaved.names.filter((name) => this.#isBackAtSaved(name));
      for (const name of names) this.#unsaved.forget(name);
      if (names.length) this.#changed(names, "reject");
    });
  }

  /** The present state, or the one of a snapshot, counts as saved. */
  commit(snapshot = this.#snapshot()): void {
    const wasNew = this.#isNew;
    runInAction(() => {
      this.#isNew = false;
      const names = this.#unsaved.commit(snapshot);
      for (const [name, field] of storedFields(this.#fields))
        if (field.owned && !this.#unsaved.has(name)) for (const record of this.#rows(name)) record.commit();
      if (names.length || wasNew) this.#changed(names, "commit");
    });
  }

  /** Takes every change since the last load or save back. */
  reject(): void {
    const names = this.#unsaved.names;
    if (!names.length) return;
    runInAction(() => {
      for (const [name, saved] of this.#unsaved.takeAll()) {
        this.#put(name, saved);
        if (this.#ownedField(name)) for (const record of this.#rows(name)) record.reject();
      }
      this.#changed(names, "reject");
    });
  }

  /** The storage has deleted the record: to be kept again, it must be created again. */
  markErased(): void {
    runInAction(() => {
      this.#isNew = true;
      this.#atom.reportChanged();
    });
  }

  /** All values by field name, derived ones left out. */
  getData(): Values {
    this.#atom.reportObserved();
    return { ...this.#values };
  }

  /** What storage and server get: everything written, or only what is named. */
  toStored(names?: readonly string[]): Values {
    this.#atom.reportObserved();
    return this.#written(names ?? Object.keys(this.#values), (name) => this.#values[name]);
  }

  /**
   * What storage and server were last known to hold, by the fields that have changed since. Null where nothing was held,
   * and for a value that was changed in place: the former one is gone.
   */
  storedBefore(): ChangedFrom {
    const names = this.changedFields;
    const now = this.toStored(names);
    const before = this.#written(names, (name) => this.#unsaved.savedValue(name));
    for (const name of names) if (this.#ownedField(name)) before[name] = this.#rowsBefore(name);
    const held = (name: string) =>
      this.#unsaved.isInPlace(name)
        ? null
        : (changedSince(before[name], this.#unsaved.handedOf(name), now[name]) ?? null);
    return Object.fromEntries(Object.keys({ ...now, ...before }).map((name) => [name, held(name)]));
  }

  /** What storages were given of values that are back at the saved ones; nothing where there are none. */
  takenBack(): TakenBack | undefined {
    const names = this.changedFields.filter((name) => this.#isTakenBack(name));
    if (!names.length) return undefined;
    return Object.fromEntries(names.map((name) => [name, this.#unsaved.handedOf(name)]));
  }

  /** What is wrong, by field name; empty for a valid record. */
  get errors(): Record<string, string> {
    this.#atom.reportObserved();
    return errorsOf(this.#fields, this.#values);
  }

  get isValid(): boolean {
    return !Object.keys(this.errors).length;
  }

  /** A new record of the same class with the same values; it belongs to no collection. */
  copy(changes: Values = {}): this {
    const Class = this.constructor as new (data: Values) => this;
    return new Class({ ...copyDeep(this.toPlain()), ...changes });
  }

  /** All values as plain data, owned records included. */
  toPlain(): Values {
    const plain = this.getData();
    for (const [name, field] of storedFields(this.#fields))
      if (field.owned) plain[name] = this.#rows(name).map((record) => record.toPlain());
    return plain;
  }

  /** The collections, and the owner if it has one, that hold this record. */
  get holders(): readonly RecordHolder[] {
    return this.#holders;
  }

  heldBy(holder: RecordHolder): void {
    if (this.#holders === noHolders) this.#holders = [holder];
    else if (!this.#holders.includes(holder)) this.#holders = [...this.#holders, holder];
  }

  releasedBy(holder: RecordHolder): void {
    this.#holders = this.#holders.filter((other) => other !== holder);
  }

  #snapshot(): Snapshot {
    return { revision: this.#unsaved.revision, values: { ...this.#values } };
  }

  #written(names: readonly string[], heldIn: (name: string) => unknown): Values {
    const stored: Values = {};
    for (const name of names) {
      const field = this.#fields[name] as Field<never> | undefined;
      if (field?.readOnly) continue;
      const value = heldIn(name) as never;
      const written = field?.write ? field.write(value, this) : value;
      if (written !== undefined) stored[name] = written;
    }
    return stored;
  }

  #rowsBefore(name: string): Values[] {
    const rows = (this.#unsaved.savedValue(name) as Entity[] | undefined) ?? [];
    return rows.map((row) => ({ ...row.toStored(), ...row.storedBefore() }));
  }

  #makeValues(): Values {
    const data = this.#unread;
    this.#unread = undefined;
    // A spread that meets many classes of records is several times slower.
    this.#madeValues = Object.assign<Values, Values>({}, startOf(this.#fields).fixed);
    if (data) this.#readFirst(data);
    return this.#madeValues;
  }

  #readFirst(data: Readonly<Values>): void {
    const values = this.#values;
    for (const [name, field] of storedFields(this.#fields)) {
      const raw = rawValue(name, field, data);
      if (raw === undefined) {
        if (!field.isFixed && values[name] === undefined) values[name] = field.initial();
      } else if (field.owned) this.#loadField(name, field, raw, data);
      else values[name] = readField(field, raw, data);
    }
    for (const name of this.#undeclaredIn(data)) values[name] = data[name];
  }

  /** Whether a value may be set, and differs from the present one. */
  #accepts(name: string, next: unknown): boolean {
    const field = this.#fields[name];
    if (field ? "derive" in field : this.#settings.undeclared === "drop") return false;
    return !isEqual(field as Field<never> | undefined, this.#values[name], next);
  }

  #isBackAtSaved(name: string): boolean {
    const field = this.#fields[name] as Field<never> | undefined;
    return !field?.owned && isEqual(field, this.#values[name], this.#unsaved.savedValue(name));
  }

  /** A storage was given another value, which isn't wanted any more. Lists tell it by what was added and removed. */
  #isTakenBack(name: string): boolean {
    if (!this.#unsaved.has(name) || this.#unsaved.isInPlace(name)) return false;
    return !Array.isArray(this.#values[name]) && this.#isBackAtSaved(name);
  }

  #loadField(name: string, field: Field<never>, raw: unknown, data: Values): boolean {
    if (field.owned && !this.#unsaved.has(name)) {
      const { rows, differ } = this.#ownedRecords.load(name, field, this.#rows(name), raw);
      this.#values[name] = rows;
      return differ;
    }
    return this.#loadValue(name, readField(field, raw, data), field);
  }

  /** Equal content keeps the list or object that is there: whoever depends on it needn't start anew. */
  #loadValue(name: string, next: unknown, field?: Field<never>): boolean {
    if (this.#isTakenBack(name)) {
      const stored = this.#written([name], () => next)[name];
      if (hasArrived(this.#unsaved.handedOf(name), stored)) return false;
      this.#unsaved.reload(name, next);
    } else if (this.#unsaved.has(name)) return this.#changeAgain(name, next);
    if (isEqual(field, this.#values[name], next, isSameData)) return false;
    this.#put(name, next);
    return true;
  }

  /** The user's unsaved change stays: in a list, as what was added and removed, on top of what others have stored. */
  #changeAgain(name: string, next: unknown): boolean {
    const present = this.#values[name];
    const lists = [this.#unsaved.savedValue(name), present, next];
    const merged =
      lists.every(isPlainList) && !this.#unsaved.isInPlace(name)
        ? this.#unsaved.changeAgain(name, next)
        : present;
    this.#unsaved.reload(name, next);
    if (isSameData(merged, present)) return false;
    this.#put(name, merged);
    return true;
  }

  #changed(names: readonly string[], reason: Reason): void {
    this.#madeAtom?.reportChanged();
    for (const holder of this.#holders) holder.recordChanged(this, names, reason);
  }

  #put(name: string, next: unknown): void {
    const field = this.#ownedField(name);
    if (!field) {
      this.#values[name] = next;
      return;
    }
    const rows = (next as (Entity | Values)[]).map((row) =>
      row instanceof Entity ? row : new (ownedClass(field, row))(row),
    );
    this.#ownedRecords.hand(name, this.#rows(name), rows);
    this.#values[name] = rows;
  }

  get #ownedRecords(): OwnedRecords {
    this.#owned ??= new OwnedRecords((name, reason) => this.touch(name, reason));
    return this.#owned;
  }

  #ownedField(name: string): Field<never> | undefined {
    const field = this.#fields[name];
    return field && "owned" in field && field.owned ? field : undefined;
  }

  #rows(name: string): readonly Entity[] {
    return (this.#values[name] as Entity[] | undefined) ?? [];
  }

  #undeclaredIn(data: Readonly<Values>): string[] {
    if (this.#settings.undeclared === "drop") return [];
    return Object.keys(data).filter((name) => !(name in this.#fields));
  }
}

/** Objects in a list may have been changed in place: what was added can't be told there. */
function isPlainList(value: unknown): boolean {
  return Array.isArray(value) && value.every((entry) => typeof entry !== "object");
}
