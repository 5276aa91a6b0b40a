/*
 * Stores three companies and the two partnerships that tie the outfitter and its office to the
 * same maker. The returned tenants carry the new ids that the other seeds need, so this has to run
 * before them.
 */
import { firstFeatures } from "../admin/createTenant.ts";
import type { PartnerNotes, Tenant } from "../records/records.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";

/** An outdoor outfitter with a sourcing office, and the garment maker that it buys from. */
export function seedCompanies(store: Store) {
  // The given members come last and replace the defaults, as the outfitter does with its dividers.
  const company = (members: Pick<Tenant, "name"> & Partial<Tenant>) =>
    store.tenants.put({
      tenantId: newId(),
      features: { ...firstFeatures, insights: true },
      dividers: {},
      ...members,
    });
  // The notes are filed under the id of the tenant that made them, which keeps them apart from any
  // that the partner makes.
  const partnership = (tenant: Tenant, partner: Tenant, notes: PartnerNotes) =>
    store.partnerships.put({
      partnershipId: newId(),
      tenantId: tenant.tenantId,
      partnerId: partner.tenantId,
      connectedAt: "2024-02-12T08:00:00.000Z",
      notes: { [tenant.tenantId]: notes },
    });

  const outfitter = company({
    name: "Fjellheim Outdoor",
    shortName: "Fjellheim",
    country: "NO",
    category: "sourcing",
    dividers: { Region: ["Europe", "Asia"], Department: ["Quality", "Sourcing"] },
  });
  const office = company({
    name: "Fjellheim Sourcing Asia",
    shortName: "Fjellheim Asia",
    country: "VN",
    category: "sourcing",
  });
  const maker = company({
    name: "Lotus Garment Works",
    shortName: "Lotus",
    country: "VN",
    category: "factory",
  });
  // The code name is also the supplier value that the seeded forms and the supplier list use for
  // this maker.
  partnership(outfitter, maker, {
    codeName: "LOT",
    labels: ["OUTERWEAR"],
    defaultTemplateMatches: ["LOT"],
    chatPermission: "readReplyInitiate",
  });
  partnership(office, maker, { codeName: "V-1001" });
  return { outfitter, office, maker };
}

export type Companies = ReturnType<typeof seedCompanies>;
