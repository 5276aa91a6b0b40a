import type { Caller } from "../session/Caller.ts";
import { partnersOf } from "../session/profileOf.ts";
import type { Store } from "../store/openStore.ts";
import { settingFor } from "./restrictionFor.ts";
import { syncTargets } from "./syncTargets.ts";
import type { Template } from "./Template.ts";

/**
 * The templates that belong on a caller's devices: those of the tenant, drafts only for designers, and those
 * that its partners share. A template that documents are made of stays, published or not.
 */
export function visibleTemplates(store: Store, caller: Caller): Template[] {
  const partnerIds = partnersOf(caller.tenantId, store).map((partner) => partner.tenantId);
  const isUsed = ({ templateId }: Template) => store.forms.first("template", templateId) !== undefined;
  return store.templates.where((template) => {
    if (template.tenantId !== caller.tenantId)
      return partnerIds.includes(template.tenantId) && settingFor(template, caller.tenant) !== undefined;
    if (caller.has("TemplateDesign")) return true;
    return (template.published || isUsed(template)) && sharesDivider(template.divs, caller.user.divs);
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

function sharesDivider(divs: string[], own: string[]): boolean {
  return divs.length === 0 || own.length === 0 || divs.some((name) => own.includes(name));
}
