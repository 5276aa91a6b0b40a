import type { Form } from "../records/Form.ts";
import type { FormCounts, FormTable, FoundForms } from "../store/FormTable.ts";
import type { Sql } from "../store/sql.ts";

/** Some of a company's documents, newest first. */
export class FormSelection {
  constructor(
    readonly forms: FormTable,
    readonly tenantId: string,
    readonly where: readonly Sql[],
  ) {}

  /** Reads one after another while everybody else waits: for few. The others work beside the server. */
  [Symbol.iterator](): Generator<Form> {
    return this.forms.newest(this.tenantId, this.where);
  }

  /** The ids of the first of them or of all, and how many there are. */
  page(limit = -1): Promise<FoundForms> {
    return this.forms.find(this.tenantId, this.where, limit);
  }

  async count(): Promise<number> {
    return (await this.page(0)).total;
  }

  /** How many there are with each template, tag and owner. */
  countEach(): Promise<FormCounts> {
    return this.forms.countEach(this.tenantId, this.where);
  }
}
