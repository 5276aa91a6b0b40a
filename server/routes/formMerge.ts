import type { FastifyInstance } from "fastify";
import { clock } from "../../src/base/dates/clock.ts";
import { Const } from "../../src/base/reference/Const.ts";
import { chooseRelation, type MergeOptions } from "../forms/chooseRelation.ts";
import { expandTemplate } from "../forms/expandTemplate.ts";
import type { DataEntry, Form, FormContent } from "../forms/Form.ts";
import type { FormWriter } from "../forms/FormWriter.ts";
import { formServicesFor } from "../forms/formServicesFor.ts";
import { mergeForms } from "../forms/mergeForms.ts";
import { listOf } from "../http/listOf.ts";
import { Refusal } from "../http/Refusal.ts";
import type { Server } from "../Server.ts";
import type { MergeRelation, Template } from "../templates/Template.ts";

const mostSources = 100;

interface MergeRequest extends MergeOptions {
  formIds?: string[];
  /** Path of the table row that the document is made from, such as "items.3.". */
  pluck?: string;
  defaultDataSetName?: string;
  /** Partners that get a document each. */
  syncTo?: string[];
  taskEventId?: string;
  prefillData?: DataEntry[];
}

/** Documents made from others, and documents found by what others call them. */
export function formMergeRoutes(app: FastifyInstance, { store }: Server): void {
  app.post<{ Body: MergeRequest }>("/form/merge", async (request) => {
    const { access, views, writer } = formServicesFor(store, request);
    const { formIds, pluck, syncTo, taskEventId, prefillData, defaultDataSetName } = request.body;
    const sources = listOf(formIds).map((formId) => access.get(formId));
    if (sources.length === 0 || sources.length > mostSources)
      throw new Refusal(400, `Select 1-${mostSources} documents.`);

    const contents = sources.map((source) => source.content);
    const { relation, target, action } = chooseRelation(store, contents[0], request.body);
    const merged = mergeForms({ sources: contents, relation, target, pluck });
    const defaults = defaultsFor(target, relation, contents[0], defaultDataSetName);
    const data = withEntries(withEntries(defaults, merged.data), listOf(prefillData));
    const now = new Date(clock.now()).toISOString();
    const sourceIds = sources.map((source) => source.formId);
    const content: FormContent = {
      templateId: target.templateId,
      title: expandTemplate(target.titleTpl ?? "", data)[0] ?? target.name,
      lastChange: now,
      sortDate: now,
      parentIds: action === Const.MERGE_ACTION_CREATE_AS_CHILD ? sourceIds : [],
      replaceFormIds: action === Const.MERGE_ACTION_REPLACE ? sourceIds : [],
      divs: contents[0].divs,
      tags: [],
      data,
      files: merged.files,
      taskEventId,
    };

    const createAsParent = action === Const.MERGE_ACTION_CREATE_AS_PARENT;
    const partnerIds = listOf(syncTo);
    // Children and partners need a document that exists, so the server keeps those at once.
    if (!relation.createRemote && !createAsParent && !partnerIds.length)
      return { createRemote: false, createAsParent, form: content };

    const created = partnerIds.length
      ? partnerIds.map((partnerId) => handOver(writer.create(content), partnerId))
      : [writer.create(content)];
    if (createAsParent) for (const source of sources) adopt(source, created);
    if (action === Const.MERGE_ACTION_REPLACE) replace(sources, writer);
    return { createRemote: true, createAsParent, forms: created.map((form) => views.whole(form)) };
  });

  app.post<{ Body: { templateId: string; values?: string[] }[] }>("/form/primarykey", async (request) => {
    const { access, views } = formServicesFor(store, request);
    const forms = access.all();
    const found = listOf(request.body).flatMap(({ templateId, values }) => {
      const patterns = store.templates.get(templateId)?.primaryKeyStringTemplates ?? [];
      const wanted = new Set(listOf(values).map(String));
      return forms.filter(
        ({ content }) =>
          content.templateId === templateId &&
          patterns.flatMap((pattern) => expandTemplate(pattern, content.data)).some((key) => wanted.has(key)),
      );
    });
    return [...new Set(found)].map((form) => views.listed(form));
  });

  function handOver(form: Form, partnerId: string): Form {
    return store.forms.change(form, { link: { partnerId, holderId: partnerId } });
  }

  function adopt(child: Form, parents: Form[]): void {
    const parentIds = [...child.content.parentIds, ...parents.map((parent) => parent.formId)];
    store.forms.change(child, { content: { ...child.content, parentIds } });
  }

  function replace(sources: Form[], writer: FormWriter): void {
    for (const source of sources) if (writer.access.may("delete", source)) writer.remove(source);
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
  return (defaultData.find((set) => set.name === name) ?? only)?.data ?? [];
}

/** Entries with those of the second list in the place of what had their keys. */
function withEntries(entries: DataEntry[], others: DataEntry[]): DataEntry[] {
  const replaced = new Set(others.map((entry) => entry.k));
  return [...entries.filter((entry) => !replaced.has(entry.k)), ...others];
}
