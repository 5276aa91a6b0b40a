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

/** Why a design can't be uploaded: a field of several choices would take the values of another one with its key, too. */
export function designFault(keyMap: Schema): string | undefined {
  return schemaFault(keyMap, (key) => key.replace(/\._$/, ""));
}
