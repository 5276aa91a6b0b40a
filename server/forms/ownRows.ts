import { partOf } from "../../src/base/entries/dataKeys.ts";
import { renameRows } from "../../src/base/entries/rowNames.ts";
import { walkPages } from "../../src/base/templates/walkPages.ts";
import type { Template } from "../templates/Template.ts";
import { DocumentRows, idOf, RowSchema } from "./DocumentRows.ts";
import type { FormContent } from "./Form.ts";

/**
 * Calls the rows that an editor has begun where there were none after the editor's copy: others may have filled the same empty
 * places. A part whose users can't add rows has only those that it shows.
 */
export function withOwnRows(
  own: FormContent,
  before: FormContent,
  { pages = [], ...template }: Partial<Template> = {},
  copyId = "",
): FormContent {
  const schema = new RowSchema(template);
  const known = new Set(Array.from(new DocumentRows(before, schema).rows, idOf));
  const growing = new Set(
    walkPages(pages, ({ toolbar }, _path, _names, key) => (toolbar && key) || undefined),
  );
  const rows = new DocumentRows(own, schema);
  const begun = Array.from(rows.rows).filter((row) => {
    const part = partOf(rows.pathOf(row) ?? "");
    return row.name.startsWith("#") && growing.has(part) && !known.has(idOf(row));
  });
  const lists = begun.map(({ part }) => [part, rows.lists.get(part)?.names ?? []] as const);
  const names = new Map(begun.map((row) => [idOf(row), copyId + row.name]));
  return { ...own, rowNames: renameRows({ ...own.rowNames, ...Object.fromEntries(lists) }, names) };
}
