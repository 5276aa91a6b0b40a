/*
 * Compares the rows of an editor's copy with those that had entries or attachments before, and
 * puts the copy's id in front of the names of the new ones. The template's pages decide which
 * parts can grow and which keys count as entered. Values keep their keys: only row names and
 * calculated keys change.
 */
import { partOf } from "../../src/base/entries/dataKeys.ts";
import { renamedPath, renameRows } from "../../src/base/entries/rowNames.ts";
import type { PageComponent } from "../../src/base/templates/PageComponent.ts";
import { walkPages } from "../../src/base/templates/walkPages.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import type { Template } from "../templates/Template.ts";
import { DocumentRows, idOf, RowSchema } from "./DocumentRows.ts";
import type { Attachment, FormContent } from "./Form.ts";

/**
 * Calls the rows that an editor has begun where nobody had entered anything after the editor's copy: others may have filled the
 * same empty places. A part whose users can't add rows has only those that it shows.
 */
export function withOwnRows(
  own: FormContent,
  { before, attachments }: { before: FormContent; attachments: readonly Attachment[] },
  { pages = [], ...template }: Partial<Template> = {},
  copyId = "",
): FormContent {
  const keysOf = (isMeant: (component: PageComponent) => unknown) =>
    new Set(walkPages(pages, (component, _path, _names, key) => (isMeant(component) && key) || undefined));
  const growing = keysOf(({ toolbar }) => toolbar);
  const automatic = keysOf(({ autofill, saveValue }) => autofill || saveValue);
  const schema = new RowSchema(template);
  // A row that held nothing but such values before doesn't become known through them, so it can
  // still count as begun.
  const isEntered = (key: string) => !schema.isBlockName(key) && !automatic.has(removeKeyIndices(key));
  const known = new DocumentRows({ ...before, data: before.data.filter(({ k }) => isEntered(k)) }, schema);
  // Must run before the ids are gathered, so that a row with nothing but an attachment is known,
  // too.
  for (const key of attachments.flatMap(({ keys }) => keys)) known.rowAround(key);
  const knownIds = new Set(Array.from(known.rows, idOf));

  const rows = new DocumentRows(own, schema);
  const begun = Array.from(rows.rows).filter((row) => {
    const part = partOf(rows.pathOf(row) ?? "");
    return row.name.startsWith("#") && growing.has(part) && !knownIds.has(idOf(row));
  });
  // The names in use, also for parts that own.rowNames leaves out.
  const lists = begun.map(({ part }) => [part, rows.lists.get(part)?.names ?? []] as const);
  // With the copyId "c7", "#2" becomes "c7#2", which the test for "#" above no longer picks.
  const names = new Map(begun.map((row) => [idOf(row), copyId + row.name]));
  return {
    ...own,
    rowNames: renameRows({ ...own.rowNames, ...Object.fromEntries(lists) }, names),
    calculated: own.calculated?.map((key) => renamedPath(key, names)),
  };
}
