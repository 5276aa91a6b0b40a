import { onceFor } from "../values/onceFor";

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
  const { isBlacklist = false } = restriction;
  return indexOf(restriction).keys.has(name) === isBlacklist ? LOCKED : restrictionType(restriction, name);
}

/** The level that the first of the `keyRestrictions` gives a name or what lies above it, or else the default one. */
export function restrictionType(restriction: AccessRestriction, name: string): number {
  const parts = name.split(".");
  let first = Number.POSITIVE_INFINITY;
  let branch: Branch | undefined = indexOf(restriction).branches;
  for (const [depth, part] of parts.entries()) {
    branch = branch.parts.get(part);
    if (!branch) break;
    // A key may end with the dot that separates it from what lies below.
    const below = depth + 1 < parts.length ? branch.parts.get("") : undefined;
    first = Math.min(first, branch.place, below?.place ?? first);
  }
  const own = restriction.keyRestrictions?.[first];
  return Number(own?.type ?? restriction.defaultKeyRestrictionType) || OPEN;
}

/** The parts of restricted keys, and the place of the first restriction whose key ends here. */
interface Branch {
  place: number;
  parts: Map<string, Branch>;
}

/** Thousands of fields can be held against thousands of keys. */
const indexOf = onceFor((restriction: AccessRestriction) => {
  const newBranch = (): Branch => ({ place: Number.POSITIVE_INFINITY, parts: new Map() });
  const branches = newBranch();
  for (const [place, { key }] of (restriction.keyRestrictions ?? []).entries()) {
    let branch = branches;
    for (const part of key.split(".")) {
      const next = branch.parts.get(part) ?? newBranch();
      branch.parts.set(part, next);
      branch = next;
    }
    branch.place = Math.min(branch.place, place);
  }
  return { keys: new Set(restriction.keys), branches };
});
