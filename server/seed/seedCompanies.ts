import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import type { Features, Tenant } from "../store/records.ts";

const features: Features = {
  chat: true,
  videoCall: true,
  taskManagement: true,
  insights: true,
  dataViews: true,
  excelTemplates: true,
  kryl: false,
  templates: true,
  watchlist: true,
};

/** An outdoor outfitter with a sourcing office, and the garment maker that it buys from. */
export function seedCompanies(store: Store) {
  const company = (members: Pick<Tenant, "name" | "dividers"> & Partial<Tenant>) =>
    store.tenants.put({ tenantId: newId(), features, ...members });
  const partnership = (tenant: Tenant, partner: Tenant) =>
    store.partnerships.put({
      partnershipId: newId(),
      tenantId: tenant.tenantId,
      partnerId: partner.tenantId,
    });

  const outfitter = company({
    name: "Fjellheim Outdoor",
    shortName: "Fjellheim",
    country: "NO",
    category: "Brand",
    dividers: { Region: ["Europe", "Asia"], Department: ["Quality", "Sourcing"] },
  });
  const office = company({
    name: "Fjellheim Sourcing Asia",
    shortName: "Fjellheim Asia",
    country: "VN",
    category: "Agent",
    dividers: {},
  });
  const maker = company({
    name: "Lotus Garment Works",
    shortName: "Lotus",
    country: "VN",
    category: "Factory",
    dividers: {},
  });
  partnership(outfitter, maker);
  partnership(office, maker);
  return { outfitter, office, maker };
}

export type Companies = ReturnType<typeof seedCompanies>;
