import { HIDDEN, OPEN, restrictionLevel } from "../../src/base/templates/AccessRestriction.ts";
import { levelsShown } from "../../src/base/templates/levelsShown.ts";
import { groupIds, idsIn } from "../../src/base/templates/movedKeys.ts";
import { walkPages } from "../../src/base/templates/walkPages.ts";
import type { AccessRestriction, Template } from "../records/Template.ts";
import { withRestrictions } from "../store/restrictionFor.ts";
import { idsBefore } from "./goneFields.ts";

/**
 * Restrictions name fields by their data keys. A field that a designer has moved to another page or part, or given another key,
 * stays at least as restricted as it was. So does one that was taken out: older documents still hold its values.
 */
export function stayRestricted(template: Template, before: Template): Template {
  return withRestrictions(template, (restriction) =>
    withLevels(restriction, formerLevels(restriction, template, before)),
  );
}

/** The levels, by data keys, that fields need to be named with; none where all are as restricted as before. */
function formerLevels(
  restriction: AccessRestriction,
  template: Template,
  before: Template,
): ReadonlyMap<string, number> {
  const [had, has] = [before, template].map((each) => {
    const levels = levelsShown(each, restriction);
    return (key: string) => levels.get(key) ?? restrictionLevel(restriction, key);
  });
  const present = new Set(keysOf(template));
  const hidden = keysOf(before).filter((key) => !present.has(key) && had(key) === HIDDEN);
  const levels = new Map(hidden.map((key) => [key, HIDDEN]));
  let isOpened = levels.size > 0;
  const formerIds = groupIds(idsBefore(before, template), "itemId", "id");
  for (const { itemId, id } of idsIn(template.pages)) {
    const known = formerIds.get(itemId) ?? [];
    const former = known.includes(id) ? [id] : known;
    const level = Math.max(levels.get(id) ?? OPEN, ...former.map(had));
    const isMoved = known.length > 0 && !known.includes(id);
    isOpened ||= level > has(id);
    // Also what is as open as before: the part that it lies in may get a name.
    if (level > has(id) || (isMoved && level === has(id))) levels.set(id, level);
  }
  return isOpened ? levels : new Map();
}

function keysOf({ pages = [] }: Template): string[] {
  return walkPages(pages, (_component, _keyPath, _namePath, key) => key);
}

function withLevels(restriction: AccessRestriction, levels: ReadonlyMap<string, number>): AccessRestriction {
  if (!levels.size) return restriction;
  const { keys = [], isBlacklist, keyRestrictions = [] } = restriction;
  const others = keys.filter((key) => !levels.has(key));
  const named = Array.from(levels, ([key, type]) => ({ key, type }));
  return {
    ...restriction,
    // What these lock has no other level.
    keys: isBlacklist ? others : [...others, ...levels.keys()],
    // The first that fits a key or what lies above it counts.
    keyRestrictions: [
      ...named.sort((one, other) => other.key.length - one.key.length),
      ...keyRestrictions.filter(({ key }) => !levels.has(key)),
    ],
  };
}
