import { memoize } from "../../src/base/values/memoize.ts";
import type { Restrictor, Role, Tag, Tenant } from "../records/records.ts";
import { isSame, tagsIn } from "../store/meetsConditions.ts";
import type { Store } from "../store/openStore.ts";
import { partnershipsOf } from "../store/partnerNotes.ts";
import { changeFilters, type Filtered, withOtherValues } from "../templates/changeFilters.ts";
import { sharedTags } from "../templates/sharedTags.ts";

/**
 * Filters call tags by their names. Before a tag gets another one, those of its company and of the partners that know it
 * are changed to go on meaning the same tags: by their ids, where several will share the new name.
 */
export function renameTagInFilters(store: Store, tag: Tag, name: string): void {
  const isOther = ({ tagId }: Tag) => tagId !== tag.tagId;
  const wordsAt = memoize((tenantId) => {
    const tenant = store.tenants.get(tenantId);
    const known = tenant ? tagsCalled(store, tenant, tag.name) : [];
    if (!tenant || known.every(isOther)) return { old: [], new: [] };
    const namesakes = tagsCalled(store, tenant, name).filter(isOther);
    return {
      old: [...(known.some(isOther) ? [tag.name] : []), nameInFilters({ ...tag, name }, namesakes)],
      new: namesakes.map(({ tagId }) => tagId),
    };
  }, store.tenants.size);

  changeFilters(store, ({ k, v }, { tenantId }) => {
    if (k !== "$tag") return [];
    if (isSame(tag.name, v)) return wordsAt(tenantId).old;
    return isSame(name, v) ? wordsAt(tenantId).new : [];
  });
}

/** Whether a role goes by a name that no tag has yet: a tag that is called so opens its documents, or closes them. */
export function isAwaitedByRole(store: Store, tenant: Tenant, name: string): boolean {
  const isNamed = ({ tenantId, restrictor }: Role) =>
    tenantId === tenant.tenantId && tagsIn(restrictor).some((tag) => isSame(name, tag));
  return !tagsCalled(store, tenant, name).length && store.roles.find(isNamed) !== undefined;
}

/** The filter that somebody has written, with the present names of tags that are known there by an earlier one. */
export function withPresentNames(store: Store, tenant: Tenant, item: Filtered): Restrictor | undefined {
  return withOtherValues(item, ({ k, v: meant }) => {
    if (k !== "$tag") return [];
    if (store.tags.get(String(meant)) || tagsCalled(store, tenant, meant).length) return [];
    const earlier = store.tags.where(({ formerNames = [] }) =>
      formerNames.some((each) => isSame(each, meant)),
    );
    return knownTags(store, tenant, earlier).map((tag) =>
      nameInFilters(
        tag,
        tagsCalled(store, tenant, tag.name).filter((other) => other !== tag),
      ),
    );
  });
}

/** Ends a value in a filter's text, or stands for another one: a field's, or a day. */
const SPECIAL = /["\r\n]|^\{.+\}$|^NOW\(/i;

/** The name, if it is the tag's alone and means nothing else in a filter. */
function nameInFilters({ tagId, name }: Tag, namesakes: Tag[]): string {
  return namesakes.length || SPECIAL.test(name) ? tagId : name;
}

function tagsCalled(store: Store, tenant: Tenant, name: unknown): Tag[] {
  return knownTags(
    store,
    tenant,
    store.tags.where((tag) => isSame(tag.name, name)),
  );
}

/** Those of the tags that are a company's own, or that it knows from a partner's templates or documents. */
function knownTags(store: Store, tenant: Tenant, tags: Tag[]): Tag[] {
  const partnerships = partnershipsOf(store, tenant.tenantId);
  const foreign = tags.filter(({ tenantId }) => partnerships.has(tenantId));
  const known = new Set([
    ...(foreign.some(({ syncInject }) => syncInject) ? sharedTags(store, tenant) : []).map(
      ({ tagId }) => tagId,
    ),
    ...store.forms.tagsAt(tenant.tenantId, foreign),
  ]);
  return tags.filter(({ tagId, tenantId }) => tenantId === tenant.tenantId || known.has(tagId));
}
