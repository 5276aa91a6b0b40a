import { clock } from "../../src/base/dates/clock.ts";
import type { FormerUser, Session, Tenant, User } from "../records/records.ts";
import type { Store } from "../store/openStore.ts";
import { partnershipsOf } from "../store/partnerNotes.ts";

interface Choice {
  tenantId: string;
  name: string;
}

/** What a signed-in user's device knows of user, tenant and session. */
export function profileOf(session: Session, store: Store) {
  const user = store.users.get(session.userId)!;
  const tenant = store.tenants.get(session.tenantId)!;
  const partner = store.tenants.get(session.partnerId ?? "");
  return {
    tenantId: tenant.tenantId,
    tenantName: tenant.name,
    partnerId: partner?.tenantId,
    partnerName: partner?.name,
    userId: user.userId,
    formerIds: formerIdsOf(user, store),
    userName: user.userName,
    name: user.name,
    email: user.email,
    photoUrl: user.photoUrl,
    roles: user.roles,
    country: user.country ?? tenant.country,
    locale: user.locale ?? "en",
    decimalSeparator: user.decimalSeparator ?? ".",
    thousandSeparator: user.thousandSeparator ?? ",",
    enableCodeScan: user.enableCodeScan ?? false,
    saveToPhotoAlbum: user.saveToPhotoAlbum ?? false,
    features: { ...tenant.features, insights: hasInsights(tenant, store) },
    mapsLicense: process.env.MAPS_LICENSE ?? "stand-in", // which takes any key
    dividers: tenant.dividers,
    tenants: tenantsOf(user, store).map(toChoice),
    partners: partnersOf(tenant.tenantId, store).map(toChoice),
    serviceLevel: user.serviceLevel ?? 0,
    timeout: new Date(session.expiry).toISOString(),
    serverTime: new Date(clock.now()).toISOString(),
    recommendedVersion: "5.0.2",
    environment: "Production",
  };
}

/**
 * Who is deleted and added again has no right of before, but devices may keep what they hadn't sent. Anybody can enter an
 * address: it has to be one where the user has read a mail.
 */
export function formerIdsOf({ ownAddress = "", tenantId }: User, { formerUsers }: Store): string[] {
  const former = formerUsers.by("address", ownAddress.toLowerCase());
  return former.filter((each) => each.tenantId === tenantId).map(({ userId }) => userId);
}

/** There is no switch for them: a company has them from its first report on. */
function hasInsights({ tenantId, features }: Tenant, { reports }: Store): boolean {
  return features.insights || reports.find((report) => report.tenantId === tenantId) !== undefined;
}

/** Whether somebody belongs to the people of a company: it may be their second one. */
export function worksFor(user: User, tenantId: string): boolean {
  return !user.del && employersOf(user).includes(tenantId);
}

export function employersOf({ tenantId, otherTenantIds }: FormerUser): string[] {
  return [tenantId, ...otherTenantIds];
}

/** The tenants a user may work for; service users help all of them, closed ones too. */
export function tenantsOf(user: User, store: Store): Tenant[] {
  if (user.serviceLevel) return store.tenants.all();
  if (store.tenants.get(user.tenantId)?.disabled) return [];
  const ids = employersOf(user);
  return store.tenants.where((tenant) => ids.includes(tenant.tenantId) && !tenant.disabled);
}

/** A partnership counts in both directions, unless its connection is interrupted. */
export function partnersOf(tenantId: string, store: Store): Tenant[] {
  const partnerships = partnershipsOf(store, tenantId);
  return store.tenants.where(
    ({ tenantId: id }) => partnerships.has(id) && !partnerships.get(id)?.connectionDisabled,
  );
}

function toChoice(tenant: Tenant): Choice {
  return { tenantId: tenant.tenantId, name: tenant.name };
}
