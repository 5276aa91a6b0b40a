import { plainText } from "../text/plainText";
import { removeKeyIndices, transferKey } from "../text/strings";
import type { KeyMapRow } from "./KeyMapRow";
import type { PageComponent } from "./PageComponent";
import { translateKey } from "./translateKeys";
import { componentsByKey, walkPages } from "./walkPages";

interface Fields {
  pages?: readonly PageComponent[];
  keyMap: readonly KeyMapRow[];
}

/** Made once for each schema: a document can have changed in thousands of places. */
const known = new WeakMap<Fields["keyMap"], (key: string) => string>();

/**
 * What people are told of a document's field: its name, or where the designer gave none, what the form shows beside it.
 * Rows are counted from 1, as in the form: "Departments.4.Photo".
 */
export function fieldName(template: Fields, key: string): string {
  const nameOf = known.get(template.keyMap) ?? namesOf(template);
  known.set(template.keyMap, nameOf);
  return nameOf(key);
}

/**
 * What the form shows beside a field, and the rows that it lies in, counted from 1: "Departments 4, Photo".
 * @param nameRow names a table's row, at this step of the key, by some of its columns; without a name, rows are counted
 */
export function fieldLabel(
  { pages }: Pick<Fields, "pages">,
  key: string,
  nameRow?: (at: number, columns: readonly string[]) => string | undefined,
): string {
  const components = componentsByKey(pages ?? []);
  const parts = key.replace(/\.\d+\._$/, "").split(".");
  const plainKeyOf = (count: number) => removeKeyIndices(parts.slice(0, count).join("."));
  const labels = parts.map((part, at) => {
    if (/^\d+$/.test(part))
      return ` ${nameRow?.(at, columnsOf(components.get(plainKeyOf(at)))) ?? Number(part) + 1}`;
    const component = components.get(plainKeyOf(at + 1));
    const label = component && (labelOf(component) || component.keyName);
    return `${at ? ", " : ""}${label || part}`;
  });
  return labels.join("");
}

function columnsOf({ columns }: Partial<PageComponent> = {}): string[] {
  return Array.isArray(columns) ? columns.flatMap(({ key, hidden }) => (key && !hidden ? key : [])) : [];
}

function namesOf({ pages = [], keyMap }: Fields): (key: string) => string {
  const names = new Map<string, string>();
  const titles = new Map<string, string>();
  walkPages(pages, (component, _path, namePath, key) => {
    if (!key) return;
    if (component.keyName && namePath !== null) names.set(key, namePath + component.keyName);
    titles.set(key, titleOf(component));
  });

  return (storedKey) => {
    const field = storedKey.replace(/\.\d+\._$/, "");
    const key = titles.has(removeKeyIndices(field)) ? field : storedKey; // one of several chosen items
    const pattern = removeKeyIndices(key);
    const name = names.get(pattern) ?? translateKey(keyMap, pattern, "key", "name", false);
    const counted = key.split(".").map((part) => (/^\d+$/.test(part) ? String(Number(part) + 1) : part));
    if (name !== pattern) return transferKey(counted.join("."), name).replace(/\.$/, "");
    const titleAt = (at: number) => titles.get(removeKeyIndices(counted.slice(0, at + 1).join(".")));
    return counted.map((part, at) => titleAt(at) || part).join(".");
  };
}

/** A component's own name, or else what the form shows beside it. */
export function titleOf(component: PageComponent): string {
  return component.keyName || labelOf(component);
}

/** What the form shows beside a component, without markup. */
export function labelOf({ fieldLabel, boxLabel, text, title, label }: PageComponent): string {
  return plainText(fieldLabel || boxLabel || text || title || label);
}
