import { createHash } from "node:crypto";
import { MARK, namesIn } from "../../src/base/entries/rowMarks.ts";
import type { RowNames } from "../../src/base/entries/rowNames.ts";
import { type DocumentRows, type Row, RowOrder } from "./DocumentRows.ts";

/** In characters. */
const LONGEST_NAME = 40;

/** Names the rows of a new document after those that they come from. */
export class RowNamer extends RowOrder {
  /** By path, with the number of rows that it is called after. */
  readonly #names = new Map<string, { name: string; count: number }>();

  get rowNames(): RowNames {
    const marks = Array.from(this.#names, ([path, { name }]) => ({ k: path + MARK, v: name }));
    return namesIn(marks, (part) => this.schema.partOf(part));
  }

  /**
   * Notes where a value goes to.
   * @param source the rows that it comes from
   * @param index which of the origins that is; nothing when the new document takes the place of it alone
   */
  note(key: string, sourceKey: string, source: DocumentRows, index?: number): void {
    const rows = source.rowsAround(sourceKey);
    const paths = this.schema.pathsAround(key);
    // Rows within rows can have become rows of one part, and the new document can have further rows around them.
    const surplus = rows.length - paths.length;
    for (const [at, path] of rows.length ? paths.entries() : []) {
      const after = rows.slice(at && Math.max(0, at + surplus), Math.max(0, at + surplus) + 1);
      // Blocks have names already, as values.
      if (after.length <= (this.#names.get(path)?.count ?? 0) || this.schema.isBlock(path)) continue;
      const name = after.map((row) => row.name).join("/");
      this.#names.set(path, { name: inheritedName({ name }, index), count: after.length });
    }
  }

  protected override nameAt(path: string): string {
    return this.#names.get(path)?.name ?? "";
  }
}

/**
 * The same name can stand in several origins, and in the new document's own rows. Where each document is made from the one
 * before, names would grow without end.
 */
function inheritedName({ name }: Pick<Row, "name">, index?: number): string {
  if (index === undefined) return name;
  const inherited = `${index}:${name}`;
  return inherited.length > LONGEST_NAME
    ? createHash("sha256").update(inherited).digest("base64url")
    : inherited;
}
