import { partOf } from "../../src/base/entries/dataKeys.ts";
import { renamedPath, renameRows } from "../../src/base/entries/rowNames.ts";
import type { PageComponent } from "../../src/base/templates/PageComponent.ts";
import { walkPages } from "../../src/base/templates/walkPages.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import type { Attachment } from "../records/Form.ts";
import type { FormContent } from "../records/FormContent.ts";
import type { Template } from "../records/Template.ts";
import { DocumentRows, idOf, RowSchema } from "./DocumentRows.ts";
import { derivedIn } from "./joinContents.ts";
import { resultsOfOtherRows } from "./refreshDerived.ts";

/**
 * Calls the rows that an editor has begun after the editor's copy: others may have begun the same empty ones. A row is begun by
 * whoever first enters something in it. A part whose users can't add rows has only those that it shows.
 */
export function withOwnRows(
  own: FormContent,
  { before, attachments }: { before: FormContent; attachments: readonly Attachment[] },
  template: Template,
  copyId = "",
): FormContent {
  const schema = new RowSchema(template);
  const isDerived = derivedIn(template);
  const stamps = keysOf(template, ({ autofill }, key) => autofill && key);
  const given = resultsOfOtherRows(template);
  const isEntered = (key: string) => {
    const plainKey = removeKeyIndices(key);
    return given.has(plainKey) || !(isDerived(key) || stamps.has(plainKey) || schema.isBlockName(key));
  };
  const filledRows = (content: FormContent) =>
    new DocumentRows({ ...content, data: content.data.filter(({ k }) => isEntered(k)) }, schema);
  const known = filledRows(before);
  for (const key of attachments.flatMap(({ keys }) => keys)) known.rowAround(key);
  const knownIds = new Set(Array.from(known.rows, idOf));

  const rows = filledRows(own);
  const growing = growingParts(template);
  const begun = Array.from(rows.rows).filter(
    (row) => growing.has(partOf(rows.pathOf(row) ?? "")) && !knownIds.has(idOf(row)),
  );
  const lists = begun.map(({ part }) => [part, rows.lists.get(part)?.names ?? []] as const);
  const names = new Map(begun.map((row) => [idOf(row), copyId + row.name]));
  return {
    ...own,
    rowNames: renameRows({ ...own.rowNames, ...Object.fromEntries(lists) }, names),
    calculated: own.calculated?.map((key) => renamedPath(key, names)),
  };
}

type Keys = ReadonlySet<unknown>;

/** Those to which users add rows: by a toolbar, or by buttons elsewhere on the page. */
function growingParts(template: Template): Keys {
  return keysOf(template, ({ xtype, toolbar, destination }, key) =>
    toolbar ? key : /^(add|photo)button$/.test(xtype) && destination,
  );
}

function keysOf({ pages = [] }: Template, keyOf: (component: PageComponent, key?: string) => unknown): Keys {
  return new Set(walkPages(pages, (component, _path, _names, key) => keyOf(component, key)));
}
