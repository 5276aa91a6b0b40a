import { observable, runInAction } from "mobx";
import type { Entity } from "../../base/records/Entity";
import type { BaseField } from "./BaseField";

/** The fields of a window or panel together: checked, put back, or filled from a record at once. */
export class FieldForm {
  readonly #fields = observable.set<BaseField>([], { deep: false });
  #record: Entity | undefined;

  /** Adds a field. Returns the function that removes it. */
  add(field: BaseField): () => void {
    this.#fields.add(field);
    return () => this.#fields.delete(field);
  }

  get fields(): readonly BaseField[] {
    return [...this.#fields];
  }

  /** Whether nothing is wrong, without showing what is. */
  get isValid(): boolean {
    return this.fields.every((field) => field.isValid());
  }

  get isDirty(): boolean {
    return this.fields.some((field) => field.isDirty);
  }

  /** What is being typed counts from now on. */
  flush(): void {
    for (const field of this.fields) field.flush();
  }

  /** Shows everything that is wrong, and goes to the first of it. */
  validate(): boolean {
    const wrong = this.fields.filter((field) => !field.validate());
    wrong[0]?.focus();
    return !wrong.length;
  }

  /** Fills each field that has a name with the record's field of that name. */
  loadRecord(record: Entity): void {
    this.#record = record;
    for (const field of this.fields) {
      if (!field.name) continue;
      field.setValue(record.get(field.name));
      field.commit();
    }
  }

  /** Writes back what the user has changed, and nothing else. */
  updateRecord(record: Entity | undefined = this.#record): void {
    this.flush();
    const changed = this.fields.filter(({ name, isDirty }) => name && isDirty);
    record?.set(Object.fromEntries(changed.map((field) => [field.name, field.getValue()])), "edit");
  }

  /** Puts back what was loaded; or what the fields were created with, and forgets the record. */
  reset(toInitial = false): void {
    runInAction(() => {
      for (const field of this.fields) field.reset(toInitial);
    });
    if (toInitial) this.#record = undefined;
  }
}
