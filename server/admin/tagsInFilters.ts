import { memoize } from "../../src/base/values/memoize.ts";
import { isSame } from "../forms/meetsConditions.ts";
import type { Collection } from "../store/Collection.ts";
import type { Store } from "../store/openStore.ts";
import { partnershipsOf } from "../store/partnerNotes.ts";
import type { Condition, Owned, Restrictor, Tag, Tenant } from "../store/records.ts";
import { withGroups } from "../templates/movedConditions.ts";
import { updateCopies } from "./handedOn.ts";
import { sharedTags } from "./sharedTags.ts";

type Filtered = Owned & { restrictor?: Restrictor };

/**
 * Filters call tags by their names. Before a tag gets another one, those of its company and of the partners that know it
 * are changed to go on meaning the same tags: by their ids, where several will share the new name.
 */
export function renameInFilters(store: Store, tag: Tag, name: string): void {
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

  /** Roles that partners have handed on follow their originals. */
  const follow = <T extends Filtered>(items: Collection<T>): T[] =>
    items
      .where(({ syncInjectOriginId }) => !syncInjectOriginId)
      .flatMap((item) => {
        const restrictor = withOtherNames(item, (meant) => {
          if (isSame(tag.name, meant)) return wordsAt(item.tenantId).old;
          return isSame(name, meant) ? wordsAt(item.tenantId).new : [];
        });
        return restrictor === item.restrictor ? [] : items.put({ ...item, restrictor });
      });
  follow(store.workflows);
  for (const role of follow(store.roles)) updateCopies(store, role);
}

/** The filter that somebody has written, with the present names of tags that are known there by an earlier one. */
export function withPresentNames(store: Store, tenant: Tenant, item: Filtered): Restrictor | undefined {
  return withOtherNames(item, (meant) => {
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

/** The filter with other names in the place of a tag's, where there are any; the very same one where there are none. */
function withOtherNames(item: Filtered, inPlaceOf: (name: unknown) => string[]): Restrictor | undefined {
  const othersFor = ({ k, v }: Condition) => (k === "$tag" ? inPlaceOf(v) : []);
  const isOther = item.restrictor?.segments?.some(({ data }) => data.some((each) => othersFor(each).length));
  if (!isOther) return item.restrictor;
  return withGroups(item, (group) =>
    combinations(
      group.map((condition) => {
        const names = othersFor(condition);
        const said = names.length ? names.map((v) => ({ ...condition, v })) : [condition];
        // "Neither of these tags" is one group of conditions, "any of these tags" a group for each.
        return condition.negate ? [said] : said.map((each) => [each]);
      }),
    ),
  );
}

/** All groups that have one of the choices from each place. They may be endless, so they are made one by one. */
function* combinations([choices, ...others]: Condition[][][]): Generator<Condition[]> {
  if (!choices) return yield [];
  for (const choice of choices) for (const rest of combinations(others)) yield [...choice, ...rest];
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
