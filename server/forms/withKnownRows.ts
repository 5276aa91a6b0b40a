import { partOf } from "../../src/base/entries/dataKeys.ts";
import { firstByKey } from "../../src/base/entries/firstContents.ts";
import { renameRows } from "../../src/base/entries/rowNames.ts";
import { transferKey } from "../../src/base/text/strings.ts";
import { isEmpty } from "../../src/base/values/isEmpty.ts";
import type { Template } from "../templates/Template.ts";
import { DocumentRows, idOf, type Row, RowSchema, type Values } from "./DocumentRows.ts";
import { tableOf } from "./groupRows.ts";

interface States {
  /** What the server has last put into a document. */
  given?: Values;
  /** What its origins held then, and what they hold now. */
  before: Values;
  present: Values;
}

/** Rows by what a rule tells them apart by. */
type Groups = ReadonlyMap<string, Row>;

/**
 * The states of a document's origins, with their rows called as in the document. One that a rule has made of several is called
 * after the first of these, which can leave it. The name stays with the values of the group keys.
 */
export function withKnownRows(
  { given, before, present }: States,
  groupKeys: readonly string[],
  template: Template,
): Pick<States, "before" | "present"> {
  if (!groupKeys.length) return { before, present };
  const schema = new RowSchema(template);
  const groupsOf = (values: Values) => groupsIn(new DocumentRows(values, schema), groupKeys);
  const called = (values: Values, names: ReadonlyMap<string, string>): Values => {
    return { ...values, rowNames: renameRows(values.rowNames ?? {}, names) };
  };
  const names = namesFrom(groupsOf(given ?? before), groupsOf(before));
  const [known, next] = [before, present].map((values) => called(values, names));
  return { before: known, present: called(next, namesFrom(groupsOf(known), groupsOf(next))) };
}

/** The names that rows had before, by the ids that they have now. */
function namesFrom(before: Groups, now: Groups): ReadonlyMap<string, string> {
  const names = new Map<string, string>();
  const holders = new Map<string, Row>();
  const call = (row: Row, name: string) => {
    names.set(idOf(row), name);
    holders.set(idOf({ ...row, name }), row);
  };
  for (const [group, row] of now) {
    const present = names.get(idOf(row)) ?? row.name;
    const wanted = { ...row, name: before.get(group)?.name ?? present };
    if (wanted.name === present) continue;
    // Whatever has that name gets the other one: no two rows are called alike.
    call(holders.get(idOf(wanted)) ?? wanted, present);
    call(row, wanted.name);
  }
  return names;
}

function groupsIn(rows: DocumentRows, groupKeys: readonly string[]): Groups {
  const { schema, values } = rows;
  const entries = firstByKey(values.data);
  const groupOf = (row: Row): string => {
    const path = rows.pathOf(row) ?? "";
    const part = schema.partOf(partOf(path));
    const contents = groupKeys
      .filter((key) => schema.partOf(tableOf(key)) === part)
      .map((key) => entries.get(transferKey(`${path}x`, key)));
    const around = row.around && groupOf(row.around);
    return JSON.stringify([around, part, ...(contents.every(isEmpty) ? [row.name] : contents)]);
  };
  return new Map(Array.from(rows.rows, (row) => [groupOf(row), row]));
}
