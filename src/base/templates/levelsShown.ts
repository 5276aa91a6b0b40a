import { type AccessRestriction, HIDDEN, OPEN, restrictionLevel } from "./AccessRestriction";
import { childrenOf, type PageComponent } from "./PageComponent";

/**
 * Whether the fields of a template are open, locked or hidden under a restriction, by their data keys without row indices.
 * What lies in something hidden is hidden, too.
 */
export function levelsShown(
  { pages = [] }: { readonly pages?: readonly PageComponent[] },
  restriction: AccessRestriction,
): ReadonlyMap<string, number> {
  const levels = new Map<string, number>();
  const visit = (component: PageComponent, path: string, isHidden: boolean, isPage: boolean) => {
    const { key, shallow } = component;
    const own = levelOfName(restriction, nameOf(component, path));
    // A locked page is skipped; a locked box leaves its fields to their own names.
    const level = isHidden || (isPage && own !== OPEN) ? HIDDEN : own;
    if (key) levels.set(path + key, Math.min(level, levels.get(path + key) ?? level));
    for (const child of childrenOf(component))
      visit(child, key && !shallow ? `${path}${key}.` : path, level === HIDDEN, false);
  };
  for (const page of pages) visit(page, "", false, true);
  // Of fields that were taken out of the template, too: older documents still hold their values.
  for (const { key } of restriction.keyRestrictions ?? [])
    if (!levels.has(key)) levels.set(key, levelOfName(restriction, key));
  return levels;
}

/** Whether a restriction keeps a component from being seen. The path is that of the data keys above it. */
export function isHiddenBy(restriction: AccessRestriction, component: PageComponent, path: string): boolean {
  const level = levelOfName(restriction, nameOf(component, path));
  return component.xtype === "page" ? level !== OPEN : level === HIDDEN;
}

function nameOf({ key, itemId }: PageComponent, path: string): string | undefined {
  if (key) return path + key;
  return itemId?.startsWith("_") ? itemId : undefined;
}

function levelOfName(restriction: AccessRestriction, name: string | undefined): number {
  return name ? restrictionLevel(restriction, name) : OPEN;
}
