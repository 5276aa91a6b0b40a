import { shownContents } from "../../src/base/calculation/shownContents.ts";
import { withRowsCounted } from "../../src/base/calculation/withRowsCounted.ts";
import { isInRow, partOf } from "../../src/base/entries/dataKeys.ts";
import { firstByKey, firstContents } from "../../src/base/entries/firstContents.ts";
import {
  namedPath,
  nameOfPlace,
  placedPath,
  type RowNames,
  renameRows,
  withShownAgain,
} from "../../src/base/entries/rowNames.ts";
import { isIn } from "../../src/base/templates/fieldOf.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { isSameData } from "../../src/base/values/isSameData.ts";
import { Refusal } from "../base/Refusal.ts";
import { RowSchema, type Values } from "../contents/DocumentRows.ts";
import { derivedIn, joinContents } from "../contents/joinContents.ts";
import { Making } from "../contents/Making.ts";
import { type KnownPlaces, mergeForms } from "../contents/mergeForms.ts";
import { chartSettings, derivedKeys } from "../contents/refreshDerived.ts";
import { refreshJoined } from "../contents/refreshJoined.ts";
import { withOwnSamples } from "../contents/samplesApart.ts";
import { without } from "../contents/without.ts";
import type { Descent, Standing } from "../records/Descent.ts";
import type { Form } from "../records/Form.ts";
import type { FormContent } from "../records/FormContent.ts";
import type { MergeRelation, Template } from "../records/Template.ts";
import { companiesOf } from "../store/FormTable.ts";
import { type Given, givenContent, packGiven } from "../store/Given.ts";
import { copyWith } from "../store/LongMembers.ts";
import type { Store } from "../store/openStore.ts";
import { cutOffFrom } from "../store/partnerNotes.ts";
import { noRelation, relationOf } from "../templates/relationOf.ts";
import { countedIn } from "./attachmentsOf.ts";
import type { FormAccess } from "./FormAccess.ts";
import { comesToLight, filledKeys, type Sight, sightsAt } from "./Sight.ts";

/** How a document was made from others that have changed since it has followed them. */
export function changedDescents({ descents, formVersions }: Store, formId: string): Descent[] {
  const hasChanged = (originId: string, upTo: string) =>
    (formVersions.lastOrder<string>("form", originId) ?? "") > upTo;
  return descents
    .by("form", formId)
    .filter(
      ({ originIds, present: { upTo, held } }) =>
        held?.length || originIds.some((id) => hasChanged(id, upTo)),
    );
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
  before: Values,
  { content, attachments }: Pick<Form, "content" | "attachments">,
  template: Template,
): FormContent {
  const present = { ...content, locationMarkers: own.locationMarkers };
  const joined = joinContents({ own, before, present }, template, { bringsBack: false }).content;
  const refreshed = refreshJoined(joined, { own, present }, template, attachments);
  if (refreshed !== joined) return refreshed;
  // Equal rows can be others by now, which go on to change.
  const { rowNames } = joined;
  return isSameData(rowNames, own.rowNames) ? own : copyWith(own, { rowNames });
}

/** What a document takes over from its origins. */
export interface ChangesFromOrigins {
  /** By the relationships that it has followed: how it goes on, and what the server has put into it by now. */
  followed: Record<string, { standing: Omit<Standing, "upTo">; given: string } | undefined>;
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
    const { standing, target, before, present } = change;
    changes.followed[descent.relationshipId] = { standing, given: packGiven(present) };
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
  const { upTo, held, pluck } = present;
  const there = originIds.flatMap((formId) => store.forms.get(formId) ?? []);
  if (!there.length || !there.every((origin) => isOpenTo(store, form.tenantId, origin))) return undefined;
  const origins = originIds.map((formId) => stateOf(store, formId));
  const earlier = originIds.map((formId) => stateOf(store, formId, upTo));

  const target = store.templates.get(form.content.templateId);
  const source = store.templates.get(there[0].content.templateId);
  const lasting = source?.tenantId === form.tenantId ? lastingRelation(source, targetId) : undefined;
  if (!target || !source || !lasting) return undefined;
  const kept = givenContent(store, relationshipId);
  const relation = { ...lasting, rules: kept?.rules ?? lasting.rules };

  const counted = origins.filter((origin) => origin !== undefined);
  const sights = sightsAt(store, companiesOf(form), counted, form.content);
  const namesIn = (origin?: Origin) => withShownAgain(origin?.content.rowNames, source.repeaters);
  // Earlier servers have noted its place.
  const row = pluck && namedPath(namesIn(earlier[0]), pluck);
  const merge = (forms: (Origin | undefined)[], limits: Limits) => {
    const path = row && placedPath(namesIn(forms[0]), row);
    // It is gone, or the relation goes by other rows now.
    if (row && !path) return undefined;
    if (relation.pluckKey && relation.pluckKey !== partOf(path ?? "")) return undefined;
    return mergeAgain(forms, new Making(source, target, relation, { pluck: path }), form, limits);
  };
  const placed = kept?.samples && withOwnSamples(kept.samples, form.content, new RowSchema(target));
  const before = merge(earlier, { sights, known: { ...kept, samples: placed }, held });
  const after = before && merge(origins, { sights, known: before });
  if (!after || JSON.stringify(before) === JSON.stringify(after)) return undefined;
  // Earlier servers went by the row's place, where another one can stand by now.
  if (row && !kept && !holds(form.content, before)) return undefined;
  const { unnamed = before.rowNames ?? {} } = present;
  const named = namedAfterPlaces(unnamed);
  // An earlier server hasn't kept what it has put into a document. Its results are its own from then on.
  const given = named(kept ? without(kept, derivedIn(target)) : copyWith(form.content, { ...before }));
  const sides = { own: given, before: named(before), present: named(after) };
  const { content } = joinContents(sides, target, { bringsBack: false, isForeign: () => true });
  const { groups, samples } = after;
  const whole = (sights.length && merge(origins, { sights: [], known: before })) || after;
  const [all, seen] = [whole, after].map((each) => new Set(filledKeys(each).map(removeKeyIndices)));
  return {
    standing: { pluck: row, unnamed, held: [...all].filter((field) => !seen.has(field)) },
    target,
    before: withSamplesCounted(given, before, target),
    present: {
      ...withSamplesCounted(content, after, target),
      groups,
      samples,
      rules: relation.rules,
    },
  };
}

/** With the numbers of samples that follow from what was put into a document: nobody has chosen them, unless they were taken over. */
function withSamplesCounted(given: FormContent, taken: Values, target: Template): FormContent {
  const isSetting = chartSettings(target);
  const keys = new Set(taken.data.map(({ k }) => k));
  const data = given.data.filter(({ k }) => keys.has(k) || !isSetting(removeKeyIndices(k)));
  return { ...given, data: withRowsCounted({ ...given, data }, target) };
}

/** What others take over from a document. */
interface Origin extends Pick<Form, "content" | "attachments"> {
  isDeleted: boolean;
}

/** An origin as it is, or was at some time; a deleted one as it was last. */
function stateOf({ forms, formVersions }: Store, formId: string, upTo?: string): Origin | undefined {
  const { content, attachments = [] }: Partial<Form> = forms.get(formId) ?? {};
  const state = upTo || !content ? formVersions.last("form", formId, { upTo })?.content : content;
  return state && { content: state, attachments, isDeleted: !content };
}

/** What takes the place of documents, with all that has come into them from their own origins since it was made from them. */
export function withLateNews(
  store: Store,
  content: FormContent,
  succession: { replaces(formId: string): boolean },
  given: Given,
): FormContent {
  const { replaceFormIds = [], sortDate } = content;
  const since = new Date(Date.parse(sortDate) || 0).toISOString();
  const news = replaceFormIds.map((formId) => {
    const before = stateOf(store, formId, since);
    return { before, present: succession.replaces(formId) ? stateOf(store, formId) : before };
  });
  const isSame = ({ before, present }: (typeof news)[number]) =>
    before === present ||
    (before && present && store.forms.longData.hasSameFields(before.content, present.content));
  if (news.every(isSame)) return content;

  const [source, target] = [news[0].present, { content }].map(
    (form) => form && store.templates.get(form.content.templateId),
  );
  if (!source || !target) return content;
  const relation = { ...noRelation, ...given.fieldMap, rules: given.rules ?? [] };
  const making = new Making(source, target, relation, { takesPlace: true });
  const merge = (forms: (Origin | undefined)[]) =>
    mergeAgain(forms, making, { content }, { sights: [], known: given });
  const [before, present] = [merge(news.map((each) => each.before)), merge(news.map((each) => each.present))];
  return withFollowed(content, before, { content: { ...content, ...present }, attachments: [] }, target);
}

interface Limits {
  sights: Sight[];
  known: KnownPlaces;
  /** The fields that the document hasn't got from these states: see `Standing`. */
  held?: string[];
}

/** What others give to a document that was made from them, with what its readers may see of it by now. */
function mergeAgain(
  origins: (Origin | undefined)[],
  making: Making,
  { content }: Pick<Form, "content">,
  { sights, known, held }: Limits,
) {
  const isDerived = derivedKeys(making.target);
  const lacking = new Set(held);
  const staysBehind = (key: string) => {
    const targetKey = making.mapKey(key) ?? "";
    const field = removeKeyIndices(targetKey);
    return isDerived(field) || isIn(lacking, field) || comesToLight(sights, key, targetKey);
  };
  // Earlier servers, which didn't note where samples stand, have taken over what rules hide, too.
  const keepsHidden = making.takesPlace || !known.samples;
  const contents = shownContents(origins, { ...making, keepsHidden }, content);
  // The rows of a deleted one still stand there, and sums count it. Single values are those of the others now.
  const isCounted = (key: string) => isInRow(key) || making.isMadeOfAll(making.mapKey(key) ?? "");
  const sources = contents.map((each, place) => {
    const isLeftOut = (key: string) => origins[place]?.isDeleted === true && !isCounted(key);
    return each && without(firstContents(each), (key) => staysBehind(key) || isLeftOut(key));
  });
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
function lastingRelation(template: Template, targetId: string | undefined): MergeRelation | undefined {
  const relation = relationOf(template, targetId);
  if (!relation?.action) return undefined;
  if (relation.updateAllKeys) return relation;
  const map = relation.map.filter(({ update }) => update);
  return map.length ? { ...relation, map, mapAllKeys: false } : undefined;
}
