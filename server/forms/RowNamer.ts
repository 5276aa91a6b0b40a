import { createHash } from "node:crypto";
import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { MARK } from "../../src/base/entries/rowMarks.ts";
import type { DocumentRows, Row, RowSchema } from "./DocumentRows.ts";

/** In characters. */
const LONGEST_NAME = 40;

/** Names the rows of a new document after those of one of its origins. */
export class RowNamer {
  readonly #names = new Map<string, string>();

  /** @param index which of the origins it is; nothing when the new document takes the place of it alone */
  constructor(
    readonly rows: DocumentRows,
    readonly target: RowSchema,
    readonly index?: number,
  ) {}

  get marks(): DataEntry[] {
    return Array.from(this.#names, ([path, v]) => ({ k: path + MARK, v }));
  }

  /** Notes where a value goes to. */
  note(sourceKey: string, key: string): void {
    let row = this.rows.rowAround(sourceKey)?.row;
    for (const path of this.target.pathsAround(key).reverse()) {
      if (!row) return;
      // Blocks have names already, as values.
      if (!this.#names.has(path) && !this.target.isBlock(path))
        this.#names.set(path, inheritedName(row, this.index));
      row = row.around ?? row; // the new document can have further rows around it
    }
  }
}

/** A row of an origin as a document knows it that was made from it. */
export function inheritedRow(row: Row, index?: number): Row {
  const around = row.around && inheritedRow(row.around, index);
  const part = around ? `${around.part}.${around.name}.${row.table}` : row.part;
  return { ...row, part, around, name: inheritedName(row, index) };
}

/**
 * The same name can stand in several origins, and in the new document's own rows. Where each document is made from the one
 * before, names would grow without end.
 */
function inheritedName({ name }: Row, index?: number): string {
  if (index === undefined) return name;
  const inherited = `${index}:${name}`;
  return inherited.length > LONGEST_NAME
    ? createHash("sha256").update(inherited).digest("base64url")
    : inherited;
}
