import type { PageComponent } from "../../base/templates/PageComponent";
import { keyMatches } from "../../base/text/strings";
import type { AccessRestriction } from "../../data/templates/AccessRestriction";

/** Whether the fields of a component get rows. `isExcluded` says that a component around it was refused. */
export type ComponentTest = (component: PageComponent, keyPrefix: string, isExcluded: boolean) => boolean;

const HIDDEN = 2;

/** Accepts what a template's access restriction lets the user see. */
export function accessibleComponents(restriction: AccessRestriction | null | undefined): ComponentTest {
  const {
    keys = [],
    keyRestrictions = [],
    isBlacklist = false,
    defaultKeyRestrictionType,
  } = restriction ?? {};
  if (!keys?.length && !keyRestrictions?.length) return (_component, _keyPrefix, isExcluded) => !isExcluded;

  return ({ xtype, key, itemId = "" }, keyPrefix, isExcluded) => {
    if (isExcluded) return false;
    const name = key ? keyPrefix + key : itemId;
    const own = keyRestrictions?.find((restricted) => keyMatches(name, restricted.key));
    const type = Number(own?.type ?? defaultKeyRestrictionType ?? 0);
    if (xtype !== "page") return type !== HIDDEN;
    return type === 0 && Boolean(keys?.includes(name)) !== isBlacklist;
  };
}
