import { setImmediate } from "node:timers/promises";
import { shownContents } from "../../src/base/calculation/shownContents.ts";
import { partOf } from "../../src/base/entries/dataKeys.ts";
import { firstByKey, firstContents } from "../../src/base/entries/firstContents.ts";
import {
  namedPath,
  nameOfPlace,
  placedPath,
  type RowNames,
  renameRows,
  withShownAgain,
} from "../../src/base/entries/rowNames.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { isSameData } from "../../src/base/values/isSameData.ts";
import { Refusal } from "../base/Refusal.ts";
import type { Values } from "../contents/DocumentRows.ts";
import { changedFields, joinContents } from "../contents/joinContents.ts";
import { Making } from "../contents/Making.ts";
import { type KnownPlaces, mergeForms } from "../contents/mergeForms.ts";
import { derivedKeys, refreshDerived } from "../contents/refreshDerived.ts";
import { without } from "../contents/without.ts";
import { withDefaults } from "../http/withDefaults.ts";
import type { Descent, OriginChange, Standing } from "../records/Descent.ts";
import type { Form } from "../records/Form.ts";
import type { FormContent } from "../records/FormContent.ts";
import type { MergeRelation, Template } from "../records/Template.ts";
import { Caller } from "../session/Caller.ts";
import { companiesOf } from "../store/FormTable.ts";
import { transactAnew } from "../store/findAside.ts";
import { copyWith } from "../store/LongMembers.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import { cutOffFrom } from "../store/partnerNotes.ts";
import { noRelation } from "../templates/noRelation.ts";
import { askThread, MOST_HERE } from "./askThread.ts";
import { countedIn } from "./attachmentsOf.ts";
import { FormAccess } from "./FormAccess.ts";
import { FormWriter } from "./FormWriter.ts";
import { comesToLight, type Sight, sightsAt } from "./Sight.ts";
import { attachmentsIn } from "./sentAttachments.ts";
import { givenContent, packGiven, standingOf } from "./tieToOrigins.ts";

/** So many short ones follow before the answer: whoever has sent the change sees them changed. */
const MOST_AT_ONCE = 5;

/**
 * Takes a changed document's values over into those that were made from it, as far as their relation says so, and from
 * these on into others.
 */
export function updateFollowers(writer: FormWriter, { formId }: Form): void {
  follow(writer, noteChange(writer, formId), MOST_AT_ONCE);
}

/** Goes on where a stop of the server has kept documents from following others. */
export function resumeFollowing(store: Store): void {
  for (const change of store.originChanges.all()) {
    const [user, tenant] = [store.users.get(change.userId), store.tenants.get(change.tenantId)];
    if (user && tenant)
      follow(new FormWriter(new FormAccess(store, Caller.of(store, user, tenant))), [change], 0);
    else store.originChanges.remove(change.changeId);
  }
}

function follow(writer: FormWriter, changes: OriginChange[], mostAtOnce: number): void {
  const { store } = writer.access;
  const waiting = followersOf(store, changes);
  const update = (followerId: string) => {
    const follower = store.forms.get(followerId);
    if (follower && takeOver(writer, follower) !== follower) changes.push(...noteChange(writer, followerId));
  };
  let next = waiting.next();
  for (let count = 0; count < mostAtOnce && !next.done && !isLong(store, next.value); count++) {
    update(next.value);
    next = waiting.next(true);
  }
  if (next.done) return;
  const updateAside = async (followerId: string) => {
    try {
      await transactAnew(store, () => update(followerId));
      return true;
    } catch (error) {
      console.error(`${followerId} couldn't follow its origins:`, error);
      return false;
    }
  };
  store.afterCommit(async () => {
    while (!next.done) {
      const hasFollowed = await updateAside(next.value);
      await setImmediate(); // others have their turn
      next = await store.transaction(() => waiting.next(hasFollowed));
    }
  });
}

/**
 * The documents that follow the changed ones, and those that are added to these meanwhile. Expects to be told whether each has
 * followed: a change that one couldn't take over stays noted for the next start.
 */
function* followersOf(store: Store, changes: readonly OriginChange[]): Generator<string, void, boolean> {
  const seen = new Set<string>(); // documents can follow in a circle
  for (const { changeId, formId } of changes) {
    let haveFollowed = true;
    for (const descent of store.descents.each("origin", formId)) {
      if (descent.formId && !seen.has(descent.relationshipId))
        haveFollowed = (yield descent.formId) && haveFollowed;
      seen.add(descent.relationshipId);
    }
    if (haveFollowed) store.originChanges.remove(changeId);
  }
}

function noteChange({ access: { store, caller } }: FormWriter, formId: string): OriginChange[] {
  if (!store.descents.hasAny("origin", formId)) return [];
  const { userId, tenantId } = caller;
  return [store.originChanges.put({ changeId: newId(), formId, userId, tenantId })];
}

/**
 * Takes over what has changed in a document's origins. One that a tag locks, or that a partner has to edit, waits until it
 * is free. Whoever else has it open loses nothing: `withFollowed` tells their changes from what they got. A long document
 * follows after the answer.
 */
export function catchUp(writer: FormWriter, form: Form): Form {
  const { store } = writer.access;
  if (!isLong(store, form.formId)) return takeOver(writer, form);
  const originIds = new Set(changedDescents(store, form.formId).flatMap((descent) => descent.originIds));
  follow(
    writer,
    [...originIds].flatMap((originId) => noteChange(writer, originId)),
    0,
  );
  return form;
}

/** Whether a document, with those that it was made from, is put together by a thread. */
function isLong({ forms, descents }: Store, formId: string): boolean {
  const originIds = descents.by("form", formId).flatMap((descent) => descent.originIds);
  return originIds.length > 0 && forms.lengthOf([formId, ...originIds]) > MOST_HERE;
}

function takeOver(writer: FormWriter, form: Form): Form {
  const { access } = writer;
  const { store } = access;
  const { formId } = form;
  const changed = changedDescents(store, formId);
  if (!changed.length || isAtPartner(form) || access.isLockedByTag(form)) return form;
  const readIds = [formId, ...changed.flatMap(({ originIds }) => originIds)];
  const json = isLong(store, formId)
    ? askThread(access, "follow", formId, readIds)
    : access.caller.byOwnClock(() => changesFromOrigins(access, formId));
  const { followed, news }: ChangesFromOrigins = JSON.parse(json);
  for (const descent of changed) {
    const { relationshipId, originIds } = descent;
    const change = followed[relationshipId];
    if (!change) continue;
    store.descents.change(descent, { present: standingOf(store, originIds, change.rows) });
    store.given.put({ relationshipId, packed: change.given });
  }
  if (!news) return form;
  const content = copyWith(form.content, news.values);
  return writer.follow(form, content, attachmentsIn(content, form, store), news.editorId);
}

/** How a document was made from others that have changed since it has followed them. */
function changedDescents({ descents, formVersions }: Store, formId: string): Descent[] {
  const hasChanged = (originId: string, upTo: string) =>
    (formVersions.lastOrder<string>("form", originId) ?? "") > upTo;
  return descents
    .by("form", formId)
    .filter(({ originIds, present }) => originIds.some((id) => hasChanged(id, present.upTo)));
}

function isAtPartner({ tenantId, link }: Form): boolean {
  return link !== undefined && link.holderId !== tenantId;
}

/** Who has changed a document's origins last. */
function lastEditorOf(store: Store, { formId }: Form): string {
  const versions = store.descents
    .by("form", formId)
    .flatMap(({ originIds }) => originIds.flatMap((id) => store.formVersions.last("form", id) ?? []));
  return versions.reduce((one, other) => (one.timestamp > other.timestamp ? one : other)).userId;
}

/**
 * A document's own content with what has come into it from its origins. What has been changed in it stays, and rows that were
 * removed there don't come back.
 * @param before what the own content was made from
 */
export function withFollowed(
  own: FormContent,
  before: FormContent,
  { content, attachments }: Pick<Form, "content" | "attachments">,
  template: Template,
): FormContent {
  const present = { ...content, locationMarkers: own.locationMarkers };
  const joined = joinContents({ own, before, present }, template, { bringsBack: false }).content;
  const changed = changedFields(own, joined, template);
  if (changed.length) return refreshDerived(joined, changed, template, attachments);
  // Equal rows can be others by now, which go on to change.
  const { rowNames } = joined;
  return isSameData(rowNames, own.rowNames) ? own : copyWith(own, { rowNames });
}

/** What a document takes over from its origins. */
interface ChangesFromOrigins {
  /** By the relationships that it has followed: how it goes on, and what the server has put into it by now. */
  followed: Record<string, { rows: Omit<Standing, "upTo">; given: string } | undefined>;
  /** Nothing where it has all of it, or something else of its own. */
  news?: {
    values: Pick<FormContent, "data" | "files" | "rowNames" | "title">;
    /** Who has changed the origins last. */
    editorId: string;
  };
}

/** The same as JSON, as threads answer the quickest. */
export function changesFromOrigins(access: FormAccess, formId: string): string {
  const { store } = access;
  const form = store.forms.get(formId);
  if (!form) throw new Refusal(404);
  const changes: ChangesFromOrigins = { followed: {} };
  let { content } = form;
  for (const descent of changedDescents(store, formId)) {
    const change = originChanges(store, form, descent);
    if (!change) continue;
    const { rows, target, before, present } = change;
    changes.followed[descent.relationshipId] = { rows, given: packGiven(present) };
    const attachments = countedIn(form, access);
    content = withFollowed(content, before, { content: present, attachments }, target);
  }
  if (content !== form.content) {
    const { data, files, rowNames, title } = content;
    changes.news = { values: { data, files, rowNames, title }, editorId: lastEditorOf(store, form) };
  }
  return JSON.stringify(changes);
}

/** What the server has put into a document, and what that is by now; nothing where its origins have changed nothing of it. */
function originChanges(store: Store, form: Form, { relationshipId, originIds, targetId, present }: Descent) {
  const { upTo, pluck } = present;
  const origins = originIds.map((formId) => store.forms.get(formId));
  const there = origins.filter((origin) => origin !== undefined);
  if (!there.length || !there.every((origin) => isOpenTo(store, form.tenantId, origin))) return undefined;
  const earlier = origins.map((origin) => {
    const version = origin && store.formVersions.last("form", origin.formId, { upTo });
    return version && { ...origin, content: version.content };
  });

  const target = store.templates.get(form.content.templateId);
  const source = store.templates.get(there[0].content.templateId);
  const lasting = source?.tenantId === form.tenantId ? lastingRelation(source, targetId) : undefined;
  if (!target || !source || !lasting) return undefined;
  const kept = givenContent(store, relationshipId);
  const relation = { ...lasting, rules: kept?.rules ?? lasting.rules };

  const sights = sightsAt(store, companiesOf(form), there, form.content);
  const namesIn = (origin?: Form) => withShownAgain(origin?.content.rowNames, source.repeaters);
  // Earlier servers have noted its place.
  const row = pluck && namedPath(namesIn(earlier[0]), pluck);
  const merge = (forms: (Form | undefined)[], known: KnownPlaces) => {
    const path = row && placedPath(namesIn(forms[0]), row);
    // It is gone, or the relation goes by other rows now.
    if (row && !path) return undefined;
    if (relation.pluckKey && relation.pluckKey !== partOf(path ?? "")) return undefined;
    return mergeAgain(forms, new Making(source, target, relation, { pluck: path }), form, { sights, known });
  };
  const before = merge(earlier, kept ?? {});
  const after = before && merge(origins, before);
  if (!after || JSON.stringify(before) === JSON.stringify(after)) return undefined;
  // Earlier servers went by the row's place, where another one can stand by now.
  if (row && !kept && !holds(form.content, before)) return undefined;
  const { unnamed = before.rowNames ?? {} } = present;
  const named = namedAfterPlaces(unnamed);
  // An earlier server hasn't kept what it has put into a document.
  const given = named(kept ?? copyWith(form.content, { ...before }));
  const sides = { own: given, before: named(before), present: named(after) };
  const { content } = joinContents(sides, target, { bringsBack: false, isForeign: () => true });
  const { groups, samples } = after;
  const rows = { pluck: row, unnamed };
  return { rows, target, before: given, present: { ...content, groups, samples, rules: relation.rules } };
}

/** What others give to a document that was made from them, with what its readers may see of it by now. */
function mergeAgain(
  origins: (Form | undefined)[],
  making: Making,
  { content }: Form,
  { sights, known }: { sights: Sight[]; known: KnownPlaces },
) {
  const isDerived = derivedKeys(making.target);
  const staysBehind = (key: string) => {
    const targetKey = making.mapKey(key) ?? "";
    return comesToLight(sights, key, targetKey) || isDerived(removeKeyIndices(targetKey));
  };
  // Earlier servers, which didn't note where samples stand, have taken over what rules hide, too.
  const keepsHidden = !known.samples;
  const contents = shownContents(origins, { ...making, keepsHidden }, content);
  const sources = contents.map((each) => each && without(firstContents(each), staysBehind));
  return mergeForms(sources, making, known);
}

/** Calls rows as a document does that has some after their places. */
function namedAfterPlaces(unnamed: RowNames) {
  const places = Object.entries(unnamed).flatMap(([part, rows]) =>
    rows.map((name, place) => [`${part}.${name}`, nameOfPlace(place)] as const),
  );
  // Where no list is given, each place would have a row.
  const noRows = Object.fromEntries(Object.keys(unnamed).map((part) => [part, []]));
  return <T extends Values>(values: T): T => {
    return { ...values, rowNames: renameRows({ ...noRows, ...values.rowNames }, new Map(places)) };
  };
}

/** Whether a document has values as others have them, as far as it has them. */
function holds({ data }: FormContent, others: Pick<FormContent, "data">): boolean {
  const values = firstByKey(data);
  return others.data.every(({ k, v }) => !values.has(k) || isSameData(values.get(k), v));
}

/** Whether a company may see a document. */
function isOpenTo(store: Store, tenantId: string, form: Form): boolean {
  return companiesOf(form).includes(tenantId) && !cutOffFrom(store, tenantId).includes(form.tenantId);
}

/** What of a relation goes on when a document has been made; nothing when it is switched off. */
function lastingRelation(
  { mergeTemplates, mergeSettings }: Template,
  targetId: string | undefined,
): MergeRelation | undefined {
  const stored = targetId ? mergeTemplates.find((each) => each.targetId === targetId) : mergeSettings;
  if (!stored?.action) return undefined;
  const relation = { ...withDefaults(stored, noRelation), action: stored.action };
  if (relation.updateAllKeys) return relation;
  const map = relation.map.filter(({ update }) => update);
  return map.length ? { ...relation, map, mapAllKeys: false } : undefined;
}
