import {
  type AccessRestriction,
  HIDDEN,
  OPEN,
  restrictionType,
} from "../../base/templates/AccessRestriction";
import type { PageComponent } from "../../base/templates/PageComponent";

/** Whether the fields of a component get rows. `isExcluded` says that a component around it was refused. */
export type ComponentTest = (component: PageComponent, keyPrefix: string, isExcluded: boolean) => boolean;

/** Accepts what a template's access restriction lets the user see. */
export function accessibleComponents(restriction: AccessRestriction | null | undefined): ComponentTest {
  const { keys, keyRestrictions, isBlacklist = false } = restriction ?? {};
  if (!restriction || (!keys?.length && !keyRestrictions?.length))
    return (_component, _keyPrefix, isExcluded) => !isExcluded;

  return ({ xtype, key, itemId = "" }, keyPrefix, isExcluded) => {
    if (isExcluded) return false;
    const name = key ? keyPrefix + key : itemId;
    const type = restrictionType(restriction, name);
    if (xtype !== "page") return type !== HIDDEN;
    return type === OPEN && Boolean(keys?.includes(name)) !== isBlacklist;
  };
}
