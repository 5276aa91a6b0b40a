import type { KeyMapRow } from "./KeyMapRow";
import { followKey, type MovedKeys } from "./movedKeys";

type Schema = readonly Pick<KeyMapRow, "key">[];

/**
 * Where to look for what fields stored before some of them became fields of another kind: several choices lie beneath the key
 * that a single value has, and only lists store a name beside it.
 * @param moved where the components are, if they have moved as well
 */
export function withConverted(
  moved: MovedKeys | undefined,
  before: Schema,
  after: Schema,
): MovedKeys | undefined {
  const keys = new Set(after.map(({ key }) => key));
  const found = new Map(moved);
  for (const { key } of before) {
    const here = followKey(found, key);
    const next = keys.has(here) ? here : ofOtherKinds(here).find((other) => keys.has(other));
    if (!next || next === here) continue;
    if (!found.has(next)) found.set(next, next);
    found.set(key, next);
  }
  return found.size ? found : undefined;
}

function ofOtherKinds(key: string): string[] {
  return [...placesOfValue(key), ...placesOfValue(key.replace(/-display$/, ""))];
}

/** Where documents may have a field's value, or its name: as a single one, or as one of several choices. */
export function placesOfValue(key: string): string[] {
  const [, field, name = ""] = /^(.+?)(?:\._)?(-display)?$/s.exec(key) ?? [];
  return [field + name, `${field}._${name}`];
}
