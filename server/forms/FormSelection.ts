import { Sql } from "../store/sql.ts";
import type { Form } from "./Form.ts";
import type { FormTable } from "./FormTable.ts";

/** What documents must meet. A function has to read every document that the SQL leaves, so it is the last resort. */
export type FormCondition = Sql | ((form: Form) => boolean) | undefined;

/** Some of a company's documents, newest first. They are read one by one, and only when they are asked for. */
export class FormSelection {
  readonly #where: Sql[];
  readonly #tests: ((form: Form) => boolean)[];

  constructor(
    readonly forms: FormTable,
    readonly tenantId: string,
    conditions: FormCondition[],
  ) {
    this.#where = conditions.filter((condition) => condition instanceof Sql);
    this.#tests = conditions.filter((condition) => typeof condition === "function");
  }

  *[Symbol.iterator](): Generator<Form> {
    for (const form of this.forms.each("company", this.tenantId, { where: this.#where, descending: true }))
      if (this.#tests.every((test) => test(form))) yield form;
  }

  /** The same documents, with the slow conditions worked out while others are served. For routes that are `slow`. */
  async sifted(): Promise<FormSelection> {
    const { forms, tenantId } = this;
    const quick = this.#where.filter((condition) => !forms.isSlow(condition));
    if (quick.length === this.#where.length) return this;
    const found = await forms.sift("company", tenantId, this.#where);
    return new FormSelection(forms, tenantId, [found, ...quick, ...this.#tests]);
  }

  count(): number {
    if (this.#tests.length) return this.page(0).total;
    return this.forms.count("company", this.tenantId, { where: this.#where });
  }

  /** Some of them, and how many there are. */
  page(limit: number, skip = 0): { forms: Form[]; total: number } {
    if (this.#tests.length) return this.#pageByReading(limit, skip);
    const forms = this.forms.by("company", this.tenantId, {
      where: this.#where,
      descending: true,
      skip,
      limit,
    });
    const isAll = skip === 0 && forms.length < limit;
    return { forms, total: isAll ? forms.length : this.count() };
  }

  #pageByReading(limit: number, skip: number): { forms: Form[]; total: number } {
    const forms: Form[] = [];
    let total = 0;
    for (const form of this) {
      if (total >= skip && forms.length < limit) forms.push(form);
      total += 1;
    }
    return { forms, total };
  }
}
