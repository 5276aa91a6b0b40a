import { groupBy } from "../../src/base/values/groupBy.ts";
import { isEmpty } from "../../src/base/values/isEmpty.ts";
import { fieldsOfMarkers, markersOf } from "../contents/locationOf.ts";
import type { Form } from "../records/Form.ts";
import type { FormContent } from "../records/FormContent.ts";
import type { AccessRestriction, Template } from "../records/Template.ts";
import { Caller } from "../session/Caller.ts";
import { tenantsOf } from "../session/profileOf.ts";
import type { Store } from "../store/openStore.ts";
import { RestrictedValues } from "../store/RestrictedValues.ts";
import { canBeLifted, restrictionFor, restrictionForAll, restrictionsOf } from "../store/restrictionFor.ts";
import { tagSetters } from "../templates/authorizedTags.ts";
import { sharedTags } from "../templates/sharedTags.ts";
import type { FormAccess } from "./FormAccess.ts";

type Made = Pick<FormContent, "templateId" | "tags">;

/** What a reader doesn't see in a document, and in another one that is made of it. */
export type Sight = readonly [there: RestrictedValues, here: RestrictedValues];

/**
 * Whether a value would be seen by somebody from whom it is hidden where it comes from, or would reach their device, which
 * works out what follows from it.
 */
export function comesToLight(sights: readonly Sight[], key: string, newKey = ""): boolean {
  return sights.some(
    ([there, here]) =>
      (there.isOutOfSight(key) && !here.isOutOfSight(newKey)) ||
      (there.isWithheld(key) && !here.isWithheld(newKey)),
  );
}

/**
 * Tells whether a value would be seen in a new document by somebody from whom it is hidden where it comes from: by its maker or
 * by the partners that get it.
 * @param heirs further companies that will have it
 */
export function revealing(
  access: FormAccess,
  origins: readonly Pick<Form, "content">[],
  made: Made,
  partnerIds: readonly string[],
  heirs: readonly string[] = [],
): (key: string, newKey?: string) => boolean {
  const { store, caller } = access;
  const sights = [
    ...sightsOf(store, caller, origins, made),
    ...sightsAt(store, [...new Set([...partnerIds, ...heirs])], origins, made),
  ];
  const givenAway = partnerIds.flatMap((partnerId) => sightsOfGiver(access, partnerId, made));
  return (key, newKey) =>
    newKey !== undefined && (comesToLight(sights, key, newKey) || comesToLight(givenAway, newKey, newKey));
}

/** The sights of all users of some companies, each once. */
export function sightsAt(
  store: Store,
  companies: readonly string[],
  origins: readonly Pick<Form, "content">[],
  made: Made,
): Sight[] {
  const source = store.templates.get(origins[0].content.templateId);
  if (!source || !companies.length || !restrictionsOf(source).length) return [];
  const readers = store.users
    .where(({ del }) => !del)
    .flatMap((user) => tenantsOf(user, store).map((tenant) => Caller.of(store, user, tenant)))
    .filter(({ tenantId }) => companies.includes(tenantId));
  const mayTag = tagSetters(store);
  const sights = readers.flatMap((reader) => sightsOf(store, reader, origins, made, mayTag));
  return [...groupBy(sights, ([there]) => there).values()].flatMap((alike) => [
    ...new Map(alike.map((sight) => [sight[1], sight])).values(),
  ]);
}

/**
 * What the caller doesn't see in a document, and a partner would: nobody hands out more than he sees himself. Whose template
 * it is may have all of it.
 * @param before the document as the caller has it, with tags that may go when the partner gets it
 */
export function sightsOfGiver(
  { store, caller }: FormAccess,
  partnerId: string,
  { templateId, tags }: Made,
  before: Made = { templateId, tags },
): Sight[] {
  const [template, partner] = [store.templates.get(templateId), store.tenants.get(partnerId)];
  if (!template || !partner || template.tenantId === partnerId) return [];
  const known = sharedTags(store, partner).map(({ tagId }) => tagId);
  const maySet = tagSetters(store);
  const mayTag = (tagId: string) => known.includes(tagId) || maySet(caller, tagId);
  const hidden = hiddenStates(store, caller, before, maySet);
  const hiddenThere = statesOf(template, restrictionForAll(template, partner, tags), tags, mayTag);
  return hidden.map((each, state) => [each, hiddenThere[state]]);
}

function sightsOf(
  store: Store,
  reader: Caller,
  origins: readonly Pick<Form, "content">[],
  made: Made,
  mayTag = tagSetters(store),
): Sight[] {
  const here = hiddenStates(store, reader, made, mayTag);
  return origins.flatMap(({ content }) =>
    hiddenStates(store, reader, content, mayTag).map((there, state): Sight => [there, here[state]]),
  );
}

/** What a document hides from a reader as it is, and what they can't unveil by setting or taking off tags. */
function hiddenStates(
  store: Store,
  reader: Caller,
  { templateId, tags }: Made,
  mayTag: ReturnType<typeof tagSetters>,
): RestrictedValues[] {
  const template = store.templates.get(templateId);
  const restriction = template && restrictionFor(template, reader, tags);
  return statesOf(template, restriction, tags, (tagId) => mayTag(reader, tagId));
}

function statesOf(
  template: Template | undefined,
  restriction: AccessRestriction | null | undefined,
  tags: string[],
  mayTag: (tagId: string) => boolean,
): RestrictedValues[] {
  const lasts = restriction && !canBeLifted(restriction, tags, mayTag);
  return [restriction, lasts ? restriction : null].map((each) => RestrictedValues.of(template, each));
}

/** The data keys under which a document holds anything. */
export function filledKeys(content: Pick<FormContent, "data" | "files" | "locationMarkers">): string[] {
  return [
    ...content.data.filter(({ v }) => !isEmpty(v)).map(({ k }) => k),
    ...content.files.map(({ key }) => key),
    ...fieldsOfMarkers(markersOf(content)),
  ];
}
