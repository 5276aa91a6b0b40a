/*
 * Builds the example supply chain by storing tenants and the partnerships that link them. Each
 * call of invite makes one new tenant and ties it to the one that invites it, and a returned
 * tenant can invite in its turn, which is how the third tier comes about. The outfitter, the
 * office and the maker must exist already; they are only completed here with addresses and billing
 * data. The role at the end needs the stored inspection template.
 */
import type { PartnerNotes, Tenant } from "../records/records.ts";
import type { Template } from "../records/Template.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import type { Companies } from "./seedCompanies.ts";

/** The outfitter's supply chain in three tiers, who pays for it, and a role that factories get with the inspection. */
export function seedPartners(store: Store, { outfitter, office, maker }: Companies, inspection: Template) {
  // Makes a tenant and its link to the inviting one in a single step, and returns the tenant so
  // that it can be the origin of a further call.
  const invite = (
    origin: Tenant,
    day: string,
    members: Pick<Tenant, "name"> & Partial<Tenant>,
    notes: PartnerNotes,
  ) => {
    // The partner starts with the features of whoever invites it. The members come last, so they
    // can replace these defaults.
    const partner = store.tenants.put({
      tenantId: newId(),
      features: origin.features,
      dividers: {},
      ...members,
    });
    // The notes are filed under the outfitter's id whoever invites. The yarn spinner, for example,
    // is linked to the mill, yet its labels "YARN" and "RECYCLED" stand under the outfitter.
    store.partnerships.put({
      partnershipId: newId(),
      tenantId: origin.tenantId,
      partnerId: partner.tenantId,
      connectedAt: `${day}T08:00:00.000Z`,
      notes: { [outfitter.tenantId]: notes },
    });
    return partner;
  };
  const supplier = (name: string, shortName: string, address: string, country: string, tier: number) => ({
    name,
    shortName,
    address,
    country,
    tier,
    category: "supplier",
  });

  // The result is kept because the mill is the origin of the spinning company below, so this call
  // has to come before that one.
  const mill = invite(
    maker,
    "2024-04-03",
    supplier("Hải Vân Weaving Mill", "Hải Vân", "Lot 7, Hoa Khanh, Da Nang", "VN", 2),
    { labels: ["FABRIC"] },
  );
  invite(
    maker,
    "2024-05-21",
    supplier("Taoyuan Zip & Buckle", "Taoyuan Zip", "88 Minsheng Road, Taoyuan", "TW", 2),
    { labels: ["TRIMS"] },
  );
  invite(
    mill,
    "2024-09-10",
    supplier("Ege İplik Spinning", "Ege İplik", "Sanayi Caddesi 14, Denizli", "TR", 3),
    { labels: ["YARN", "RECYCLED"] },
  );
  // The category follows the spread and so replaces the "supplier" that the helper sets.
  invite(
    outfitter,
    "2024-06-17",
    { ...supplier("Prüflabor Rheinaue", "Rheinaue", "Uferstraße 31, Krefeld", "DE", 1), category: "service" },
    { codeName: "LAB-02", labels: ["TESTING"] },
  );
  invite(
    outfitter,
    "2023-08-28",
    { ...supplier("Malhas do Ave", "Malhas", "Rua da Fábrica 5, Guimarães", "PT", 1), disabled: true },
    { codeName: "MDA", labels: ["KNITWEAR"] },
  );

  // The billing starts on the last day of a month and runs in steps of three. Three months after
  // 31 January is April, which has only 30 days, so this record also exercises the end of short
  // months.
  store.tenants.change(outfitter, {
    address: "Storgata 12, Lillehammer",
    isStandaloneCustomer: true,
    billingStart: "2024-01-31T00:00:00Z",
    billingPeriodMonths: 3,
    partnerBillingBlockSize: 10,
    billedReadWriteUsers: 10,
    billedReadOnlyUsers: 25,
  });
  store.tenants.change(office, { address: "45 Le Duan, Ho Chi Minh City" });
  store.tenants.change(maker, {
    address: "Road 3, Song Than, Binh Duong",
    tier: 1,
    billingStart: "2024-03-01T00:00:00Z",
    fixedPayment: true,
  });
  // The role is stored in the outfitter's own tenant, not in a factory's, and names just the
  // inspection among its templates.
  store.roles.put({
    roleId: newId(),
    tenantId: outfitter.tenantId,
    name: "Factory QC",
    view: "All",
    edit: "All",
    permit: "All",
    divs: [],
    templateIds: [inspection.templateId],
    syncInject: true,
  });
}
