import { groupBy } from "../../src/base/values/groupBy.ts";
import { isEmpty } from "../../src/base/values/isEmpty.ts";
import { Caller } from "../session/Caller.ts";
import { tenantsOf } from "../session/profileOf.ts";
import type { Store } from "../store/openStore.ts";
import { authorizedTags } from "../templates/authorizedTags.ts";
import { restrictionForAll } from "../templates/restrictionFor.ts";
import type { Template } from "../templates/Template.ts";
import type { Form, FormContent } from "./Form.ts";
import type { FormAccess } from "./FormAccess.ts";
import { fieldsOfMarkers, markersOf } from "./locationOf.ts";
import { RestrictedValues } from "./RestrictedValues.ts";

/** What a reader doesn't see in a document, and in another one that is made of it. */
export type Sight = readonly [there: RestrictedValues, here: RestrictedValues];

/** Whether a value would be seen by somebody from whom it is hidden where it comes from. */
export function comesToLight(sights: readonly Sight[], key: string, newKey = ""): boolean {
  return sights.some(([there, here]) => there.isOutOfSight(key) && !here.isOutOfSight(newKey));
}

/**
 * Tells whether a value would be seen in a new document by somebody from whom it is hidden where it comes from: by its maker,
 * whatever tags they can set there, or by the partners that get it.
 * @param heirs further companies that will have it
 */
export function revealing(
  access: FormAccess,
  origins: readonly Form[],
  made: Pick<FormContent, "templateId" | "tags">,
  partnerIds: readonly string[],
  heirs: readonly string[] = [],
): (key: string, newKey?: string) => boolean {
  const { store, caller } = access;
  const { templateId, tags } = made;
  const here = access.restrictionUnder(templateId, tags);
  const isOther = origins.some(({ content }) => content.templateId !== templateId);
  const free = isOther ? authorizedTags(store, caller, templateId).map(({ tagId }) => tagId) : [];
  const states = isOther ? [tags, [], [...tags, ...free]] : [tags];
  const sights = [
    ...origins.flatMap((origin) =>
      states.map((set): Sight => [access.restrictionOf(origin), access.restrictionUnder(templateId, set)]),
    ),
    ...sightsAt(store, [...new Set([...partnerIds, ...heirs])], origins, made),
  ];
  const givenAway = partnerIds
    .map((partnerId) => sightOfGiver(store, here, partnerId, made))
    .filter((sight) => sight !== undefined);
  return (key, newKey) =>
    newKey !== undefined && (comesToLight(sights, key, newKey) || comesToLight(givenAway, newKey, newKey));
}

/** The sights of all users of some companies, each once. */
export function sightsAt(
  store: Store,
  companies: readonly string[],
  origins: readonly Form[],
  { templateId, tags }: Pick<FormContent, "templateId" | "tags">,
): Sight[] {
  const [source, target] = [origins[0].content.templateId, templateId].map((id) => store.templates.get(id));
  if (!source || !companies.length || !isRestricted(source)) return [];
  const readers = store.users
    .where(({ del }) => !del)
    .flatMap((user) => tenantsOf(user, store).map((tenant) => Caller.of(store, user, tenant)))
    .filter(({ tenantId }) => companies.includes(tenantId));
  const sights = readers.flatMap((reader) => {
    const here = RestrictedValues.for(target, reader, tags);
    return origins.map(({ content }) => [RestrictedValues.for(source, reader, content.tags), here] as const);
  });
  return [...groupBy(sights, ([there]) => there).values()].flatMap((alike) => [
    ...new Map(alike.map((sight) => [sight[1], sight])).values(),
  ]);
}

/**
 * What the caller doesn't see in a document, and a partner would: nobody hands out more than he sees himself. Whose template
 * it is may have all of it.
 */
export function sightOfGiver(
  store: Store,
  hidden: RestrictedValues,
  partnerId: string,
  { templateId, tags }: Pick<FormContent, "templateId" | "tags">,
): Sight | undefined {
  const [template, partner] = [store.templates.get(templateId), store.tenants.get(partnerId)];
  if (!template || !partner || template.tenantId === partnerId) return undefined;
  return [hidden, RestrictedValues.of(template, restrictionForAll(template, partner, tags))];
}

/** The data keys under which a document holds anything. */
export function filledKeys(content: FormContent): string[] {
  return [
    ...content.data.filter(({ v }) => !isEmpty(v)).map(({ k }) => k),
    ...content.files.map(({ key }) => key),
    ...fieldsOfMarkers(markersOf(content)),
  ];
}

function isRestricted({ accessRestriction, syncSettings, formerSyncSettings = [] }: Template): boolean {
  const settings = [{ accessRestriction }, ...syncSettings, ...formerSyncSettings];
  return settings.some((setting) => setting.accessRestriction);
}
