import { isSame } from "../forms/meetsConditions.ts";
import type { Collection } from "../store/Collection.ts";
import type { Store } from "../store/openStore.ts";
import { partnershipsOf } from "../store/partnerNotes.ts";
import type { Condition, Owned, Restrictor, Tag, Tenant } from "../store/records.ts";
import { updateCopies } from "./handedOn.ts";
import { sharedTags } from "./sharedTags.ts";

type Filtered = Owned & { restrictor?: Restrictor };

/**
 * Filters call tags by their names. When a tag gets another one, those of its company and of the partners that know it
 * go on meaning it, beside other tags that keep the old name.
 */
export function renameInFilters(store: Store, tag: Tag, name: string): void {
  const companies = [tag.tenantId, ...partnershipsOf(store, tag.tenantId).keys()];
  for (const tenant of store.tenants.where(({ tenantId }) => companies.includes(tenantId))) {
    if (!isKnownTo(store, tenant, tag)) continue;
    const namesakes = tagsKnownTo(store, tenant, (other) => other.name === tag.name);
    const names = [...(namesakes.length > 1 ? [tag.name] : []), nameInFilters({ ...tag, name })];
    const inPlaceOf = (meant: unknown) => (isSame(tag.name, meant) ? names : []);
    follow(store.workflows, tenant, inPlaceOf);
    for (const role of follow(store.roles, tenant, inPlaceOf)) updateCopies(store, role);
  }
}

/** A filter that somebody has written, with the present names of tags that are known there by an earlier one. */
export function withPresentNames(
  store: Store,
  tenant: Tenant,
  restrictor?: Restrictor,
): Restrictor | undefined {
  return retold(restrictor, (meant) => {
    const isMeant = ({ tagId, name }: Tag) => tagId === meant || isSame(name, meant);
    if (tagsKnownTo(store, tenant, isMeant).length) return [];
    const wasMeant = ({ formerNames = [] }: Tag) => formerNames.some((name) => isSame(name, meant));
    return tagsKnownTo(store, tenant, wasMeant).map(nameInFilters);
  });
}

/** Changes a company's filters, but for those of roles that partners have handed on: they follow their originals. */
function follow<T extends Filtered>(
  items: Collection<T>,
  { tenantId }: Tenant,
  inPlaceOf: (name: unknown) => string[],
): T[] {
  return items
    .where((item) => item.tenantId === tenantId && !item.syncInjectOriginId)
    .map((item) => ({ item, restrictor: retold(item.restrictor, inPlaceOf) }))
    .filter(({ item, restrictor }) => restrictor !== item.restrictor)
    .map(({ item, restrictor }) => items.put({ ...item, restrictor }));
}

/** The filter with other names in the place of a tag's, where there are any; the very same one where there are none. */
function retold(
  restrictor: Restrictor | undefined,
  inPlaceOf: (name: unknown) => string[],
): Restrictor | undefined {
  let isOther = false;
  const segments = restrictor?.segments?.flatMap(({ data }) => {
    let groups: Condition[][] = [[]];
    for (const condition of data) {
      const names = condition.k === "$tag" ? inPlaceOf(condition.v) : [];
      isOther ||= names.length > 0;
      const said = names.length ? names.map((v) => ({ ...condition, v })) : [condition];
      // "Neither of these tags" is one group of conditions, "any of these tags" a group for each.
      groups = condition.negate
        ? groups.map((group) => [...group, ...said])
        : groups.flatMap((group) => said.map((each) => [...group, each]));
    }
    return groups.map((group) => ({ data: group }));
  });
  return isOther ? { ...restrictor, segments } : restrictor;
}

/** A filter's text can't hold a quotation mark inside a value. */
function nameInFilters({ tagId, name }: Tag): string {
  return name.includes('"') ? tagId : name;
}

function tagsKnownTo(store: Store, tenant: Tenant, test: (tag: Tag) => boolean): Tag[] {
  return store.tags.where((tag) => test(tag) && isKnownTo(store, tenant, tag));
}

/** Partners know a tag by the templates or the documents that come with it. */
function isKnownTo(store: Store, tenant: Tenant, { tagId, tenantId }: Tag): boolean {
  if (tenantId === tenant.tenantId) return true;
  if (!partnershipsOf(store, tenant.tenantId).has(tenantId)) return false;
  const { forms } = store;
  const isAtTheirs = forms.has("company", [tenant.tenantId]);
  return (
    sharedTags(store, tenant).some((tag) => tag.tagId === tagId) ||
    forms.hasAny("tag", tagId, { where: [isAtTheirs] })
  );
}
