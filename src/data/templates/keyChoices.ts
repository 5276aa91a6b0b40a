import type { KeyMapRow } from "../../base/templates/KeyMapRow";

/** A field of a template's documents, to be chosen from a list. */
export interface KeyChoice extends Pick<KeyMapRow, "key" | "name" | "type" | "export"> {
  /** "Weight (a1)", or the data key alone. */
  description: string;
}

/** By name, those without one last. */
export function keyChoices(keyMap: readonly KeyMapRow[]): KeyChoice[] {
  return keyMap
    .map(({ key, name, type, export: isExported }) => ({
      key,
      name,
      type,
      export: isExported,
      description: name ? `${name} (${key})` : key,
    }))
    .sort((a, b) => {
      if (a.name && b.name) return a.name.localeCompare(b.name);
      return Number(!a.name) - Number(!b.name) || a.key.localeCompare(b.key);
    });
}
