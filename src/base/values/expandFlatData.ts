import { addToGroup } from "./groupBy";

type Row = Readonly<Record<string, unknown>>;

/** A row taken apart: its own values, and the items of its lists in their order. */
interface Parts {
  own: [name: string, value: unknown][];
  lists: [name: string, items: readonly Row[]][];
}

/** These say where a row comes from. They are lists, but make no rows. */
const origins = ["_formIds", "_formTags"];

/**
 * The table rows that a row with keys like "items.0.qty" stands for: one for each item of its innermost lists, with
 * the values around it, under names like "items.qty". Lists side by side follow each other. The values of an inline
 * field make no rows: they are gathered into one list, which every row gets.
 */
export function expandFlatData(row: Row, inlineFields: readonly string[] = []): Row[] {
  return expand(row, splitFlat, inlineFields);
}

/** Like `expandFlatData`, for a row that holds its lists as lists of objects. */
export function expandNestedData(row: Row, inlineFields: readonly string[] = []): Row[] {
  return expand(row, splitNested, inlineFields);
}

/** The table rows that a row stands for, each as a row by itself, with keys like "items.0.qty" again. */
export function splitFlatData(row: Row, inlineFields: readonly string[] = []): Row[] {
  const isGathered = (name: string) => name.includes(".") && inlineFields.includes(name);
  const entriesOf = ([name, value]: [string, unknown]) => {
    const values = isGathered(name) ? (value as readonly unknown[]) : [value];
    const key = name.replaceAll(".", ".0.");
    return values.map((each, place) => [key.replace(".0.", `.${place}.`), each]);
  };
  return expandFlatData(row, inlineFields).map((each) =>
    Object.fromEntries(Object.entries(each).flatMap(entriesOf)),
  );
}

/** Turns keys like "items.0.qty" into lists of objects. */
export function nestFlatData(row: Row): Row {
  const { own, lists } = splitFlat(row);
  return Object.fromEntries([...own, ...lists.map(([name, items]) => [name, items.map(nestFlatData)])]);
}

function expand(root: Row, split: (row: Row) => Parts, inlineFields: readonly string[]): Row[] {
  const rows: Record<string, unknown>[] = [];
  const gathered = new Map<string, unknown[]>();
  visit(root, "", {});
  for (const [name, values] of gathered) for (const row of rows) row[name] = values;
  return rows;

  function visit(item: Row, path: string, around: Row): void {
    const { own, lists } = split(item);
    const values = Object.assign<Record<string, unknown>, Row>({}, around); // grows faster than a spread copy
    let makesRow = path === "";
    for (const [key, value] of own) {
      const name = path + key;
      if (path && inlineFields.includes(name)) addToGroup(gathered, name, value);
      else {
        values[name] = value;
        makesRow = true;
      }
    }
    const before = rows.length;
    for (const [name, items] of lists) for (const inner of items) visit(inner, `${path}${name}.`, values);
    if (makesRow && rows.length === before) rows.push(values);
  }
}

function splitFlat(row: Row): Parts {
  const own: Parts["own"] = [];
  const lists = new Map<string, Map<number, Record<string, unknown>>>();
  for (const key of Object.keys(row)) {
    const nameEnd = key.indexOf(".");
    if (nameEnd < 0) {
      own.push([key, row[key]]);
      continue;
    }
    const index = Number.parseInt(key.slice(nameEnd + 1), 10);
    if (Number.isNaN(index) || index < 0) continue;
    const name = key.slice(0, nameEnd);
    const indexEnd = key.indexOf(".", nameEnd + 1);
    const items = lists.get(name) ?? new Map();
    const item = items.get(index) ?? {};
    item[indexEnd < 0 ? "" : key.slice(indexEnd + 1)] = row[key];
    lists.set(name, items.set(index, item));
  }
  return { own, lists: [...lists].map(([name, items]) => [name, inOrder(items)]) };
}

function splitNested(row: Row): Parts {
  const parts: Parts = { own: [], lists: [] };
  for (const [name, value] of Object.entries(row)) {
    if (Array.isArray(value) && !origins.includes(name) && value.every(isRow))
      parts.lists.push([name, value]);
    else parts.own.push([name, value]);
  }
  return parts;
}

function isRow(value: unknown): value is Row {
  return typeof value === "object" && value !== null;
}

function inOrder(items: ReadonlyMap<number, Row>): Row[] {
  return [...items].sort(([a], [b]) => a - b).map(([, item]) => item);
}
