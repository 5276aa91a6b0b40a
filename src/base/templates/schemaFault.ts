import { controlType } from "./controlTypes";
import type { PageComponent } from "./PageComponent";
import { walkPages } from "./walkPages";

type Schema = readonly { key: string; name?: string | null }[];

/** Why documents of a template can't be opened, as a text for its designer; nothing while every key is there once. */
export function schemaFault(keyMap: Schema, fieldAt = (key: string) => key): string | undefined {
  const seen = new Set<string>();
  const repeated = new Set<string>();
  for (const { key, name } of keyMap) {
    const field = fieldAt(key);
    if (seen.has(field)) repeated.add(name ? `${field} (${name})` : field);
    seen.add(field);
  }
  if (repeated.size === 0) return undefined;
  return `Duplicate data-field found in schema. There twice: ${[...repeated].join(", ")}`;
}

/**
 * Why a design can't be uploaded: fields, boxes with rows and tables that share a key would take each other's values, a field of
 * several choices, too.
 */
export function designFault({ keyMap, pages = [] }: { keyMap: Schema; pages?: readonly PageComponent[] }) {
  const holders = walkPages(pages, (component, path) =>
    holdsValues(component) ? { key: `${path}${component.key}`, name: component.keyName } : undefined,
  );
  return schemaFault([...keyMap, ...holders], (key) => key.replace(/\._$/, ""));
}

/** Whether a component's key only begins those of the values in it. */
function holdsValues({ xtype, key, items, shallow }: PageComponent): boolean {
  return Boolean(key && ((items && !shallow) || controlType(xtype).hasSchema));
}
