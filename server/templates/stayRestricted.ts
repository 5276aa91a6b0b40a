import { restrictionLevel, restrictionType } from "../../src/base/templates/AccessRestriction.ts";
import { type Move, movesBetween } from "../../src/base/templates/movedKeys.ts";
import type { AccessRestriction, SyncSetting, Template } from "./Template.ts";

type Restricted = Pick<SyncSetting, "accessRestriction">;

/**
 * Restrictions name fields by their data keys. A field that a designer has moved into another part, or given another key,
 * stays at least as restricted as it was.
 */
export function stayRestricted(template: Template, before: Template): Template {
  const moves = movesBetween(before.pages ?? [], template.pages ?? []);
  if (!moves.length) return template;
  const follow = <T extends Restricted>(setting: T): T => {
    const { accessRestriction } = setting;
    return accessRestriction
      ? { ...setting, accessRestriction: followed(accessRestriction, moves) }
      : setting;
  };
  return {
    ...follow(template),
    syncSettings: template.syncSettings.map(follow),
    formerSyncSettings: template.formerSyncSettings?.map(follow),
  };
}

function followed(restriction: AccessRestriction, moves: Move[]): AccessRestriction {
  const levelOf = (key: string) => restrictionLevel(restriction, key);
  if (moves.every(({ from, to }) => levelOf(to) >= levelOf(from))) return restriction;
  const { keys = [], keyRestrictions = [] } = restriction;
  const named = new Set(keys);
  /** Where several fields come to one key, the strictest counts. */
  const origins = new Map(
    moves
      .filter(({ from, to }) => levelOf(to) <= levelOf(from))
      .sort((one, other) => levelOf(one.from) - levelOf(other.from))
      .map(({ from, to }) => [to, from]),
  );
  const types = Array.from(origins, ([key, from]) => ({ key, type: restrictionType(restriction, from) }));
  return {
    ...restriction,
    keys: [
      ...keys.filter((key) => !origins.has(key)),
      ...Array.from(origins).flatMap(([to, from]) => (named.has(from) ? to : [])),
    ],
    // The first that fits a key or what lies above it counts.
    keyRestrictions: [...types.sort((one, other) => other.key.length - one.key.length), ...keyRestrictions],
  };
}
