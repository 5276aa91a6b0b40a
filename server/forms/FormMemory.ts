import type { Database } from "../store/Database.ts";
import { sql } from "../store/sql.ts";
import type { Form } from "./Form.ts";

const MOST_KEPT = 20;

/**
 * What was found out about documents, kept until they change: to read a hundred thousand takes seconds. It is for
 * threads that only read, as a change that is taken back would leave its marks.
 */
export class FormMemory<Finding> {
  readonly #known = new Map<string, Map<number, Finding>>();
  #lastChange = 0;

  constructor(readonly database: Database) {}

  /**
   * Returns what tells the finding about the document in a row: the one of an earlier time, or what `find` returns.
   * The name says all that it depends on besides the document.
   */
  recall(name: string, find: (form: Form) => Finding): (seq: number) => Finding | undefined {
    this.#forgetChanged();
    const known = this.#known.get(name) ?? new Map<number, Finding>();
    this.#known.delete(name);
    this.#known.set(name, known);
    const [oldest] = this.#known.keys();
    if (this.#known.size > MOST_KEPT) this.#known.delete(oldest);

    return (seq) => {
      const [json] = known.has(seq)
        ? []
        : this.database.read<string>(sql`SELECT item FROM forms WHERE seq = ${seq}`);
      if (json) known.set(seq, find(JSON.parse(json)));
      return known.get(seq);
    };
  }

  #forgetChanged(): void {
    const [latest] = this.database.read<number>(sql`SELECT coalesce(max(number), 0) FROM formChanges`);
    const changed = sql`SELECT seq FROM formChanges WHERE number > ${this.#lastChange}`;
    if (this.#known.size)
      for (const seq of this.database.read<number>(changed))
        for (const known of this.#known.values()) known.delete(seq);
    this.#lastChange = latest;
  }
}
