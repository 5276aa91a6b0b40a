import type { Form } from "../records/Form.ts";
import type { Database } from "./Database.ts";
import { LongData } from "./LongData.ts";
import { sql } from "./sql.ts";

const MOST_KEPT = 20;
const READ_AT_ONCE = 500;
/** In bytes. A larger document is read by itself: five hundred of them wouldn't fit into the memory. */
const MOST_TOGETHER = 100_000;

/**
 * What was found out about documents, kept until they change: to read a hundred thousand takes seconds. It is for
 * threads that only read, as a change that is taken back would leave its marks.
 */
export class FormMemory<Finding> {
  readonly #known = new Map<string, Map<number, Finding>>();
  readonly #longData: LongData;
  #lastChange = 0;

  constructor(readonly database: Database) {
    this.#longData = new LongData(database);
  }

  /**
   * What `find` returns for the documents in these rows, now or at an earlier time. The name says all that it depends
   * on besides them.
   */
  recall(name: string, rows: readonly number[], find: (form: Form) => Finding): ReadonlyMap<number, Finding> {
    this.#forgetChanged();
    const known = this.#known.get(name) ?? new Map<number, Finding>();
    this.#known.delete(name);
    this.#known.set(name, known);
    const [oldest] = this.#known.keys();
    if (this.#known.size > MOST_KEPT) this.#known.delete(oldest);

    const unknown = rows.filter((seq) => !known.has(seq));
    for (let start = 0; start < unknown.length; start += READ_AT_ONCE)
      for (const [seq, form] of this.#read(unknown.slice(start, start + READ_AT_ONCE)))
        known.set(seq, find(form));
    return known;
  }

  /** Many in one query, which takes a third of the time. */
  *#read(rows: number[]): Generator<[seq: number, form: Form]> {
    const wanted = sql`SELECT value FROM json_each(${JSON.stringify(rows)})`;
    for (const text of this.database.read<string>(
      sql`SELECT seq || ' ' || iif(octet_length(item) > ${MOST_TOGETHER}, '', item) FROM forms WHERE seq IN (${wanted})`,
    )) {
      const blank = text.indexOf(" ");
      const seq = Number(text.slice(0, blank));
      const item =
        text.slice(blank + 1) || this.database.first<string>(sql`SELECT item FROM forms WHERE seq = ${seq}`);
      if (item) yield [seq, this.#longData.fromJson(item)];
    }
  }

  #forgetChanged(): void {
    const latest = this.database.first<number>(sql`SELECT coalesce(max(number), 0) FROM formChanges`) ?? 0;
    const changed = sql`SELECT seq FROM formChanges WHERE number > ${this.#lastChange}`;
    if (this.#known.size)
      for (const seq of this.database.rows(changed))
        for (const known of this.#known.values()) known.delete(seq);
    this.#lastChange = latest;
  }
}
