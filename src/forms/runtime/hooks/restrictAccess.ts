import { HIDDEN, LOCKED, restrictionLevel } from "../../../base/templates/AccessRestriction";
import { removeKeyIndices } from "../../../base/text/strings";
import type { Component } from "../../../ui/Component";
import { Container } from "../../../ui/components/Container";
import { Repeatable } from "../../controls/rows/Repeatable";
import type { OpenForm } from "../OpenForm";

/** Locks or hides what the document's users may not change or see. Nothing can undo it later. */
export function restrictAccess(form: OpenForm, component: Component): void {
  const { restriction } = form;
  const name = restriction && nameOf(component);
  if (!name) return;

  const isPage = Boolean(component.get("isTemplatePage"));
  const type = restrictionLevel(restriction, name);
  // A box has nothing of its own to lock: what it holds is judged by its own name.
  const isBox = component instanceof Container && !isPage && !(component instanceof Repeatable);
  if (!type || (type === LOCKED && isBox)) return;
  form.noteRestricted(component);
  if (isPage) component.lock({ skip: true });
  if (type === HIDDEN && !isPage) component.lock({ hidden: true });
  if (type === LOCKED)
    component.lock({ readOnly: true, ...(component.get("toolbar") ? { toolbar: false } : {}) });
}

/** Restrictions name data keys, or the item ids of components without data. */
function nameOf(component: Component): string | undefined {
  if (component.dataKey) return removeKeyIndices(component.dataKey);
  return component.itemId?.startsWith("_") ? component.itemId : undefined;
}
