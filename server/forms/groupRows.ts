import { partOf, rowsAround } from "../../src/base/entries/dataKeys.ts";
import { firstByKey } from "../../src/base/entries/firstContents.ts";
import type { Media } from "../../src/base/templates/fieldMedia.ts";
import { type FieldValue, withDetails } from "../../src/base/templates/fieldValues.ts";
import { removeKeyIndices, transferKey } from "../../src/base/text/strings.ts";
import { groupBy } from "../../src/base/values/groupBy.ts";
import { isEmpty } from "../../src/base/values/isEmpty.ts";
import type { MergeRule } from "../templates/Template.ts";
import type { RowSchema } from "./DocumentRows.ts";
import type { FileRef } from "./Form.ts";

interface Merged {
  values: FieldValue[];
  media: Media<FileRef>[];
}

/** What becomes one row. */
interface Group {
  place: number;
  /** How many rows each table in it has got so far. */
  counts: Map<string, number>;
}

interface Row {
  group: Group;
  /** How many rows each table in it has, and how many of the group's stand before them. */
  counts: Map<string, number>;
  before: Map<string, number>;
}

/**
 * Rows with the same values in a rule's group keys become one, where they lie in the same row. The rows within them stand
 * behind one another.
 */
export function groupRows(merged: Merged, rules: MergeRule[], schema: RowSchema): Merged {
  const keysByTable = rules.flatMap(({ primaryKeys = [] }) => [...groupBy(primaryKeys, tableOf).values()]);
  const groupings = new Map(keysByTable.map((keys) => [JSON.stringify(keys), keys])); // columns of a table share theirs
  const fromOutside = [...groupings.values()].sort((one, other) => depthOf(one) - depthOf(other));
  return fromOutside.reduce(({ values, media }, keys) => {
    if (!depthOf(keys)) return { values, media };
    const move = mover(keys, { values, media }, schema);
    return {
      values: values.map((value) => ({ ...value, k: move(value.k) })),
      media: media.map((each) => ({ ...each, key: move(each.key) })),
    };
  }, merged);
}

/** Gives each key its place in the rows that stay. */
function mover(groupKeys: string[], { values, media }: Merged, schema: RowSchema): (key: string) => string {
  const depth = depthOf(groupKeys);
  const part = schema.partOf(tableOf(groupKeys[0]));
  const mayTell = ({ k }: FieldValue) => groupKeys.some((key) => key.startsWith(removeKeyIndices(k)));
  const entries = firstByKey(withDetails(values.filter(mayTell)));
  const groups = new Map<string, Group>();
  const groupCounts = new Map<string, number>();
  const rows = new Map<string, Row>();

  const groupOf = (around: string, path: string): Group => {
    const contents = groupKeys.map((key) => entries.get(transferKey(`${path}x`, key)));
    // Rows without any of these values have nothing in common.
    const id = contents.every(isEmpty) ? path : JSON.stringify([around, ...contents]);
    const place = groupCounts.get(around) ?? 0;
    if (!groups.has(id)) groupCounts.set(around, place + 1);
    const group = groups.get(id) ?? { place, counts: new Map() };
    groups.set(id, group);
    return group;
  };
  /** A table that shows the rows of another part has the same ones. */
  const find = (key: string) => {
    const paths = rowsAround(key);
    const path = paths[depth - 1];
    if (!path || schema.partOf(partOf(path)) !== part) return undefined;
    const around = paths[depth - 2] ?? "";
    const [table, place] = path.slice(around.length).split(".");
    const inner = paths[depth];
    const isStacked = inner && !schema.isBlock(inner);
    const [innerTable, innerPlace] = isStacked ? inner.slice(path.length).split(".") : [];
    const id = around + place;
    const row = rows.get(id) ?? { group: groupOf(around, path), counts: new Map(), before: new Map() };
    rows.set(id, row);
    return { row, around, path, table, innerTable, innerPlace: Number(innerPlace) };
  };

  for (const key of [...values.map(({ k }) => k), ...media.map(({ key: k }) => k)]) {
    const { row, innerTable, innerPlace = 0 } = find(key) ?? {};
    if (row && innerTable)
      row.counts.set(innerTable, Math.max(row.counts.get(innerTable) ?? 0, innerPlace + 1));
  }
  for (const { group, counts, before } of rows.values())
    for (const [table, count] of counts) {
      before.set(table, group.counts.get(table) ?? 0);
      group.counts.set(table, before.get(table)! + count);
    }
  return (key) => {
    const found = find(key);
    if (!found) return key;
    const { row, around, path, table, innerTable, innerPlace } = found;
    const rest = key.slice(path.length);
    const start = `${around}${table}.${row.group.place}.`;
    if (!innerTable) return start + rest;
    const place = row.before.get(innerTable)! + innerPlace;
    return `${start}${innerTable}.${place}${rest.slice(`${innerTable}.${innerPlace}`.length)}`;
  };
}

/** The table whose rows a group key tells apart: "rooms.walls" for "rooms.walls.kind". */
export function tableOf(groupKey: string): string {
  return groupKey.slice(0, Math.max(0, groupKey.lastIndexOf(".")));
}

function depthOf([groupKey]: string[]): number {
  return groupKey.split(".").length - 1;
}
