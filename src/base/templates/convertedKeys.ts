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
    const next = presentKey(keys, here);
    if (!next || next === here) continue;
    if (!found.has(next)) found.set(next, next);
    found.set(key, next);
  }
  return found.size ? found : undefined;
}

/** The key by which a schema knows the value, or the name beside it, that a field of another kind had at a key. */
export function presentKey(keys: Pick<ReadonlySet<string>, "has">, key: string): string | undefined {
  const ofOtherKinds = [...placesOfValue(key), ...placesOfValue(key.replace(/-display$/, ""))];
  return [key, ...ofOtherKinds].find((each) => keys.has(each));
}

/** One key for a field's value, or for what is stored beside it, be it a single one or one of several choices. */
export function keyOfValue(key: string): string {
  return key.replace(/\._(?=-|$)/, "");
}

/** Where documents may have a field's value, or its name: as a single one, or as one of several choices. */
export function placesOfValue(key: string): string[] {
  const [, field, name = ""] = /^(.+?)(?:\._)?(-display)?$/s.exec(key) ?? [];
  return [field + name, `${field}._${name}`];
}
