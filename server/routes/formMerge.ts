/*
 * Answers two POST requests: one makes a document from others, the other finds documents by their
 * key values. A merge first looks for forms that the same request has created before, then checks
 * the limits, finds the table row again if one is meant, and lets makeFromOthers build the content
 * as JSON. That JSON either goes straight into the answer, or becomes one stored form, or one for
 * each partner. The inner functions then hand the new forms over and link the sources to them.
 */
import { namedPath, placedPath, withShownAgain } from "../../src/base/entries/rowNames.ts";
import { Refusal } from "../base/Refusal.ts";
import { anything, count, list, MEGABYTE, manyIds, object, takes, text, texts } from "../base/schemas.ts";
import { withOwnNumber } from "../contents/filledIn.ts";
import { askThread, MOST_HERE } from "../forms/askThread.ts";
import type { FormAccess } from "../forms/FormAccess.ts";
import type { FormWriter } from "../forms/FormWriter.ts";
import { formServicesFor } from "../forms/formServicesFor.ts";
import { formsCalled } from "../forms/formsCalled.ts";
import { makeFromOthers, TOO_LONG } from "../forms/makeFromOthers.ts";
import { tellOfSharing } from "../forms/notify.ts";
import { Succession } from "../forms/Succession.ts";
import { shareForm, sharesWithout } from "../forms/shareForm.ts";
import { successorKeys } from "../forms/successorKeys.ts";
import { tellOfStaying } from "../forms/tellOfStaying.ts";
import { noteOrigins } from "../forms/tieToOrigins.ts";
import type { Api } from "../http/Api.ts";
import { idForNew } from "../http/ownItems.ts";
import type { Server } from "../http/Server.ts";
import { dataEntries } from "../http/sentValues.ts";
import type { Form } from "../records/Form.ts";
import type { FormContent } from "../records/FormContent.ts";
import type { Item } from "../records/Item.ts";
import { unpackGiven } from "../store/Given.ts";
import { copyWith } from "../store/LongMembers.ts";
import { mustReceive } from "../templates/syncTargets.ts";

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
    /** The same with the row's name: others may have moved the row since. */
    row: text,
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
  app.post("/form/merge", takes(mergeRequest, manyIds), async (request, reply) => {
    const { access, views, writer } = formServicesFor(store, request);
    const { formIds, syncTo = [], row: wantedRow, ...options } = request.body;
    // A partner that is named twice gets one document: the list a, b, a becomes a, b.
    const partnerIds = [...new Set(syncTo)];
    const creatorUUID = idForNew(request);
    // The id comes from the request, and the forms created below carry it as creatorUUID, which is
    // how a repeated request finds them. The handler has no await, so no other request of this
    // process gets in between this check and the creation.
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
    // The sources count once for each partner, and once if there is none. With 3 megabytes of
    // sources, three partners make 9 and pass, while four make 12 and are refused.
    const length = store.forms.lengthOf(sourceIds);
    if (length * Math.max(1, partnerIds.length) > MOST_AT_ONCE) throw new Refusal(400, TOO_LONG);
    // Row names and template come from the first source alone, so the order of formIds matters.
    const { rowNames: storedNames, templateId } = access.get(sourceIds[0]).content;
    const rowNames = withShownAgain(storedNames, store.templates.get(templateId)?.repeaters);
    // A row name that was sent wins over the path. Otherwise the path is turned into a name, and
    // the next line turns the name into the path where the row is now. If neither was sent, no row
    // is looked for.
    const row = wantedRow ?? (options.pluck && namedPath(rowNames, options.pluck));
    const pluck = row && placedPath(rowNames, row);
    if (row && !pluck) throw new Refusal(409, "Somebody has removed this row. Open the document again.");
    const order = { ...options, pluck, formIds: sourceIds, partnerIds };
    // Large sources are handled by askThread, smaller ones right here. Both ways take the same
    // function and order, and what follows treats their results alike.
    const made =
      length > MOST_HERE
        ? askThread(access, makeFromOthers, order, sourceIds)
        : access.caller.byOwnClock(() => makeFromOthers(access, order));
    const { createAsParent, given, targetId } = made;
    // Notes the origins under an id of the request and returns that id. The index tells apart the
    // ids for several partners. The row is noted by its name, not by its path.
    const note = (index?: number, formId?: string) => {
      const id = idForNew(request, index);
      // What takes the place of its origins has none to follow.
      const originIds = made.isReplacing ? [] : sourceIds;
      noteOrigins(access, id, { formId, originIds, targetId, pluck: row }, given);
      return id;
    };
    if (!made.createRemote) {
      // Puts relationshipId in front by cutting off the opening brace, so {"a":1} becomes
      // {"relationshipId":"…","a":1} without parsing. The JSON must be an object with at least one
      // member, or the comma would be left dangling.
      const form = `{"relationshipId":"${note()}",${made.json.slice(1)}`;
      reply.type("application/json; charset=utf-8");
      return reply.send(`{"createRemote":false,"createAsParent":false,"form":${form}}`);
    }

    const content: FormContent = JSON.parse(made.json);
    const replaced = made.givesWay ? sourceIds.map((formId) => access.get(formId)) : [];
    const keysOf = successorKeys(store, content.templateId, targetId);
    const { groups } = replaced.length ? unpackGiven(given) : {};
    const succession = new Succession(access, content.templateId, replaced, { partnerIds, keysOf, groups });
    const target = store.templates.get(content.templateId);
    // The first document keeps the content as it was made, since index 0 and no index are both
    // falsy. With three partners, the second and third go through withOwnNumber.
    const create = (index?: number) => {
      const own = index && target ? withOwnNumber(content, target) : content;
      const form = succession.create(writer, { ...own, creatorUUID });
      note(index, form.formId);
      return form;
    };
    const created = partnerIds.length
      ? partnerIds.map((partnerId, index) => handOver(create(index), partnerId, writer))
      : [create()];
    if (createAsParent) for (const formId of sourceIds) adopt(access.get(formId), created, access);
    // Comes after creating, handing over and adopting: a refusal in one of those steps throws
    // before any forerunner is removed.
    succession.removeForerunners(writer);
    const staying = tellOfStaying(access, created[0]);
    return { createRemote: true, createAsParent, staying, forms: created.map((form) => views.whole(form)) };
  });

  app.post("/form/primarykey", { ...takes(wantedKeys, manyIds), config: { slow: true } }, async (request) => {
    const { access, views } = formServicesFor(store, request);
    // Keyed by formId, so a document that several values or patterns lead to is listed once.
    // Values are compared as strings, so 7 and "7" are the same.
    const found = new Map<string, Item>();
    for (const { templateId, values = [] } of request.body)
      for (const pattern of store.templates.get(templateId)?.primaryKeyStringTemplates ?? [])
        for await (const portion of formsCalled(new Set(values.map(String)), pattern, templateId, access))
          for (const { form } of portion) found.set(form.formId, views.listed(form));
    return [...found.values()];
  });

  // Checks the caller's right and the partner before anything is shared. Depending on the
  // template, the partner joins the list of shares, unlocked, or becomes both partner and holder
  // of the single link.
  function handOver(form: Form, partnerId: string, writer: FormWriter): Form {
    const { access } = writer;
    access.get(form.formId, "permit");
    mustReceive(store, partnerId, form);
    const isForSeveral = store.templates.get(form.content.templateId)?.isMultiPartnerSharing;
    const shared = shareForm(
      writer,
      form,
      partnerId,
      isForSeveral
        ? { shares: [...sharesWithout(form, partnerId), { tenantId: partnerId, locked: false }] }
        : { link: { partnerId, holderId: partnerId } },
    );
    tellOfSharing(store, access.caller, partnerId, shared);
    return shared;
  }

  // Adds the new documents to the parents that a source already has. A source of another company
  // needs the right to edit, one of the caller's own company doesn't.
  function adopt(child: Form, parents: Form[], access: FormAccess): void {
    if (child.tenantId !== access.caller.tenantId) access.get(child.formId, "edit");
    const parentIds = [...child.content.parentIds, ...parents.map((parent) => parent.formId)];
    store.forms.change(child, { content: copyWith(child.content, { parentIds }) });
  }
}
