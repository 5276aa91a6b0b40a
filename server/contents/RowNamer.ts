import { createHash } from "node:crypto";
import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { MARK } from "../../src/base/entries/rowMarks.ts";
import type { DocumentRows, Row, RowSchema } from "./DocumentRows.ts";

/** In characters. */
const LONGEST_NAME = 40;

/** Names the rows of a new document after those of one of its origins. */
export class RowNamer {
  /** By path, with the number of rows that it is called after. */
  readonly #names = new Map<string, { name: string; count: number }>();

  /** @param index which of the origins it is; nothing when the new document takes the place of it alone */
  constructor(
    readonly rows: DocumentRows,
    readonly target: RowSchema,
    readonly index?: number,
  ) {}

  get marks(): DataEntry[] {
    return Array.from(this.#names, ([path, { name }]) => ({ k: path + MARK, v: name }));
  }

  nameOf(path: string): string | undefined {
    return this.#names.get(path)?.name;
  }

  /** Notes where a value goes to. */
  note(sourceKey: string, key: string): void {
    const rows = this.rows.rowsAround(sourceKey);
    const paths = this.target.pathsAround(key);
    // Rows within rows can have become rows of one part, and the new document can have further rows around them.
    const surplus = rows.length - paths.length;
    for (const [at, path] of rows.length ? paths.entries() : []) {
      const after = rows.slice(at && Math.max(0, at + surplus), Math.max(0, at + surplus) + 1);
      // Blocks have names already, as values.
      if (after.length <= (this.#names.get(path)?.count ?? 0) || this.target.isBlock(path)) continue;
      const name = after.map((row) => row.name).join("/");
      this.#names.set(path, { name: inheritedName({ name }, this.index), count: after.length });
    }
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
