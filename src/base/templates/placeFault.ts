/*
 * Walks the pages, asks of each component whether it can hold each of its children, and joins the
 * misfits into one sentence.
 */
import { controlType } from "./controlTypes";
import { childrenOf, type PageComponent } from "./PageComponent";
import { walkPages } from "./walkPages";

/** Which components can't be shown where they stand, as a text for their designer; nothing while all can. */
export function placeFault(pages: readonly PageComponent[] = []): string | undefined {
  const misplaced = walkPages(pages, (component) =>
    childrenOf(component)
      .filter((child) => !canHold(component, child))
      .map((child) => `${nameOf(child)} in ${nameOf(component)}`),
  ).flat();
  return misplaced.length
    ? `These components can't stand where they are: ${misplaced.join(", ")}`
    : undefined;
}

function canHold({ xtype }: PageComponent, child: PageComponent): boolean {
  const { isColumn, isChoice } = controlType(child.xtype);
  // Decided before the column rule: these two groups refuse whatever is no choice, columns
  // included.
  if (xtype === "checkboxgroup" || xtype === "radiogroup") return isChoice === true;
  return !isColumn || xtype === "table" || xtype === "gridcolumn";
}

function nameOf({ keyName, title, fieldLabel, text, caption, key, xtype }: PageComponent): string {
  // An empty string falls through to the next candidate too, which `??` would keep.
  return String(keyName || title || fieldLabel || text || caption || key || xtype);
}
