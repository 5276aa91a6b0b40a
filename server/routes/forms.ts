/*
 * Registers the HTTP routes through which documents are listed, read, created, changed, deleted,
 * locked and compared over time. Apart from the one that hands out a new id, the handlers build
 * request-bound services from the store: access finds forms and checks rights, views shape the
 * answers, and a writer stores changes. Reading with applyLock takes a document for editing, a PUT
 * sends its changes, and deleting the lock gives it back. Earlier contents come from the stored
 * form versions, starting at the first one that access grants. Long answers are assembled from
 * pieces of JSON text.
 */
import { withConvertedChoices } from "../../src/base/calculation/convertedChoices.ts";
import { namedButtonKeys, renamedChoices } from "../../src/base/calculation/radioChoices.ts";
import { countedKeys } from "../../src/base/calculation/withRowsCounted.ts";
import { clock } from "../../src/base/dates/clock.ts";
import { DocumentData } from "../../src/base/entries/DocumentData.ts";
import { firstByKey } from "../../src/base/entries/firstContents.ts";
import { lastingKeys, packRowNames } from "../../src/base/entries/rowNames.ts";
import { lastingBlocks } from "../../src/base/templates/blocksLike.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { memoize } from "../../src/base/values/memoize.ts";
import { Refusal } from "../base/Refusal.ts";
import { asks, count, flag, MEGABYTE, takes, text } from "../base/schemas.ts";
import { readableValues } from "../contents/readableValues.ts";
import { changedForm, newForm } from "../forms/contentFrom.ts";
import { copiedInto } from "../forms/copiedInto.ts";
import type { FormAccess } from "../forms/FormAccess.ts";
import { givenBack } from "../forms/FormWriter.ts";
import { formServicesFor } from "../forms/formServicesFor.ts";
import { historyOf } from "../forms/historyOf.ts";
import { receiveChangedForm, receiveNewForm } from "../forms/receiveForm.ts";
import { relativesOf } from "../forms/relativesOf.ts";
import { selectForms } from "../forms/selectForms.ts";
import { whatStays } from "../forms/tellOfStaying.ts";
import type { Api } from "../http/Api.ts";
import { asLongAsStored } from "../http/asLongAsStored.ts";
import { jsonText } from "../http/jsonText.ts";
import type { Server } from "../http/Server.ts";
import { sendLong } from "../http/sendLong.ts";
import type { Form } from "../records/Form.ts";
import type { FormContent } from "../records/FormContent.ts";
import { formQuery } from "../records/FormQuery.ts";
import { knownUser, UNKNOWN_USER } from "../session/describeUser.ts";
import { mustHaveToken } from "../session/requireSession.ts";
import { inPortions } from "../store/inPortions.ts";
import { newId } from "../store/newId.ts";
import { restrictionFor } from "../store/restrictionFor.ts";
import { tagsOn } from "../store/tagsOn.ts";

const USUAL_LIMIT = 100;
const MOST_LISTED = 10_000;
const MOST_DEVICES = 20;
const listing = { ...asks({ ...formQuery.properties, limit: count }), config: { slow: true } };
const MOST_BYTES = 10 * MEGABYTE;

/** Documents: finding, reading, taking them for editing and sending them back. */
export function formRoutes(app: Api, { store }: Server): void {
  app.get("/form", listing, async (request, reply) => {
    const { access, views } = formServicesFor(store, request);
    const { limit, form: named } = request.query;
    // A limit of 0 counts as none, because || passes over it. The number of documents asked for by
    // name comes next, then the usual limit. Naming 250 documents without a limit gives 250,
    // naming none gives 100, and a limit of 50000 is cut to 10000.
    const most = Math.min(limit || named?.length || USUAL_LIMIT, MOST_LISTED);
    const { ids, total } = await selectForms(access, request.query).page(most);
    const listed = access.readInPortions(ids, (form) => [JSON.stringify(views.listed(form))]);
    // The head and tail are written by hand around entries that are already JSON text, so a change
    // to the answer's shape has to keep these strings valid JSON. The total comes from the
    // selection, not from the number of entries sent.
    return sendLong(reply, '{"forms":[', listed, `],"total":${total}}`);
  });

  // Fastify matches a fixed path before one with a parameter, so "id" doesn't reach the route
  // below as a formId.
  app.get("/form/id", async (_request, reply) => jsonText(reply, newId()));

  app.get(
    "/form/:formId",
    asks({ applyLock: flag, device: text, versionTimestamp: text, copiedInto: text, packed: flag }),
    async (request) => {
      const { access, views } = formServicesFor(store, request);
      const { applyLock, device, versionTimestamp, copiedInto: targetId, packed } = request.query;
      // Reading with applyLock changes the stored document, so it asks for a token and for the
      // right to edit, where plain reading needs only the right to view.
      if (applyLock) mustHaveToken(request);
      const form = access.get(request.params.formId, applyLock ? "edit" : "view");
      const shown = (document: Form, version?: FormContent) => {
        const whole = views.whole(document, version);
        return packed ? { ...whole, rowNames: packRowNames(whole.rowNames ?? {}) } : whole;
      };
      // Locking wins over the other options: with applyLock set, copiedInto and versionTimestamp
      // are ignored. The answer shows the form as lock() returned it, so it already carries the
      // new lock.
      if (applyLock) {
        const taken = lock(form, access, device);
        // The exact version: tags, and what comes from other documents, change no `lastChange`.
        return { ...shown(taken), lastChange: store.formVersions.lastOrder("form", form.formId) };
      }
      // Both documents go through access, so the caller needs access to the target as well. The
      // answer still describes the source form, but with content made for the target, and nothing
      // is stored here.
      if (targetId) return shown(form, copiedInto(access.get(targetId), form, access));
      if (!versionTimestamp) return shown(form);
      // Whoever took an old version for editing would get the latest one.
      return { ...shown(form, contentAt(form, versionTimestamp, access)), editable: false };
    },
  );

  app.post("/form", takes(newForm, { bytes: MOST_BYTES }), async (request) => {
    const { access, views, writer } = formServicesFor(store, request);
    const { form, remarks } = receiveNewForm(writer, request.body);
    return { ...views.taken(form, request.body), remarks, staying: whatStays(access, form) };
  });

  // The two schemas are merged because this route checks both a body and a query. Unlike the route
  // for new documents, it also bases its size limit on the stored length of the document, looked
  // up by its id.
  const edit = {
    schema: { ...takes(changedForm).schema, ...asks({ device: text }).schema },
    ...asLongAsStored(MOST_BYTES, (formId) => store.forms.lengthOf([formId])),
  };
  app.put("/form/:formId", edit, async (request) => {
    const { views, writer } = formServicesFor(store, request);
    const { formId } = request.params;
    const { form, remarks } = receiveChangedForm(writer, formId, request.body, request.query.device);
    return { ...views.taken(form, request.body), remarks };
  });

  app.delete("/form/:formId", async (request) => {
    const { access, writer } = formServicesFor(store, request);
    writer.remove(access.get(request.params.formId, "delete"));
    return {};
  });

  /**
   * Devices free documents that the server never saw, too. A device that names itself gives back only its own copy: the
   * document stays locked while its user has it on another one.
   */
  app.delete("/form/:formId/lock", asks({ device: text }), async (request) => {
    // An id without a stored document ends here with an empty answer. The check must precede
    // access.get, which is meant for documents that exist.
    if (!store.forms.get(request.params.formId)) return {};
    const { access } = formServicesFor(store, request);
    const form = access.get(request.params.formId);
    const { device } = request.query;
    // Somebody else holds the lock. A call that names its device changes nothing and learns who
    // the holder is; one without a device goes on only with the right to edit, and otherwise gets
    // a 403.
    if (form.lockedBy && form.lockedBy !== request.caller.userId) {
      if (device) return { lockedBy: form.lockedBy }; // its own copy holds nothing any more
      if (!access.may("edit", form)) throw new Refusal(403, "Somebody else has taken this document.");
    }
    const { lockedBy } = store.forms.change(form, givenBack(form, request.caller.userId, device));
    return { lockedBy };
  });

  app.get("/form/:formId/tree", { config: { slow: true } }, async (request) => {
    const { access, views } = formServicesFor(store, request);
    const form = access.get(request.params.formId);
    return { children: await relativesOf(form, access, (each) => views.listed(each)) };
  });

  app.get("/form/:formId/history", { config: { slow: true } }, async (request, reply) => {
    const { access } = formServicesFor(store, request);
    // The form and its first readable version are read in one transaction, so that the starting
    // point of the history belongs to the same state of the document.
    const { form, from } = await store.transaction(() => {
      const form = access.get(request.params.formId);
      return { form, from: access.firstVersion(form) };
    });
    const template = store.templates.get(form.content.templateId);
    const restriction = access.restrictionOf(form);
    // The template may be gone. The history is then still told, with an empty keyMap and without
    // pages, repeaters or former proposals.
    const { keyMap = [], pages, repeaters, formerProposals } = template ?? {};
    // Holds keys without row indices, which is why the filter below strips the indices from each
    // key before looking it up.
    const toldElsewhere = new Set([...countedKeys({ pages }), ...namedButtonKeys(pages)]);
    const read = readableValues({ keyMap, pages });
    const convert = withConvertedChoices(keyMap);
    const placeBlocks = lastingBlocks(keyMap);
    const userOf = memoize((userId) => knownUser(store, request.caller, userId) ?? null, 100);
    const changes = historyOf(
      store.formVersions.each("form", form.formId, { from }),
      (content) => {
        // Values and files are taken from the readable part of the content only. Using
        // content.data for them instead would put withheld entries into the history.
        const { data, files } = restriction.readable(content);
        const tags = tagsOn(store, form, request.caller.tenantId, content.tags).map(({ tagId }) => tagId);
        const answers = renamedChoices(new DocumentData({ data, files: [] }), { pages, formerProposals });
        // Rows are numbered anew when one before them goes. What a button stores, its group says.
        const entered = [...answers, ...convert(data)].filter(
          ({ k }) => !toldElsewhere.has(removeKeyIndices(k)),
        );
        // Both functions are prepared once per version, since blocks and rows can differ between
        // versions, and are then applied to single keys.
        const [blockAt, nameRows] = [placeBlocks(data), lastingKeys(content, { repeaters })];
        return {
          tags,
          values: read(firstByKey(entered)),
          files,
          // The block is settled first and its result goes to the naming of rows; the two steps
          // can't be swapped.
          lastingKey: (key) => nameRows(blockAt(key)),
        };
      },
      (userId) => userOf(userId)?.name ?? UNKNOWN_USER,
      (tagId) => store.tags.get(tagId)?.name ?? tagId,
    );
    return sendLong(
      reply,
      "[",
      inPortions(store, changes, (change) => [JSON.stringify(change)]),
      "]",
    );
  });

  // Takes the form for the caller and returns it as stored. mustBeFree runs before anything is
  // changed, so a refusal leaves the earlier lock as it was.
  function lock(form: Form, access: FormAccess, device = ""): Form {
    const { userId } = access.caller;
    access.mustBeFree(form);
    // Devices carry over only while the form is locked; a list left from an earlier lock is
    // dropped. The calling device is filtered out and added again at the end, so it appears once
    // and as the latest: ["a", "b"] taken again on "a" becomes ["b", "a"]. Beyond 20 devices, the
    // slice below drops the oldest.
    const others = form.lockedBy ? (form.takenOn ?? [""]).filter((other) => other !== device) : [];
    const template = store.templates.get(form.content.templateId);
    // Without their row indices, keys of the same field in several rows become equal, and the Set
    // below keeps one of them.
    const hidden = access.restrictionOf(form).withheldKeysOf(form.content).map(removeKeyIndices);
    // An existing takenAt is kept, so taking the form on a further device doesn't move the time.
    // The withheld keys are replaced for this user only; entries of other users stay.
    return store.forms.change(form, {
      lockedBy: userId,
      takenAt: form.takenAt ?? new Date(clock.now()).toISOString(),
      takenOn: [...others, device].slice(-MOST_DEVICES),
      takenUnder: template && restrictionFor(template, access.caller, form.content.tags),
      withheld: { ...form.withheld, [userId]: [...new Set(hidden)] },
    });
  }

  function contentAt(form: Form, upTo: string, access: FormAccess): Form["content"] {
    // Looks for the last version within a range, not for one with exactly this timestamp. The
    // lower bound keeps versions before the caller's first one out of reach: asking for an earlier
    // time ends in the 404.
    const version = store.formVersions.last("form", form.formId, { from: access.firstVersion(form), upTo });
    if (!version) throw new Refusal(404, "This version doesn't exist any more.");
    return version.content;
  }
}
