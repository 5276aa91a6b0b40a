import { clock } from "../../src/base/dates/clock.ts";
import type { Template } from "../records/Template.ts";
import type { Caller } from "../session/Caller.ts";
import { rolesOf } from "../session/rolesOf.ts";
import type { Store } from "../store/openStore.ts";
import { cutOffFrom, partnershipsOf } from "../store/partnerNotes.ts";
import { settingsAt } from "../store/restrictionFor.ts";
import { dividersOf, reaches } from "./dividers.ts";
import { receives } from "./syncTargets.ts";

/** The templates that belong on a caller's devices. */
export function visibleTemplates(store: Store, caller: Caller): Template[] {
  return store.templates.where(isVisibleTo(store, caller));
}

/**
 * Those of the tenant, drafts only for designers, and those that its partners share. A template that documents are made
 * of stays, published or not, shared or withdrawn, and one that lies beyond the caller's dividers comes with the
 * documents that don't.
 */
export function isVisibleTo(store: Store, caller: Caller): (template: Template) => boolean {
  const { forms } = store;
  const partnerships = partnershipsOf(store, caller.tenantId);
  const cutOff = cutOffFrom(store, caller.tenantId);
  let opened: string[] | undefined;
  const openedTemplates = () => {
    opened ??= forms.templatesOpenTo(
      caller.userId,
      clock.now(),
      dividersOf(caller.user, rolesOf(store, caller)),
    );
    return opened;
  };
  const comesFromPartner = (template: Template) => {
    const partnership = partnerships.get(template.tenantId);
    if (!partnership || receives(caller.tenant, template, partnership)) return partnership !== undefined;
    const wasShared = settingsAt(template, caller.tenant).length > 0;
    return wasShared && forms.hasAnyOf(template.templateId, caller.tenantId, cutOff);
  };
  return (template) => {
    if (template.tenantId !== caller.tenantId) return comesFromPartner(template);
    if (caller.has("TemplateDesign")) return true;
    if (!reaches(store, caller, template)) return openedTemplates().includes(template.templateId);
    return template.published || forms.hasAny("template", template.templateId);
  };
}

/** A template of the caller's company, or one that a partner shares with it. */
export function sharedTemplate(store: Store, caller: Caller, templateId: string): Template | undefined {
  const template = store.templates.get(templateId);
  return template?.tenantId === caller.tenantId || (template && isVisibleTo(store, caller)(template))
    ? template
    : undefined;
}
