import {
  HIDDEN,
  OPEN,
  restrictionLevel,
  restrictionType,
} from "../../src/base/templates/AccessRestriction.ts";
import { levelsShown } from "../../src/base/templates/levelsShown.ts";
import { idsIn, type Move, movesBetween } from "../../src/base/templates/movedKeys.ts";
import { walkPages } from "../../src/base/templates/walkPages.ts";
import { groupBy } from "../../src/base/values/groupBy.ts";
import { RestrictedValues } from "../forms/RestrictedValues.ts";
import { idsBefore } from "./goneFields.ts";
import type { AccessRestriction, SyncSetting, Template } from "./Template.ts";

type Restricted = Pick<SyncSetting, "accessRestriction">;

/**
 * Restrictions name fields by their data keys. A field that a designer has moved into another part, or given another key,
 * stays at least as restricted as it was. So does one that was taken out: older documents still hold its values.
 */
export function stayRestricted(template: Template, before: Template): Template {
  const moves = movesBetween(idsBefore(before, template), idsIn(template.pages));
  const present = new Set(keysOf(template));
  const gone = keysOf(before).filter((key) => !present.has(key));
  const follow = <T extends Restricted>(setting: T): T => {
    const { accessRestriction } = setting;
    if (!accessRestriction) return setting;
    const hidden = gone.filter((key) => RestrictedValues.of(before, accessRestriction).isOutOfSight(key));
    const restriction = withHidden(followed(accessRestriction, moves), hidden);
    const shown = comeToLight([before, accessRestriction], [template, restriction]);
    return { ...setting, accessRestriction: withHidden(restriction, shown) };
  };
  return {
    ...follow(template),
    syncSettings: template.syncSettings.map(follow),
    formerSyncSettings: template.formerSyncSettings?.map(follow),
  };
}

/** The fields that were hidden with their page, and have another one now. */
function comeToLight(...states: [Template, AccessRestriction][]): string[] {
  const [had, has] = states.map(([{ pages }, restriction]) => {
    const levels = levelsShown({ pages }, restriction);
    return groupBy(idsIn(pages), ({ id }) => (levels.get(id) === HIDDEN ? HIDDEN : OPEN));
  });
  const hidden = new Set(had.get(HIDDEN)?.map(({ itemId }) => itemId));
  return (has.get(OPEN) ?? []).flatMap(({ itemId, id }) => (hidden.has(itemId) ? id : []));
}

function keysOf({ pages = [] }: Template): string[] {
  return walkPages(pages, (_component, _keyPath, _namePath, key) => key);
}

/** Names the fields: they may have been hidden only with what was around them, or what locks that may cover them now. */
function withHidden(restriction: AccessRestriction, fields: string[]): AccessRestriction {
  if (!fields.length) return restriction;
  const named = new Set(fields);
  const { keys = [], isBlacklist, keyRestrictions = [] } = restriction;
  const others = keys.filter((key) => !named.has(key));
  return {
    ...restriction,
    // What these lock isn't hidden.
    keys: isBlacklist ? others : [...others, ...named],
    keyRestrictions: [
      ...Array.from(named, (key) => ({ key, type: HIDDEN })),
      ...keyRestrictions.filter(({ key }) => !named.has(key)),
    ],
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
