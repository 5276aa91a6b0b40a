import type { BaseField } from "./BaseField";

/** The fields of a window or panel, checked together. */
export class FieldForm {
  readonly #fields = new Set<BaseField>();

  /** Adds a field. Returns the function that removes it. */
  add(field: BaseField): () => void {
    this.#fields.add(field);
    return () => this.#fields.delete(field);
  }

  /** What is being typed counts from now on. */
  flush(): void {
    for (const field of this.#fields) field.flush();
  }

  /** Shows everything that is wrong, and goes to the first of it. */
  validate(): boolean {
    const wrong = [...this.#fields].filter((field) => !field.validate());
    wrong[0]?.focus();
    return !wrong.length;
  }
}
