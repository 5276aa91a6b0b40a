import { keyMatches, removeKeyIndices } from "../../../base/text/strings";
import type { AccessRestriction } from "../../../data/templates/AccessRestriction";
import type { Component } from "../../../ui/Component";
import { Container } from "../../../ui/components/Container";
import { isRepeatable } from "../controls";
import type { OpenForm } from "../OpenForm";

const READ_ONLY = 1;
const HIDDEN = 2;

/** Locks or hides what the document's users may not change or see. Nothing can undo it later. */
export function restrictAccess(form: OpenForm, component: Component): void {
  const restriction = form.document.accessRestriction ?? form.template.accessRestriction;
  const name = restriction && nameOf(component);
  if (!name) return;

  const isPage = Boolean(component.get("isTemplatePage"));
  const type = isLocked(restriction, name) ? READ_ONLY : restrictionType(restriction, name);
  // A box has nothing of its own to lock: what it holds is judged by its own name.
  const isBox = component instanceof Container && !isPage && !isRepeatable(component);
  if (!type || (type === READ_ONLY && isBox)) return;
  form.noteRestricted(component);
  if (isPage) component.lock({ skip: true });
  if (type === HIDDEN && !isPage) component.lock({ hidden: true });
  if (type === READ_ONLY)
    component.lock({ readOnly: true, ...(component.get("toolbar") ? { toolbar: false } : {}) });
}

/** Restrictions name data keys, or the item ids of components without data. */
function nameOf(component: Component): string | undefined {
  if (component.dataKey) return removeKeyIndices(component.dataKey);
  return component.itemId?.startsWith("_") ? component.itemId : undefined;
}

function isLocked({ keys = [], isBlacklist = false }: AccessRestriction, name: string): boolean {
  return keys.includes(name) === isBlacklist;
}

function restrictionType(restriction: AccessRestriction, name: string): number {
  const own = restriction.keyRestrictions?.find(({ key }) => keyMatches(name, key));
  return Number(own?.type ?? restriction.defaultKeyRestrictionType ?? 0);
}
