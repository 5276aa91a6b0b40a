import { groupBy } from "../values/groupBy";
import { isIn } from "./fieldOf";
import { customRowsAt } from "./fieldValues";
import { generateDataSchema, type SchemaContext } from "./generateDataSchema";
import type { CustomField, KeyMapRow, ListBinding, Repeater } from "./KeyMapRow";
import type { PageComponent } from "./PageComponent";
import { schemaFault } from "./schemaFault";

interface TemplateParts {
  pages: readonly PageComponent[];
  /** The schema so far. */
  keyMap?: readonly KeyMapRow[];
  repeaters?: readonly Repeater[];
  lists?: readonly ListBinding[];
}

/**
 * The data schema that a template's pages give, and the repeaters that still find their keys in it. All of them stay while
 * fields share a key, as one of them is to get another.
 * @param awaited keys whose fields may come back
 */
export function rebuildDataSchema(
  { pages, keyMap = [], repeaters = [], lists = [] }: TemplateParts,
  customFieldsOf: (itemId: string | undefined) => readonly CustomField[] = () => [],
  awaited: readonly string[] = [],
): { keyMap: KeyMapRow[]; repeaters: Repeater[] } {
  const before = new Map(keyMap.map((row) => [row.key, row]));
  const bound = groupBy(lists, (list): string | undefined => list.key);
  const context: SchemaContext = {
    rowOf: (key) => before.get(key),
    listsOf: (itemId) => bound.get(itemId) ?? [],
    customFieldsOf,
  };
  const rows = pages.flatMap((page) => generateDataSchema(page, context));
  const known = keysAndParents([...rows.map(({ key }) => key), ...awaited]);
  return { keyMap: rows, repeaters: schemaFault(rows) ? [...repeaters] : pruneRepeaters(repeaters, known) };
}

/** The custom fields that a schema holds for a list field. */
export function customFieldsIn(keyMap: readonly KeyMapRow[], itemId: string | undefined): CustomField[] {
  const at = keyMap.findIndex(({ listReference }) => listReference?.key === itemId);
  if (at < 0) return [];
  const start = keyMap[at].key.length + 1;
  return customRowsAt(keyMap, at).map(({ key, type }) => ({ name: key.slice(start), type }));
}

function pruneRepeaters(repeaters: readonly Repeater[], known: ReadonlySet<string>): Repeater[] {
  return repeaters
    .filter(({ from }) => isIn(known, from))
    .map(({ from, to }) => ({ from, to: to.filter((key) => known.has(key) && depth(key) >= depth(from)) }))
    .filter(({ to }) => to.length);
}

/** The keys, and every key that they lie beneath. */
function keysAndParents(keys: readonly string[]): Set<string> {
  const all = new Set<string>();
  for (const key of keys)
    for (let end = key.length; end > 0; end = key.lastIndexOf(".", end - 1)) all.add(key.slice(0, end));
  return all;
}

function depth(key: string): number {
  return key.split(".").length;
}
