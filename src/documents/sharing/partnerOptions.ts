import { TemplateService } from "../../data/templates/TemplateService";

/** A partner that a document can be shared with. */
export type PartnerOption = {
  tenantId: string;
  name: string;
  /** The values that mean this partner, in parentheses; or nothing. */
  matches: string;
  displayName: string;
};

/** The partners of a template, and after them those that documents are still shared with. */
export async function loadPartnerOptions(
  templateId: string,
  present: readonly { tenantId?: string; name: string }[],
): Promise<PartnerOption[]> {
  const options = new Map<string, PartnerOption>();
  const offer = (tenantId: string | undefined, name: string, values: readonly string[] = []) => {
    if (!tenantId || options.has(tenantId)) return;
    const matches = values.length ? `(${values.join(", ")})` : "";
    options.set(tenantId, { tenantId, name, matches, displayName: `${name} ${matches}`.trim() });
  };
  for (const target of (await TemplateService.getSyncTargets(templateId)) ?? [])
    offer(target.tenantId ?? target.clientId, target.name, target.defaultMatchValues);
  for (const { tenantId, name } of present) offer(tenantId, name);
  return [...options.values()];
}
