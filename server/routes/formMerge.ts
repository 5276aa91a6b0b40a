import { clock } from "../../src/base/dates/clock.ts";
import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { Const } from "../../src/base/reference/Const.ts";
import { type DetailEnds, detailEnds } from "../../src/base/templates/fieldValues.ts";
import { nameDataSets } from "../../src/base/templates/nameDataSets.ts";
import { withPresentNames } from "../../src/base/templates/withPresentNames.ts";
import { chooseRelation } from "../forms/chooseRelation.ts";
import { dataEntries } from "../forms/contentFrom.ts";
import { noteOrigins, tieToOrigins } from "../forms/Descent.ts";
import { expandTemplate, keysOf, titleOf } from "../forms/expandTemplate.ts";
import type { Form, FormContent } from "../forms/Form.ts";
import type { FormAccess } from "../forms/FormAccess.ts";
import { formServicesFor } from "../forms/formServicesFor.ts";
import { mergeForms, partsIn } from "../forms/mergeForms.ts";
import { withOwnResults } from "../forms/refreshDerived.ts";
import { Succession } from "../forms/Succession.ts";
import { shareForm } from "../forms/shareForm.ts";
import type { Api } from "../http/Api.ts";
import { idForNew } from "../http/ownItems.ts";
import { Refusal } from "../http/Refusal.ts";
import { anything, count, list, MEGABYTE, manyIds, object, takes, text, texts } from "../http/schemas.ts";
import type { Server } from "../Server.ts";
import type { Item } from "../store/Collection.ts";
import { restrictionFor } from "../templates/restrictionFor.ts";
import { mustReceive } from "../templates/syncTargets.ts";
import type { MergeRelation, Template } from "../templates/Template.ts";

const MOST_SOURCES = 100;
/** In bytes: as many as one document can have. All partners' documents together have no more either. */
const MOST_AT_ONCE = 10 * MEGABYTE;

const mergeRequest = object(
  { formIds: texts },
  {
    targetId: text,
    templateId: text,
    action: count,
    /** Path of the table row that the document is made from, such as "items.3.". */
    pluck: text,
    defaultDataSetName: text,
    /** Partners that get a document each. */
    syncTo: list(text, { maxItems: 200 }),
    taskEventId: text,
    prefillData: dataEntries,
  },
);
const wantedKeys = list(object({ templateId: text }, { values: list(anything) }), { maxItems: 100 });

/** Documents made from others, and documents found by what others call them. */
export function formMergeRoutes(app: Api, { store }: Server): void {
  app.post("/form/merge", takes(mergeRequest, manyIds), async (request) => {
    const { access, views, writer } = formServicesFor(store, request);
    const {
      formIds,
      pluck,
      syncTo: partnerIds = [],
      taskEventId,
      prefillData = [],
      defaultDataSetName,
    } = request.body;
    const creatorUUID = idForNew(request);
    const earlier = store.forms.by("creator", creatorUUID);
    // The same request has been here before, and its answer was lost.
    if (earlier.length)
      return {
        createRemote: true,
        createAsParent: store.forms.first("parent", earlier[0].formId) !== undefined,
        forms: earlier.map(({ formId }) => views.whole(access.get(formId))),
      };

    const sourceIds = [...new Set(formIds)];
    if (sourceIds.length === 0 || sourceIds.length > MOST_SOURCES)
      throw new Refusal(400, `Select 1-${MOST_SOURCES} documents.`);
    if (store.forms.lengthOf(sourceIds) * Math.max(1, partnerIds.length) > MOST_AT_ONCE)
      throw new Refusal(
        400,
        "These documents are too long to be used at once. Select fewer or shorter ones, or fewer partners.",
      );
    const sources = sourceIds.map((formId) => access.get(formId));

    const { relation, targetId, target, action } = chooseRelation(access, sources, request.body);
    const createAsParent = action === Const.MERGE_ACTION_CREATE_AS_PARENT;
    // Children and partners need a document that exists, so the server keeps those at once.
    const createRemote = relation.createRemote || createAsParent || partnerIds.length > 0;
    const replaced = action === Const.MERGE_ACTION_REPLACE ? sources : [];
    const succession = new Succession(access, target.templateId, replaced);
    const contents = sources.map((source) => access.shown(source));
    const merged = mergeForms({ sources: contents, relation, target, pluck });
    const proposed = defaultsFor(target, relation, contents[0], defaultDataSetName);
    const defaults = withPresentNames(proposed, target.keyMap, (listId) => store.lists.get(listId)?.items);
    const endOf = detailEnds(target.keyMap);
    const prefilled = { data: prefillData, files: [] };
    const taken = withEntries(withoutRowsOf(merged, defaults, partsIn(target)), merged, endOf);
    const entered = withEntries(withoutRowsOf(prefilled, taken, choicesIn), prefilled, endOf);
    const first =
      contents.length > 1 ? mergeForms({ sources: [contents[0]], relation, target, pluck }) : merged;
    const data = withOwnResults({ data: entered, files: merged.files }, first.data, target);
    const now = new Date(clock.now()).toISOString();
    const content: FormContent = {
      templateId: target.templateId,
      title: titleOf(target, data),
      lastChange: now,
      sortDate: now,
      parentIds: action === Const.MERGE_ACTION_CREATE_AS_CHILD ? sourceIds : [],
      replaceFormIds: replaced.map(({ formId }) => formId),
      divs: sources[0].tenantId === access.caller.tenantId ? contents[0].divs : [],
      tags: [],
      data,
      files: merged.files,
      taskEventId,
    };
    /** What takes the place of its origins has none to follow. */
    const relationshipId = (index?: number) => {
      if (replaced.length) return undefined;
      const id = idForNew(request, index);
      noteOrigins(access, id, { originIds: sourceIds, targetId, pluck });
      return id;
    };
    if (!createRemote) {
      const keptTags = Object.keys(succession.taggedBy);
      const accessRestriction = replaced.length ? restrictionFor(target, access.caller, keptTags) : undefined;
      const form = { ...content, accessRestriction, relationshipId: relationshipId() };
      return { createRemote, createAsParent, form };
    }

    const create = (index?: number) => {
      const form = succession.create(writer, { ...content, creatorUUID });
      tieToOrigins(access, form, relationshipId(index));
      return form;
    };
    const created = partnerIds.length
      ? [...new Set(partnerIds)].map((partnerId, index) => handOver(create(index), partnerId, access))
      : [create()];
    if (createAsParent) for (const source of sources) adopt(source, created, access);
    succession.removeForerunners(writer);
    return { createRemote: true, createAsParent, forms: created.map((form) => views.whole(form)) };
  });

  app.post("/form/primarykey", { ...takes(wantedKeys, manyIds), config: { slow: true } }, async (request) => {
    const { access, views } = formServicesFor(store, request);
    const found = new Map<string, Item>();
    for (const { templateId, values = [] } of request.body)
      for (const pattern of store.templates.get(templateId)?.primaryKeyStringTemplates ?? [])
        for await (const portion of called(values.map(String), pattern, templateId, access))
          for (const form of portion) found.set(form.formId, views.listed(form));
    return [...found.values()];
  });

  /** The documents of a template that one of the names stands for. */
  async function* called(names: string[], pattern: string, templateId: string, access: FormAccess) {
    const isLike = keysOf(pattern).map((key) => store.forms.hasValueWithin(key, names));
    const { ids } = await access.select(store.forms.has("template", [templateId]), ...isLike).page();
    yield* access.readInPortions(ids, (form) => {
      const own = expandTemplate(pattern, access.shown(form).data);
      return own.some((name) => names.includes(name)) ? [form] : [];
    });
  }

  function handOver(form: Form, partnerId: string, access: FormAccess): Form {
    access.get(form.formId, "permit");
    mustReceive(store, partnerId, form);
    if (store.templates.get(form.content.templateId)?.isMultiPartnerSharing)
      return shareForm(access, form, partnerId, { shares: [{ tenantId: partnerId, locked: false }] });
    return shareForm(access, form, partnerId, { link: { partnerId, holderId: partnerId } });
  }

  function adopt(child: Form, parents: Form[], access: FormAccess): void {
    if (child.tenantId !== access.caller.tenantId) access.get(child.formId, "edit");
    const parentIds = [...child.content.parentIds, ...parents.map((parent) => parent.formId)];
    store.forms.change(child, { content: { ...child.content, parentIds } });
  }
}

/** The data that a new document starts with: the set that was chosen, that the origin names, or the only one. */
function defaultsFor(
  { defaultData }: Template,
  { skipDefaultData, defaultDataSetKey }: MergeRelation,
  source: FormContent,
  chosenName: string | undefined,
): DataEntry[] {
  if (skipDefaultData) return [];
  const name = chosenName ?? source.data.find((entry) => entry.k === defaultDataSetKey)?.v;
  const only = defaultData.length === 1 ? defaultData[0] : undefined;
  return (nameDataSets(defaultData).find((set) => set.name === name) ?? only)?.data ?? [];
}

/** Former rows give way to those that come: mixed, they would make rows that nobody has entered. */
function withoutRowsOf(
  { data, files }: Pick<FormContent, "data" | "files">,
  former: DataEntry[],
  partOf: (key: string) => string | undefined,
): DataEntry[] {
  const coming = new Set([...data.map(({ k }) => partOf(k)), ...files.map(({ key }) => partOf(key))]);
  return former.filter(({ k }) => !partOf(k) || !coming.has(partOf(k)));
}

/** The field of several choices that a key belongs to. */
function choicesIn(key: string): string | undefined {
  return /^.+(?=\.\d+\._)/.exec(key)?.[0];
}

/** Entries with the new ones in the place of what had their keys, and of the details of what has changed. */
function withEntries(
  entries: DataEntry[],
  { data, files }: Pick<FormContent, "data" | "files">,
  endOf: DetailEnds,
): DataEntry[] {
  const replaced = new Set(data.map((entry) => entry.k));
  const before = new Map(entries.map(({ k, v }) => [k, v]));
  const changed = new Set([
    ...data.filter(({ k, v }) => v !== before.get(k)).map(({ k }) => k),
    ...files.map(({ key }) => key),
  ]);
  const isStale = (key: string) => changed.has(key.slice(0, key.length - (endOf(key)?.length ?? 0)));
  return [...entries.filter(({ k }) => !replaced.has(k) && !isStale(k)), ...data];
}
