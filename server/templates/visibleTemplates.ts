import { clock } from "../../src/base/dates/clock.ts";
import type { Caller } from "../session/Caller.ts";
import type { Store } from "../store/openStore.ts";
import { partnershipsOf } from "../store/partnerNotes.ts";
import { dividersOf, reaches } from "./dividers.ts";
import { receives, syncTargets } from "./syncTargets.ts";
import type { Template } from "./Template.ts";

/**
 * The templates that belong on a caller's devices: those of the tenant, drafts only for designers, and those
 * that its partners share. A template that documents are made of stays, published or not, and one that lies beyond the
 * caller's dividers comes with the documents that don't.
 */
export function visibleTemplates(store: Store, caller: Caller): Template[] {
  const partnerships = partnershipsOf(store, caller.tenantId);
  const isUsed = ({ templateId }: Template) => store.forms.first("template", templateId) !== undefined;
  let opened: string[] | undefined;
  const openedTemplates = () => {
    opened ??= store.forms.templatesOpenTo(caller.userId, clock.now(), dividersOf(store, caller));
    return opened;
  };
  return store.templates.where((template) => {
    if (template.tenantId !== caller.tenantId)
      return receives(caller.tenant, template, partnerships.get(template.tenantId));
    if (caller.has("TemplateDesign")) return true;
    if (!reaches(store, caller, template)) return openedTemplates().includes(template.templateId);
    return template.published || isUsed(template);
  });
}

/** A template of the caller's company, or one that a partner shares with it. */
export function sharedTemplate(store: Store, caller: Caller, templateId: string): Template | undefined {
  const template = store.templates.get(templateId);
  if (!template || template.tenantId === caller.tenantId) return template;
  return syncTargets(store, template).some(({ tenantId }) => tenantId === caller.tenantId)
    ? template
    : undefined;
}
