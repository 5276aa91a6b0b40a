import { partOf } from "../../src/base/entries/dataKeys.ts";
import { walkPages } from "../../src/base/templates/walkPages.ts";
import { shortId } from "../../src/base/values/ids.ts";
import type { Template } from "../templates/Template.ts";
import type { DocumentRows, Row, Values } from "./DocumentRows.ts";

/** What lies in a row, by the ends of its keys. */
type Cells = ReadonlyMap<string, string>;

/**
 * What somebody has entered, with new names for rows that another has begun, too: both have filled the same empty one, and
 * have entered different things. Where one of them has nothing that the other lacks, it is the same row. Nothing when there
 * are none. A part whose users can't add rows has only those that it shows.
 */
export function withOwnRows<Own extends Values>(
  own: Own,
  [mine, old, theirs]: readonly DocumentRows[],
  { pages = [] }: Template,
): Own | undefined {
  const [former, others] = [old, theirs].map(({ rows }) => new Set(Array.from(rows, idOf)));
  const begun = [...mine.rows].filter((row) => others.has(idOf(row)) && !former.has(idOf(row)));
  if (!begun.length) return undefined;

  const growing = new Set(
    walkPages(pages, ({ toolbar }, _path, _names, key) => (toolbar && key) || undefined),
  );
  const [cells, otherCells] = [mine, theirs].map((rows) => cellsOf(rows, new Set(begun.map(idOf))));
  const differing = begun.filter((row) => {
    const [one, other] = [cells, otherCells].map((each) => each.get(idOf(row)) ?? new Map());
    return growing.has(partOf(mine.pathOf(row) ?? "")) && !includes(one, other) && !includes(other, one);
  });
  if (!differing.length) return undefined;

  const rowNames = { ...own.rowNames };
  for (const { part, name } of differing) {
    const next = shortId();
    rowNames[part] = (rowNames[part] ?? mine.lists.get(part)?.names ?? []).map((each) =>
      each === name ? next : each,
    );
    for (const inner of Object.keys(rowNames).filter((each) => each.startsWith(`${part}.${name}.`))) {
      rowNames[`${part}.${next}${inner.slice(part.length + 1 + name.length)}`] = rowNames[inner];
      delete rowNames[inner];
    }
  }
  return { ...own, rowNames };
}

function cellsOf(rows: DocumentRows, wanted: ReadonlySet<string>): ReadonlyMap<string, Cells> {
  const found = new Map<string, Map<string, string>>();
  const { data, files } = rows.values;
  const values = [
    ...data.map(({ k, v }) => [k, v] as const),
    ...files.map(({ key, fileId }) => [key, fileId] as const),
  ];
  for (const [key, value] of values) {
    let row = rows.rowAround(key)?.row;
    while (row && !wanted.has(idOf(row))) row = row.around;
    if (!row) continue;
    const cells = found.get(idOf(row)) ?? new Map<string, string>();
    found.set(idOf(row), cells.set(key.slice(rows.pathOf(row)?.length), String(value ?? "")));
  }
  return found;
}

function includes(all: Cells, some: Cells): boolean {
  return [...some].every(([end, text]) => !text || all.get(end) === text);
}

function idOf({ part, name }: Row): string {
  return `${part}.${name}`;
}
