import { followKey, type MovedKeys } from "../../base/templates/movedKeys";
import { replaceReferences } from "../../base/templates/translateKeys";
import { propertyCatalog } from "../catalog/propertyCatalog";

/** What tells which fields the settings of a component mean. */
interface Owner {
  /** The component's data key after the move. */
  key?: string;
  /** Where the items of its list come from, if it has one. */
  listType?: string;
}

/** A setting of a component, with the data keys that the fields which it names have after a move. */
export function followSetting(
  moved: MovedKeys,
  [name, text]: readonly [name: string, text: string],
  { key = "", listType }: Owner,
  variables: readonly string[] = [],
): string {
  const follow = (named: string) => followKey(moved, named);
  switch (namingOf(name)) {
    case "field":
      return follow(text);
    case "listed field":
      return listType === "dataview" ? text : follow(text);
    case "column":
      return followColumn(moved, key, text);
    case "field:value":
      return text.replace(/^[^:]+(?=:)/, follow);
    default:
      return followInBraces(moved, text, variables);
  }
}

/** Whether a setting is like "time:12:30". */
export function namesFieldAndValue(name: string): boolean {
  return namingOf(name) === "field:value";
}

function namingOf(name: string) {
  return propertyCatalog[name.replace(/^editor_/, "")]?.names;
}

/** A formula or another text that has data keys in braces. Names of calculated variables are none. */
export function followInBraces(moved: MovedKeys, text: string, variables: readonly string[]): string {
  return replaceReferences(text, (name) => (variables.includes(name) ? name : followKey(moved, name)));
}

function followColumn(moved: MovedKeys, table: string, column: string): string {
  const [former = table] = Array.from(moved).find(([from, to]) => to === table && from !== to) ?? [];
  const next = followKey(moved, `${former}.${column}`);
  return next.startsWith(`${table}.`) ? next.slice(table.length + 1) : column;
}
