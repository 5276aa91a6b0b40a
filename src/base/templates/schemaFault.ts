/** Why documents of a template can't be opened, as a text for its designer; nothing while every key is there once. */
export function schemaFault(keyMap: readonly { key: string; name?: string | null }[]): string | undefined {
  const seen = new Set<string>();
  const repeated = new Set<string>();
  for (const { key, name } of keyMap) {
    if (seen.has(key)) repeated.add(name ? `${key} (${name})` : key);
    seen.add(key);
  }
  if (repeated.size === 0) return undefined;
  return `Duplicate data-field found in schema. There twice: ${[...repeated].join(", ")}`;
}
