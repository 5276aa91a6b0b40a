/*
 * Joins two companies in a partnership and settles which of the origin's templates the partner
 * gets. The refusals here all come before the first write, so an offer turned down by them leaves
 * the store as it was. After that the partnership is created or its list extended, then read again
 * to work out the templates whose roles are handed on.
 */
import { clock } from "../../src/base/dates/clock.ts";
import { Refusal } from "../base/Refusal.ts";
import type { PartnerNotes, Role, Tenant } from "../records/records.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import { partnershipOf } from "../store/partnerNotes.ts";
import { settingFor } from "../store/restrictionFor.ts";
import { handOnRoles } from "../templates/handedOn.ts";
import { receives } from "../templates/syncTargets.ts";

interface Offer extends Pick<PartnerNotes, "shortName" | "codeName" | "defaultTemplateMatches"> {
  /** Without the list, a new partner gets all templates that are shared with its category. */
  originTemplateIds?: string[];
}

/** Makes a company a partner of the origin, if it is none yet, and gives it templates. Returns their roles. */
export function connect(store: Store, origin: Tenant, partner: Tenant, offer: Offer): Role[] {
  const { tenantId } = origin;
  const { shortName, codeName, defaultTemplateMatches, originTemplateIds: templateIds = [] } = offer;
  if (tenantId === partner.tenantId) throw new Refusal(400, "A company can't be its own partner.");
  for (const templateId of templateIds) mustBeShareable(store, origin, partner, templateId);

  const known = partnershipOf(store, tenantId, partner.tenantId);
  if (known?.connectionDisabled) throw new Refusal(403, "The connection with this partner is disabled.");
  const notes = known?.notes[tenantId];
  // Only a partnership that already has a list gets a longer one: "a", "b" offered "b", "c"
  // becomes "a", "b", "c". Without a list nothing is written, as adding one would narrow what the
  // partner receives. The offer's names are ignored for a known partner.
  if (known && notes?.templateIds) {
    const more = { ...notes, templateIds: [...new Set([...notes.templateIds, ...templateIds])] };
    store.partnerships.change(known, { notes: { ...known.notes, [tenantId]: more } });
  } else if (!known) {
    const first = { shortName: shortName || undefined, codeName, defaultTemplateMatches };
    store.partnerships.put({
      partnershipId: newId(),
      tenantId,
      partnerId: partner.tenantId,
      connectedAt: new Date(clock.now()).toISOString(),
      notes: { [tenantId]: { ...first, templateIds: offer.originTemplateIds } },
    });
  }
  // Read anew, since `known` is undefined for a new partner and `receives` needs the partnership
  // as stored now.
  const partnership = partnershipOf(store, tenantId, partner.tenantId);
  const received = () =>
    store.templates.where((each) => each.tenantId === tenantId && receives(partner, each, partnership));
  // With a list, only the templates of this offer count, not those shared earlier. An empty list
  // gives none.
  const given = offer.originTemplateIds ?? received().map(({ templateId }) => templateId);
  return handOnRoles(store, tenantId, partner.tenantId, given);
}

function mustBeShareable(store: Store, origin: Tenant, partner: Tenant, templateId: string): void {
  const template = store.templates.get(templateId);
  // An unknown id ends here too, as `undefined` differs from the origin's id.
  if (template?.tenantId !== origin.tenantId)
    throw new Refusal(403, "A company can share only its own templates.");
  if (!settingFor(template, partner))
    throw new Refusal(400, `"${template.name}" isn't shared with partners of this category.`);
}
