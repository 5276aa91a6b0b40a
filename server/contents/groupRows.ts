import { partOf } from "../../src/base/entries/dataKeys.ts";
import { firstByKey } from "../../src/base/entries/firstContents.ts";
import { type RowNames, renamedPath } from "../../src/base/entries/rowNames.ts";
import type { Media } from "../../src/base/templates/fieldMedia.ts";
import { type FieldValue, withDetails } from "../../src/base/templates/fieldValues.ts";
import { removeKeyIndices, transferKey } from "../../src/base/text/strings.ts";
import { groupBy } from "../../src/base/values/groupBy.ts";
import { isEmpty } from "../../src/base/values/isEmpty.ts";
import { needsNoEntry } from "../../src/base/values/needsNoEntry.ts";
import type { FileRef } from "../records/FormContent.ts";
import type { MergeRule } from "../records/Template.ts";
import { DocumentRows, idOf, NameList, type Row, RowOrder, type RowSchema } from "./DocumentRows.ts";

/** What rows are called that were made of several, by what these have in common, and by each of them. */
export type GroupNames = Readonly<Record<string, string>>;

interface Merged {
  values: FieldValue[];
  media: Media<FileRef>[];
  rowNames: RowNames;
  groups: GroupNames;
}

/**
 * Rows with the same values in a rule's group keys become one, where they lie in the same row. The rows within them stand
 * behind one another.
 * @param known what groups were called before: they keep their names, whichever rows belong to them now
 */
export function groupRows(
  merged: Omit<Merged, "groups">,
  rules: readonly MergeRule[],
  schema: RowSchema,
  known: GroupNames = {},
): Merged {
  const keysByTable = rules.flatMap(({ primaryKeys = [] }) => [...groupBy(primaryKeys, tableOf).values()]);
  const groupings = new Map(keysByTable.map((keys) => [JSON.stringify(keys), keys])); // columns of a table share theirs
  const fromOutside = [...groupings.values()].sort((one, other) => depthOf(one) - depthOf(other));
  return fromOutside.reduce((all, keys) => (depthOf(keys) ? groupedBy(keys, all, schema, known) : all), {
    ...merged,
    groups: {},
  });
}

function groupedBy(groupKeys: string[], merged: Merged, schema: RowSchema, known: GroupNames): Merged {
  const { values, media, rowNames } = merged;
  const rows = new DocumentRows({ data: values, files: media.map(({ key }) => ({ key })), rowNames }, schema);
  const groups = groupsIn(rows, values, groupKeys);
  const called = namesOf(groups, known);
  const names = new Map(Array.from(groups, ([row, group]) => [idOf(row), called[group]]));
  const order = orderBy(names, rows, new Set(Array.from(groups.keys(), ({ part }) => part)));

  const places = new Map<Row, Row>();
  const placeOf = (row: Row): Row => {
    const { part, name, table, around } = row;
    const place = places.get(row) ?? {
      part: renamedPath(part, names),
      name: names.get(idOf(row)) ?? name,
      table,
      around: around && placeOf(around),
    };
    places.set(row, place);
    return place;
  };
  const move = (key: string) => rows.keyIn(order, key, placeOf) ?? key;
  return {
    values: values.map((value) => ({ ...value, k: move(value.k) })),
    media: media.map((each) => ({ ...each, key: move(each.key) })),
    rowNames: Object.fromEntries(
      Object.keys(rowNames).map((part) => {
        const next = renamedPath(part, names);
        return [next, order.lists.get(next)?.names ?? []];
      }),
    ),
    groups: { ...merged.groups, ...called },
  };
}

/** A row as it is called since those of its group have become one. */
export function groupedRow(row: Row, groups: GroupNames): Row {
  const around = row.around && groupedRow(row.around, groups);
  const part = around ? `${around.part}.${around.name}.${row.table}` : row.part;
  const former = row.around?.name;
  const name = former === around?.name ? row.name : `${former}/${row.name}`; // as `orderBy` calls it
  return { ...row, part, around, name: groups[idOf({ part, name })] ?? name };
}

/** The rows that a rule tells apart, each with what it has in common with others. */
function groupsIn(
  rows: DocumentRows,
  values: readonly FieldValue[],
  groupKeys: readonly string[],
): ReadonlyMap<Row, string> {
  const { schema } = rows;
  const part = schema.partOf(tableOf(groupKeys[0]));
  const mayTell = ({ k }: FieldValue) => groupKeys.some((key) => key.startsWith(removeKeyIndices(k)));
  const entries = firstByKey(withDetails(values.filter(mayTell)));
  const groups = new Map<Row, string>();
  for (const row of rows.rows) {
    const path = rows.pathOf(row) ?? "";
    if (schema.partOf(partOf(path)) !== part) continue;
    const contents = groupKeys.map((key) => {
      const value = entries.get(transferKey(`${path}x`, key));
      return needsNoEntry(value) ? null : value; // emptied and never filled are the same
    });
    // Rows without any of these values have nothing in common.
    groups.set(row, contents.every(isEmpty) ? idOf(row) : JSON.stringify([row.part, ...contents]));
  }
  return groups;
}

/** One that isn't known is called as the group was that its first row has been in, or after this row. No two are called alike. */
function namesOf(groups: ReadonlyMap<Row, string>, known: GroupNames): GroupNames {
  const names: Record<string, string> = {};
  const taken = new Set(Array.from(groups, ([{ part }, group]) => idOf({ part, name: known[group] })));
  for (const [row, group] of groups) {
    const { part } = row;
    let name = names[group] ?? known[group] ?? known[idOf(row)] ?? row.name;
    while (!(group in names || group in known) && taken.has(idOf({ part, name }))) name += "'";
    taken.add(idOf({ part, name }));
    names[group] = name;
    names[idOf(row)] = name;
  }
  return names;
}

/** All rows under their new names, which rows within these get, too. */
function orderBy(names: Map<string, string>, rows: DocumentRows, grouped: ReadonlySet<string>): RowOrder {
  const lists = new Map<string, NameList>();
  for (const [part, { names: before }] of rows.lists) {
    const around = part.slice(0, part.lastIndexOf("."));
    const former = around.slice(around.lastIndexOf(".") + 1);
    const isMoved = rows.values.rowNames?.[part] && (names.get(around) ?? former) !== former;
    const next = renamedPath(part, names);
    const list = lists.get(next) ?? new NameList([], true);
    lists.set(next, list);
    for (const name of before) {
      const id = idOf({ part, name });
      if (isMoved) names.set(id, `${former}/${name}`);
      if (names.has(id) || !grouped.has(part)) list.including(names.get(id) ?? name);
    }
  }
  return new RowOrder(rows.schema, lists);
}

function tableOf(groupKey: string): string {
  return groupKey.slice(0, Math.max(0, groupKey.lastIndexOf(".")));
}

function depthOf([groupKey]: string[]): number {
  return groupKey.split(".").length - 1;
}
