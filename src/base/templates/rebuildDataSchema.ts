import { groupBy } from "../values/groupBy";
import { isIn } from "./fieldOf";
import { customRowsAt } from "./fieldValues";
import { generateDataSchema, type SchemaContext } from "./generateDataSchema";
import type { CustomField, KeyMapRow, ListBinding, Repeater } from "./KeyMapRow";
import type { PageComponent } from "./PageComponent";

interface TemplateParts {
  pages: readonly PageComponent[];
  /** The schema so far. */
  keyMap?: readonly KeyMapRow[];
  repeaters?: readonly Repeater[];
  lists?: readonly ListBinding[];
}

/** The data schema that a template's pages give, and the repeaters that still find their keys in it. */
export function rebuildDataSchema(
  { pages, keyMap = [], repeaters = [], lists = [] }: TemplateParts,
  customFieldsOf: (itemId: string | undefined) => readonly CustomField[] = () => [],
): { keyMap: KeyMapRow[]; repeaters: Repeater[] } {
  const before = new Map(keyMap.map((row) => [row.key, row]));
  const bound = groupBy(lists, (list): string | undefined => list.key);
  const context: SchemaContext = {
    rowOf: (key) => before.get(key),
    listsOf: (itemId) => bound.get(itemId) ?? [],
    customFieldsOf,
  };
  const rows = pages.flatMap((page) => generateDataSchema(page, context));
  return { keyMap: rows, repeaters: pruneRepeaters(repeaters, rows) };
}

/** The custom fields that a schema holds for a list field. */
export function customFieldsIn(keyMap: readonly KeyMapRow[], itemId: string | undefined): CustomField[] {
  const at = keyMap.findIndex(({ listReference }) => listReference?.key === itemId);
  if (at < 0) return [];
  const start = keyMap[at].key.length + 1;
  return customRowsAt(keyMap, at).map(({ key, type }) => ({ name: key.slice(start), type }));
}

function pruneRepeaters(repeaters: readonly Repeater[], keyMap: readonly KeyMapRow[]): Repeater[] {
  const known = keysAndParents(keyMap);
  return repeaters
    .filter(({ from }) => isIn(known, from))
    .map(({ from, to }) => ({ from, to: to.filter((key) => known.has(key) && depth(key) >= depth(from)) }))
    .filter(({ to }) => to.length);
}

/** Every key of the schema and every key that others lie beneath. */
function keysAndParents(keyMap: readonly KeyMapRow[]): Set<string> {
  const keys = new Set<string>();
  for (const { key } of keyMap)
    for (let end = key.length; end > 0; end = key.lastIndexOf(".", end - 1)) keys.add(key.slice(0, end));
  return keys;
}

function depth(key: string): number {
  return key.split(".").length;
}
