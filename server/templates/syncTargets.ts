import { Refusal } from "../base/Refusal.ts";
import type { Form } from "../records/Form.ts";
import type { Partnership, Tenant } from "../records/records.ts";
import type { Template } from "../records/Template.ts";
import { partnersOf } from "../session/profileOf.ts";
import type { Store } from "../store/openStore.ts";
import { partnershipsOf } from "../store/partnerNotes.ts";
import { settingFor, settingsAt } from "../store/restrictionFor.ts";

/** The partners that documents of a template can be shared with. */
export function syncTargets(store: Store, template: Template): Tenant[] {
  const partnerships = partnershipsOf(store, template.tenantId);
  return partnersOf(template.tenantId, store).filter((partner) =>
    receives(partner, template, partnerships.get(partner.tenantId)),
  );
}

/** Whether a company gets another's template: by its category, and by what it was invited to. */
export function receives(partner: Tenant, template: Template, partnership?: Partnership): boolean {
  return Boolean(
    isInvited(template, partnership) && !partnership?.connectionDisabled && settingFor(template, partner),
  );
}

/** Whether its people can create documents of the template, or could and may not have sent all of them yet. */
export function mayHaveBegun(partner: Tenant, template: Template, partnership?: Partnership): boolean {
  return isInvited(template, partnership) && settingsAt(template, partner).some(({ published }) => published);
}

function isInvited({ tenantId, templateId }: Template, partnership?: Partnership): boolean {
  return (
    partnership !== undefined && (partnership.notes[tenantId]?.templateIds?.includes(templateId) ?? true)
  );
}

/** Ends a request unless a document may go to this partner. */
export function mustReceive(store: Store, partnerId: string, form: Form): void {
  if (!mayReceive(store, partnerId, form))
    throw new Refusal(403, "Documents of this template aren't shared with this company.");
  mustBeOpen(store.tenants.get(partnerId));
}

/** Whether a company's documents of a template go to this partner. */
export function mayReceive(store: Store, partnerId: string, { tenantId, content }: Form): boolean {
  const template = store.templates.get(content.templateId);
  const isIn = (tenants: Tenant[]) => tenants.some((tenant) => tenant.tenantId === partnerId);
  const hasTemplate = template && (template.tenantId === partnerId || isIn(syncTargets(store, template)));
  return Boolean(hasTemplate) && isIn(partnersOf(tenantId, store));
}

/** Nobody would ever see what is shared with a company whose account has been closed. */
export function mustBeOpen(partner?: Tenant): void {
  if (partner?.disabled) throw new Refusal(403, `The account of ${partner.name} has been closed.`);
}
