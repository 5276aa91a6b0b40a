import { clock } from "../../src/base/dates/clock.ts";
import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { firstByKey, firstContents } from "../../src/base/entries/firstContents.ts";
import { Const } from "../../src/base/reference/Const.ts";
import { ownerOf } from "../../src/base/templates/fieldValues.ts";
import { nameDataSets } from "../../src/base/templates/nameDataSets.ts";
import { withPresentItems } from "../../src/base/templates/withPresentItems.ts";
import { isSameData } from "../../src/base/values/isSameData.ts";
import { Refusal } from "../base/Refusal.ts";
import { filledIn } from "../contents/filledIn.ts";
import { Making } from "../contents/Making.ts";
import { mergeForms, outerPart } from "../contents/mergeForms.ts";
import { withOwnResults } from "../contents/refreshDerived.ts";
import type { Attachment, Form } from "../records/Form.ts";
import { canBeSent, type FormContent } from "../records/FormContent.ts";
import type { MergeRelation, Template } from "../records/Template.ts";
import { packGiven } from "../store/Given.ts";
import { restrictionFor } from "../store/restrictionFor.ts";
import { chooseRelation, type MergeOptions, valuesOf } from "./chooseRelation.ts";
import { markersIn, mergeFor } from "./contentsFor.ts";
import type { FormAccess } from "./FormAccess.ts";
import { Succession } from "./Succession.ts";
import { partnerAs } from "./viewTemplate.ts";

export const TOO_LONG =
  "These documents are too long to be used at once. Select fewer or shorter ones, or fewer partners.";

/** What a user wants to have made of documents. */
export interface MergeOrder extends MergeOptions {
  formIds: string[];
  defaultDataSetName?: string;
  prefillData?: DataEntry[];
  taskEventId?: string;
  /** Who gets a document each. */
  partnerIds: string[];
}

/** A new document that nobody has stored yet. */
export interface MadeForm {
  /** Its content, as the JSON that most requests only send on. */
  json: string;
  /** The same without what its user has entered for it, packed. */
  given: string;
  /** The relation that it was made by. */
  targetId?: string;
  /** It is to take the place of the others. */
  isReplacing: boolean;
  /** Whether they can give way to it. */
  givesWay: boolean;
  createAsParent: boolean;
  /** The server keeps it at once; otherwise its user finishes it first. */
  createRemote: boolean;
}

/** Makes a new document from others, as their template says. */
export function makeFromOthers(access: FormAccess, order: MergeOrder): MadeForm {
  const plan = planFor(access, order);
  const { sources, targetId, target, making, beginning, isReplacing, createAsParent, createRemote } = plan;
  const { partnerIds, prefillData = [] } = order;
  const replacing = { partnerIds, keysOf: () => making.mapKey };
  const succession = isReplacing ? new Succession(access, target.templateId, sources, replacing) : undefined;
  const readers = { partnerIds, begunWith: beginning.begunWith, succession };
  const coming = mergeFor(access, sources, making, readers);
  const { merged, givesWay } = coming;
  const place = givesWay && succession ? succession : new Succession(access, target.templateId, []);
  const tags = Object.keys(place.taggedBy);
  const restriction = access.restrictionUnder(target.templateId, tags);

  const taken = takenOver(access, plan, merged);
  // What is locked in a document stays as it is in the one that takes its place.
  const prefilled = givesWay ? prefillData.filter(({ k }) => restriction.isOpen(k)) : prefillData;
  const now = new Date(clock.now()).toISOString();
  const { files, rowNames, groups } = merged;
  const begun: FormContent = {
    ...beginning,
    templateId: target.templateId,
    title: "",
    lastChange: now,
    sortDate: now,
    replaceFormIds: isReplacing ? order.formIds : [],
    divs: dividersFor(access, sources),
    tags: [],
    data: withEntries(taken, { data: prefilled, files: [] }, making, choicesIn),
    files,
    rowNames,
    taskEventId: order.taskEventId,
  };
  const content: FormContent = {
    ...begun,
    ...resultsIn({ ...begun, attachments: place.attachmentsFor(begun, { groups }) }, plan, coming),
    locationMarkers: givesWay ? sources.flatMap((source) => markersIn(source, making.mapKey)) : undefined,
  };
  if (!canBeSent(content)) throw new Refusal(400, TOO_LONG);

  const { map, mapAllKeys, rules } = plan.relation;
  const given = packGiven({
    ...content,
    ...merged,
    data: taken,
    rules,
    fieldMap: isReplacing ? { map, mapAllKeys } : undefined,
    withheld: givesWay ? restriction.withheldKeysOf(content) : undefined,
  });
  const sent = createRemote || !givesWay ? content : restriction.conceal(content);
  if (isReplacing && !createRemote) sent.accessRestriction = restrictionFor(target, access.caller, tags);
  // Its page asks for no file that will be there all the same, and leaves results that have been typed over.
  const beside = createRemote
    ? undefined
    : {
        attachments: place.attachmentsFor(begun, { groups, isShown: true }),
        resultsAsOf: plan.original?.lastChange,
      };
  const json = JSON.stringify({ ...sent, ...beside });
  return { json, given, targetId, isReplacing, givesWay, createAsParent, createRemote };
}

type Plan = ReturnType<typeof planFor>;

/** What is to be made of which documents, and how it begins. */
function planFor(access: FormAccess, order: MergeOrder) {
  const { formIds, pluck, partnerIds } = order;
  const sources = formIds.map((formId) => access.get(formId));
  const { relation, targetId, target, action, origin } = chooseRelation(access, sources, order);
  const createAsParent = action === Const.MERGE_ACTION_CREATE_AS_PARENT;
  // Children and partners need a document that exists, so the server keeps those at once.
  const createRemote = relation.createRemote || createAsParent || partnerIds.length > 0;
  // A row's document has nothing of the other rows.
  const isReplacing = action === Const.MERGE_ACTION_REPLACE && !pluck;
  const making = new Making(origin, target, relation, { pluck, takesPlace: isReplacing });
  const isOfOneKind = origin.templateId === target.templateId;
  // What is made of one whole document of its kind goes on with the results of that.
  const original = isOfOneKind && sources.length === 1 && !pluck ? sources[0].content : undefined;
  // What takes the place of a document of its kind goes on as that was begun.
  const goesOn = isReplacing && isOfOneKind;
  const former: Partial<FormContent> = goesOn ? sources[0].content : { begunWith: target.lastChange };
  const { begunWith = "", calculated, proposedNames } = former;
  const isChild = action === Const.MERGE_ACTION_CREATE_AS_CHILD;
  const parentIds = isReplacing ? parentsOf(access, sources) : isChild ? formIds : [];
  const beginning = { begunWith, calculated, proposedNames, parentIds };
  const kind = { isReplacing, goesOn, createAsParent, createRemote };
  return { order, sources, original, relation, targetId, target, making, beginning, ...kind };
}

/** What takes the place of documents stands below the same ones as they, also where these have to stay. */
function parentsOf(access: FormAccess, forms: Form[]): string[] {
  const parentIds = new Set(forms.flatMap(({ content }) => content.parentIds));
  for (const { formId } of forms) parentIds.delete(formId);
  return access.withoutWithheld([...parentIds]);
}

/** What the new document holds before its user has entered anything: default data, what comes, and what its template fills in. */
function takenOver(
  access: FormAccess,
  { order, sources, relation, target, making, beginning, goesOn }: Plan,
  merged: Pick<FormContent, "data" | "files">,
): DataEntry[] {
  const defaults = defaultsFor(access, sources[0], order, { relation, target });
  const copied = withEntries(defaults, merged, making, (key) => outerPart(key, making.schema));
  if (goesOn) return copied;
  const { store, caller } = access;
  const { begunWith, parentIds } = beginning;
  const company = partnerAs(store, caller, target.tenantId);
  const content = { data: copied, files: merged.files, begunWith };
  return [...copied, ...filledIn(content, target, { user: caller.user, company, parentIds })];
}

/** The new document's own results. What follows from values or attachments that stay behind is another result now. */
function resultsIn(
  begun: Parameters<typeof withOwnResults>[0],
  { sources, original, target, making, isReplacing }: Plan,
  { contents, merged }: Pick<ReturnType<typeof mergeFor>, "contents" | "merged">,
) {
  const [{ content }] = sources;
  // The results of a document don't count yet what was attached to it since it was edited.
  const isNews = ({ createdAt, deletedAt }: Attachment) => (deletedAt ?? createdAt) > content.lastChange;
  const attached = sources.flatMap(({ attachments }) =>
    isReplacing ? attachments.filter(isNews) : attachments,
  );
  const behind = attached.flatMap(({ keys }) => keys.flatMap((key) => making.mapKey(key) ?? []));
  const isWhole = contents.length === 1 && contents[0].data.length >= content.data.length;
  const first = isWhole ? merged : mergeForms([firstContents(content)], making);
  return withOwnResults(begun, first, target, behind, original);
}

/** What lies in one divider isn't for the people of another: nobody would notice who reads it there. */
function dividersFor(access: FormAccess, sources: Form[]): string[] {
  const own = sources.filter(({ tenantId }) => tenantId === access.caller.tenantId);
  const places = own.map((form) => access.dividersOf(form).toSorted()).filter((divs) => divs.length);
  if (places.some((divs) => !isSameData(divs, places[0])))
    throw new Refusal(400, "Select documents of the same dividers.");
  return own.find(({ content }) => content.divs.length)?.content.divs ?? [];
}

/** The data that a new document starts with: the set that was chosen, or is named by a value of its source, or the only one. */
function defaultsFor(
  access: FormAccess,
  source: Form,
  { defaultDataSetName, pluck }: MergeOrder,
  { relation, target }: { relation: MergeRelation; target: Template },
): DataEntry[] {
  const sets = nameDataSets(target.defaultData);
  const setCalled = (wanted: unknown) => sets.find((set) => set.name === wanted);
  if (defaultDataSetName && !setCalled(defaultDataSetName))
    throw new Refusal(409, `There is no type "${defaultDataSetName}" any more. Refresh the templates.`);
  const { skipDefaultData, defaultDataSetKey = "", setsOfRenamed = {} } = relation;
  if (skipDefaultData) return [];
  const name = defaultDataSetName ?? valuesOf(access, source, pluck)(defaultDataSetKey)[0];
  const only = sets.length === 1 ? sets[0] : undefined;
  const { data } = setCalled(name) ?? setCalled(setsOfRenamed[String(name)]) ?? only ?? { data: [] };
  return withPresentItems(data, target.keyMap, (listId) => access.store.lists.get(listId));
}

/** The field of several choices that a key belongs to. */
function choicesIn(key: string): string | undefined {
  return /^.+(?=\.\d+\._)/.exec(key)?.[0];
}

/**
 * Entries with the new ones in the place of what had their keys, and of the details of what has changed. Former rows give way to
 * those that come, too: mixed, they would make rows that nobody has entered.
 */
function withEntries(
  entries: DataEntry[],
  { data, files }: Pick<FormContent, "data" | "files">,
  { endOf }: Making,
  partOf: (key: string) => string | undefined,
): DataEntry[] {
  const before = firstByKey(entries);
  const keys = new Set([...data.map(({ k }) => k), ...files.map(({ key }) => key)]);
  const parts = new Set([...keys].flatMap((key) => partOf(key) ?? []));
  const unchanged = new Set(data.flatMap(({ k, v }) => (v === before.get(k) ? k : [])));
  const isStale = (key: string) => {
    const owner = ownerOf(key, endOf);
    return keys.has(key) || (keys.has(owner) && !unchanged.has(owner)) || parts.has(partOf(key) ?? "");
  };
  return [...entries.filter(({ k }) => !isStale(k)), ...data];
}
