import { compareValues } from "../../src/base/records/compareValues.ts";
import { Const } from "../../src/base/reference/Const.ts";
import { removeKeyIndices, transferKey } from "../../src/base/text/strings.ts";
import { addToGroup } from "../../src/base/values/groupBy.ts";
import { isEmpty } from "../../src/base/values/isEmpty.ts";
import type { MergeRelation, MergeRule, Template } from "../templates/Template.ts";
import type { DataEntry, FileRef, FormContent } from "./Form.ts";

interface MergeInput {
  sources: FormContent[];
  relation: MergeRelation;
  target: Template;
  /** Path of the row that the new document is made from, such as "items.3."; none for the whole document. */
  pluck?: string;
}

/** The values and files that a new document takes over from others. */
export function mergeForms({
  sources,
  relation,
  target,
  pluck,
}: MergeInput): Pick<FormContent, "data" | "files"> {
  const mapKey = keyMapper(relation, target, pluck);
  const data: DataEntry[] = [];
  const files: FileRef[] = [];
  for (const source of sources) {
    const place = rowsAfter([...data.map((entry) => entry.k), ...files.map((file) => file.key)]);
    for (const { k, v } of source.data) {
      const key = mapKey(k);
      if (key) data.push({ k: place(key), v });
    }
    for (const file of source.files) {
      const key = mapKey(file.key);
      if (key) files.push({ ...file, key: place(key) });
    }
  }
  const rules = relation.rules.map((rule) => ({
    ...rule,
    operationKey: rule.operationKey && (mapKey(rule.operationKey) ?? rule.operationKey),
    primaryKeys: rule.primaryKeys?.map((key) => mapKey(key) ?? key),
  }));
  return { data: combine(joinRows(data, rules), rules), files: uniqueFiles(files, rules) };
}

/** Gives for a source's data key the one in the target, or nothing when the value isn't taken over. */
function keyMapper({ map, mapAllKeys }: MergeRelation, target: Template, pluck = "") {
  const targets = new Map(map.map(({ sourceKey, targetKey }) => [sourceKey, targetKey]));
  const known = new Set(target.keyMap.map((row) => row.key));
  // The plucked row and the rows around it, the innermost first: "a.1.b.2." and "a.1.".
  const rows = [...pluck.matchAll(/\.\d+\./g)]
    .map((row) => pluck.slice(0, row.index + row[0].length))
    .reverse();

  return (key: string): string | undefined => {
    const pattern = removeKeyIndices(key);
    const row = rows.find((path) => pattern.startsWith(removeKeyIndices(path))) ?? "";
    if (!key.startsWith(row)) return undefined;
    // The fields of a plucked row become fields of the document itself.
    const rest = key.slice(row.length);
    const [, base, subKey] = /^(.*?)(-[^.]*)?$/.exec(pattern) ?? [];
    const mapped =
      targets.get(pattern) ?? (subKey && targets.has(base) ? targets.get(base) + subKey : undefined);
    const wanted = mapped ?? (mapAllKeys ? removeKeyIndices(rest) : undefined);
    if (wanted === undefined || !known.has(wanted)) return undefined;
    return depth(wanted) < depth(removeKeyIndices(rest)) ? wanted : transferKey(rest, wanted);
  };
}

/** Puts the rows of one more document behind those that are there. */
function rowsAfter(keys: string[]): (key: string) => string {
  const counts = new Map<string, number>();
  for (const key of keys) {
    const [, table, row] = firstRow(key);
    if (table) counts.set(table, Math.max(counts.get(table) ?? 0, Number(row) + 1));
  }
  return (key) => {
    const [, table, row, rest] = firstRow(key);
    return table ? `${table}.${Number(row) + (counts.get(table) ?? 0)}.${rest}` : key;
  };
}

/** Rows with the same values in a rule's group keys become one. */
function joinRows(data: DataEntry[], rules: MergeRule[]): DataEntry[] {
  for (const { primaryKeys = [] } of rules) {
    const table = primaryKeys[0]?.split(".")[0];
    if (!table || !primaryKeys[0].includes(".")) continue;
    const groups = new Map<string, number>();
    const rowOf = new Map<string, number>();
    const values = new Map(data.map(({ k, v }) => [k, v]));
    for (const row of rowsOf(data, table)) {
      const group = JSON.stringify(
        primaryKeys.map((key) => values.get(transferKey(`${table}.${row}.x`, key))),
      );
      if (!groups.has(group)) groups.set(group, groups.size);
      rowOf.set(row, groups.get(group)!);
    }
    data = data.map(({ k, v }) => {
      const [, name, row, rest] = firstRow(k);
      return { k: name === table ? `${table}.${rowOf.get(row)}.${rest}` : k, v };
    });
  }
  return data;
}

/** One value for each key: the first, unless a rule adds them up, joins them or lets the user decide. */
function combine(data: DataEntry[], rules: MergeRule[]): DataEntry[] {
  const values = new Map<string, unknown[]>();
  for (const { k, v } of data) addToGroup(values, k, v);
  return [...values].flatMap(([k, all]) => combined(all, ruleFor(k, rules)).map((v) => ({ k, v })));
}

function combined(values: unknown[], rule: MergeRule | undefined): unknown[] {
  const filled = values.filter((value) => !isEmpty(value));
  switch (rule?.operation) {
    case Const.MERGE_RULES_WRITE_CONFLICT:
      return [...new Set(values)];
    case Const.MERGE_RULES_SUM:
      return [filled.reduce((sum: number, value) => sum + (Number(value) || 0), 0)];
    case Const.MERGE_RULES_MAX:
      return filled.sort(compareValues).slice(-1);
    case Const.MERGE_RULES_MIN:
      return filled.sort(compareValues).slice(0, 1);
    case Const.MERGE_RULES_JOIN:
      return [[...new Set(filled)].join(", ")];
    default:
      return values.slice(0, 1);
  }
}

function uniqueFiles(files: FileRef[], rules: MergeRule[]): FileRef[] {
  const seen = new Set<string>();
  return files.filter(({ key, property = "src", fileId }) => {
    const decides = ruleFor(key, rules)?.operation === Const.MERGE_RULES_WRITE_CONFLICT;
    const place = JSON.stringify([key, property, decides && fileId]);
    return !seen.has(place) && seen.add(place);
  });
}

/** A write-conflict rule without a key covers every field. */
function ruleFor(key: string, rules: MergeRule[]): MergeRule | undefined {
  const pattern = removeKeyIndices(key);
  return (
    rules.find((rule) => rule.operationKey === pattern) ??
    rules.find((rule) => rule.operation === Const.MERGE_RULES_WRITE_CONFLICT && !rule.operationKey)
  );
}

function firstRow(key: string): string[] {
  return /^([^.]+)\.(\d+)\.(.*)$/.exec(key) ?? [];
}

function rowsOf(data: DataEntry[], table: string): Set<string> {
  return new Set(
    data
      .map(({ k }) => firstRow(k))
      .filter(([, name]) => name === table)
      .map(([, , row]) => row),
  );
}

function depth(pattern: string): number {
  return pattern.split(".").length;
}
