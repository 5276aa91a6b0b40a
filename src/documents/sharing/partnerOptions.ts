import { AWAITED } from "../../data/partners/partnerLabel";
import { type SyncTarget, TemplateService } from "../../data/templates/TemplateService";

/** A partner that a document can be shared with. */
export type PartnerOption = {
  tenantId: string;
  name: string;
  /** The values that mean this partner, and that nobody has come there yet, in parentheses; or nothing. */
  note: string;
  isAwaited?: boolean;
  displayName: string;
};

/** The partners of a template, and after them those that documents are still shared with. */
export async function loadPartnerOptions(
  templateId: string,
  present: readonly { tenantId?: string; name: string }[],
): Promise<PartnerOption[]> {
  const options = new Map<string, PartnerOption>();
  const offer = ({ tenantId, name, defaultMatchValues = [], isAwaited }: Partial<SyncTarget>) => {
    if (!tenantId || !name || options.has(tenantId)) return;
    const values = defaultMatchValues.length ? `(${defaultMatchValues.join(", ")})` : "";
    const note = [values, isAwaited ? AWAITED : ""].join(" ").trim();
    options.set(tenantId, { tenantId, name, note, isAwaited, displayName: `${name} ${note}`.trim() });
  };
  for (const target of (await TemplateService.getSyncTargets(templateId)) ?? [])
    offer({ ...target, tenantId: target.tenantId ?? target.clientId });
  for (const partner of present) offer(partner);
  return [...options.values()];
}
