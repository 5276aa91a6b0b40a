import { keyMatches } from "../text/strings";

/** Which pages and fields of a document its users may see. */
export interface AccessRestriction {
  /** The restriction holds for documents with one of these tags, */
  tagIds?: string[];
  /** without any of these (true: without any of those above), */
  notTagIds?: string[] | boolean;
  /** and for users who have one of these roles, */
  userRoleIds?: string[];
  /** and none of these (true: none of those above). */
  notUserRoleIds?: string[] | boolean;
  /** Data keys, and the item ids of components without data. */
  keys?: string[];
  /** The keys are those that are restricted, not those that are free. */
  isBlacklist?: boolean;
  defaultKeyRestrictionType?: unknown;
  /** The type is a level, as a number or as its text. */
  keyRestrictions?: { key: string; type?: unknown }[];
}

export const OPEN = 0;
export const LOCKED = 1;
export const HIDDEN = 2;

/** Whether a data key or an item id is open, locked or hidden. What `keys` locks is never hidden. */
export function restrictionLevel(restriction: AccessRestriction, name: string): number {
  const { keys = [], isBlacklist = false } = restriction;
  return keys.includes(name) === isBlacklist ? LOCKED : restrictionType(restriction, name);
}

/** The level that `keyRestrictions` gives a name, or else the default one. */
export function restrictionType(restriction: AccessRestriction, name: string): number {
  const own = restriction.keyRestrictions?.find(({ key }) => keyMatches(name, key));
  return Number(own?.type ?? restriction.defaultKeyRestrictionType) || OPEN;
}
