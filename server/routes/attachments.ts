/*
 * Registers the routes that list, upload, change, delete and address the files attached to
 * documents and templates. An upload is stored by `storeUploads`, whose callback turns the stored
 * files into attachment records and writes them into the form or template; `withNew` does this for
 * both and recognises a request that comes again. Changes to one attachment under its document
 * pass through `change`, which checks the caller's rights and then writes with `replace`. Phantom
 * uploads are kept apart in `store.waitingAttachments`, where the file id identifies them. Records
 * aren't altered in place: each update builds a new list and hands it to the store's `change`.
 */
import type { FastifyRequest } from "fastify";
import type { Static } from "typebox";
import { clock } from "../../src/base/dates/clock.ts";
import { rowsAround } from "../../src/base/entries/dataKeys.ts";
import { placedPath, withShownAgain } from "../../src/base/entries/rowNames.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { Refusal } from "../base/Refusal.ts";
import { asks, flag, takes, text } from "../base/schemas.ts";
import { signedAddress } from "../files/signedAddresses.ts";
import { attachmentsOf, describeAttachment, visibleIn } from "../forms/attachmentsOf.ts";
import { FormAccess } from "../forms/FormAccess.ts";
import { mustFit, waitingFor } from "../forms/sentAttachments.ts";
import type { Api, ApiRequest } from "../http/Api.ts";
import { jsonText } from "../http/jsonText.ts";
import { onTopOf } from "../http/onTopOf.ts";
import { idForNew } from "../http/ownItems.ts";
import type { Server } from "../http/Server.ts";
import { sentAttachment } from "../http/sentValues.ts";
import { type StoredUpload, storeUploads } from "../http/storeUploads.ts";
import type { Attachment, Form } from "../records/Form.ts";
import type { Template } from "../records/Template.ts";
import type { Caller } from "../session/Caller.ts";
import { designedTemplate } from "../templates/designedTemplate.ts";
import { mustBeFree } from "../templates/mustBeFree.ts";
import { visibleTemplates } from "../templates/visibleTemplates.ts";

/**
 * Both upload routes share these options, so a query field added here has to make sense for
 * documents and templates alike.
 */
const uploadOptions = {
  ...asks({
    key: text,
    /** Path of the row that the key lies in, with its name: "defects.k3f9a2x.". Its number is that of the device's copy. */
    row: text,
    phantom: flag,
    attachmentTypeId: text,
    passToChildren: flag,
    passToPartners: flag,
  }),
  config: { slow: true },
};
const viewOptions = asks({ inline: flag });

/**
 * The query types are derived from the schemas, so a field added there is typed in the handlers
 * without a second declaration.
 */
type UploadRequest = FastifyRequest<{ Querystring: Static<typeof uploadOptions.schema.querystring> }>;
type ViewRequest = FastifyRequest<{ Querystring: Static<typeof viewOptions.schema.querystring> }>;

/** Files of any kind that belong to documents and templates. */
export function attachmentRoutes(app: Api, { store, files }: Server): void {
  app.get("/form/:formId/attach", async (request) => {
    const access = new FormAccess(store, request.caller);
    return attachmentsOf(access.get(request.params.formId), access);
  });

  /** Attachments of a document that is only on a device wait until the document arrives. */
  app.post("/form/:formId/attach", uploadOptions, async (request) => {
    const { params, query } = request;
    // A function, not a value, because the form is fetched twice: before the files are taken in,
    // and again when they are stored.
    const edited = () => new FormAccess(store, request.caller).get(params.formId, "edit");
    // Asks for the form with the right to edit before any file is stored; the result itself is
    // dropped. A phantom upload skips this, as there is no form to look up yet.
    if (!query.phantom) await store.transaction(edited);
    return storeUploads(app, files, request, (uploads) => {
      // A waiting record keeps its empty `attachmentId`, and its key stays as the device sent it.
      // Neither can be settled without the form.
      if (query.phantom)
        return uploads.map((upload) => store.waitingAttachments.put(attachmentFrom(request, upload)));
      // The form may have changed while the files came in. Building on the earlier copy would lose
      // an attachment that was added meanwhile.
      const present = edited();
      const key = keyIn(present, request.query);
      const [attachments, added] = withNew(present.attachments, request, uploads, key);
      // Has to come before the form is changed, so that a refusal leaves its attachments as they
      // were. It gets the whole list, not just the new ones.
      mustFit(store, present.content, attachments);
      store.forms.change(present, { attachments });
      const access = new FormAccess(store, request.caller);
      return added.map((attachment) => describeAttachment(attachment, present, access));
    });
  });

  app.put("/form/:formId/attach/:id", takes(sentAttachment), async (request) =>
    change(request, (attachment) => {
      // With `??` below, `false` counts as a value and can switch passing on off, while a field
      // without a value keeps what is stored.
      const { keys, passToChildren, passToPartners } = onTopOf(attachment, request.body);
      return {
        ...attachment,
        keys: keys ?? attachment.keys,
        passToChildren: passToChildren ?? attachment.passToChildren,
        passToPartners: passToPartners ?? attachment.passToPartners,
      };
    }),
  );

  // The record is only marked and stays in the list. `find` passes over it from then on, and
  // `withNew` still sees its id, so that a later upload isn't taken for the deleted one.
  app.delete("/form/:formId/attach/:id", async (request) =>
    change(request, (attachment) => ({
      ...attachment,
      deletedAt: new Date(clock.now()).toISOString(),
      deletedBy: request.caller.userId,
    })),
  );

  app.delete("/form/:formId/attach/:id/phantom", async ({ caller, params }) => {
    // The id in this path is a file id. Looking it up through `waitingOf` first means that a
    // caller without such a waiting attachment gets a 404 before anything is removed.
    const { fileId } = waitingOf(caller, params.id);
    store.waitingAttachments.remove(fileId);
    files.remove(fileId);
    return {};
  });

  app.get("/form/:formId/attach/:id/url", viewOptions, async (request, reply) => {
    const { caller, params } = request;
    // If something waits under this id, only `waitingOf` decides whether the caller gets it: its
    // 404 is final, and the document isn't searched as well.
    const waiting = store.waitingAttachments.get(params.id);
    return jsonText(reply, addressOf(request, waiting ? waitingOf(caller, params.id) : find(request)));
  });

  /** The type and its values belong to the attachment wherever it is seen, in a partner's documents too. */
  app.put("/attachments/:id", takes(sentAttachment), async (request) => {
    const access = new FormAccess(store, request.caller);
    const holds = (attachment: { attachmentId?: unknown }) => attachment.attachmentId === request.params.id;

    // Several documents can hold the same attachment. The first one that the caller may view is
    // used, so documents out of the caller's sight don't get in the way.
    const form = store.forms.by("attachment", request.params.id).find((each) => access.may("view", each));
    if (form) {
      // Viewing was enough to pick the document, but changing it takes the right to edit. The call
      // is made for that check alone.
      access.get(form.formId, "edit");
      // An attachment that is hidden from the caller gets the same answer as one that doesn't
      // exist.
      if (!visibleIn(form, access).some(holds)) throw notFound();
      replace(form, request.params.id, (attachment) => described(attachment, request.body));
      return {};
    }
    // Templates are searched only if no document in the caller's sight holds the attachment, and
    // only those of the caller's own tenant.
    const { tenantId } = request.caller;
    const template = store.templates.find(
      (each) => each.tenantId === tenantId && each.attachments.some(holds),
    );
    if (!template) throw notFound();
    request.caller.mustHave("TemplateDesign");
    const attachments = template.attachments.map((each) =>
      holds(each) ? described(each as Attachment, request.body) : each,
    );
    store.templates.change(template, { attachments });
    return {};
  });

  app.get("/attachments/:id/url", viewOptions, async (request, reply) => {
    // Without a document in the path, only attachments of templates that the caller can see are
    // found here.
    const attachments = visibleTemplates(store, request.caller).flatMap((template) => template.attachments);
    const attachment = attachments.find((each) => each.attachmentId === request.params.id);
    if (!attachment) throw notFound();
    return jsonText(reply, addressOf(request, attachment as Attachment));
  });

  app.post("/template/:templateId/attach", uploadOptions, async (request) => {
    await store.transaction(() => designed(request));
    return storeUploads(app, files, request, (uploads) => {
      // Fetched and checked again for the same reason as a document: it may have changed during
      // the upload. No key is passed on, so `withNew` uses the one from the query as it is.
      const template = designed(request);
      const [attachments, added] = withNew(template.attachments as Attachment[], request, uploads);
      store.templates.change(template, { attachments });
      return added;
    });
  });

  app.delete("/template/:templateId/attach/:id", async (request) => {
    const template = designed(request);
    // Unlike in a document, the record leaves the list entirely. An id that isn't there changes
    // nothing and gets the same empty answer.
    const attachments = template.attachments.filter((each) => each.attachmentId !== request.params.id);
    store.templates.change(template, { attachments });
    return {};
  });

  /** A row that the document doesn't have yet is found when its device sends it. */
  function keyIn({ content }: Form, { key = "", row }: UploadRequest["query"]): string {
    // Only the last of the rows around the key is replaced. If it is "defects.3." in the key
    // "defects.3.photo" and the row now lies at "defects.5.", the result is "defects.5.photo".
    const [given] = rowsAround(key).slice(-1);
    if (!row || !given) return key;
    const { repeaters } = store.templates.get(content.templateId) ?? {};
    const path = placedPath(withShownAgain(content.rowNames, repeaters), row);
    return path ? path + key.slice(given.length) : removeKeyIndices(key);
  }

  /** All attachments, and those that the request adds. One that comes again has added its own already. */
  function withNew(
    present: Attachment[],
    request: UploadRequest,
    uploads: StoredUpload[],
    key = request.query.key,
  ): [Attachment[], Attachment[]] {
    // Ids of deleted attachments count as taken for `idForNew`. Otherwise a new upload could be
    // matched with a deleted record below and never show up.
    const deleted = new Set(present.flatMap((each) => (each.deletedAt ? each.attachmentId : [])));
    const sent = uploads.map((upload, index) => ({
      ...attachmentFrom(request, upload, key),
      attachmentId: idForNew(request, index, (id) => deleted.has(id)),
    }));
    // A request that comes again yields the same ids, so the records of its first attempt are
    // found and take the place of the new ones.
    const added = sent.map(
      (each) => present.find(({ attachmentId }) => attachmentId === each.attachmentId) ?? each,
    );
    // The repeated request has stored its file a second time. The record that is kept points to
    // the first file, so the second would belong to nothing.
    for (const { fileId } of sent.filter((each) => !added.includes(each))) files.remove(fileId);
    // If [a, b] is present and b is sent again, the list stays [a, b] and b is still reported as
    // added, so the sender gets the same answer as the first time.
    return [[...present, ...added.filter((each) => !present.includes(each))], added];
  }

  // `update` runs twice, once for the check and the answer and once inside `replace`, so it must
  // do nothing but return a new attachment.
  function change(request: ApiRequest, update: (attachment: Attachment) => Attachment) {
    const access = new FormAccess(store, request.caller);
    const form = access.get(request.params.formId, "edit");
    const attachment = visibleIn(form, access).find((each) => each.attachmentId === request.params.id);
    if (!attachment) throw notFound();
    if (attachment.tenantId !== request.caller.tenantId)
      throw new Refusal(403, "This attachment belongs to a partner.");
    const changed = update(attachment);
    // Compares the arrays themselves, not their contents. An update that leaves `keys` alone
    // passes the same array on and skips the check.
    if (changed.keys !== attachment.keys) mustFit(store, form.content, [changed]);
    replace(form, attachment.attachmentId, update);
    return describeAttachment(changed, form, access);
  }

  function replace(form: Form, attachmentId: string, update: (attachment: Attachment) => Attachment): void {
    const attachments = form.attachments.map((each) =>
      each.attachmentId === attachmentId ? update(each) : each,
    );
    store.forms.change(form, { attachments });
  }

  // Accepts a file id as well as an attachment id, since a waiting attachment is known by its file
  // id alone.
  function find({ caller, params }: ApiRequest): Attachment {
    const access = new FormAccess(store, caller);
    const visible = attachmentsOf(access.get(params.formId), access);
    const attachment = visible.find(
      ({ attachmentId, fileId, deletedAt }) => !deletedAt && [attachmentId, fileId].includes(params.id),
    );
    if (!attachment) throw notFound();
    return attachment;
  }

  function waitingOf({ user }: Caller, fileId: string): Attachment {
    const waiting = waitingFor(store, user, fileId);
    if (!waiting) throw notFound();
    return waiting;
  }

  // The routes below a template's path go through here before they write, so that finding the
  // template and `mustBeFree` can't be separated.
  function designed(request: ApiRequest): Template {
    const template = designedTemplate(store, request);
    mustBeFree(template, request.caller);
    return template;
  }
}

/**
 * `attachmentId` is left empty for `withNew` to fill in. Without a key the list of keys is empty
 * rather than holding an empty string, and a flag that wasn't sent counts as `false`.
 */
function attachmentFrom(
  { caller, query }: UploadRequest,
  { name, fileId }: StoredUpload,
  key = query.key,
): Attachment {
  return {
    attachmentId: "",
    fileId,
    tenantId: caller.tenantId,
    name,
    keys: key ? [key] : [],
    createdAt: new Date(clock.now()).toISOString(),
    owner: caller.userId,
    passToChildren: query.passToChildren === true,
    passToPartners: query.passToPartners === true,
    attachmentTypeId: query.attachmentTypeId || undefined,
    customValues: {},
  };
}

/** The attachment with another type, or other values in the fields of its type: each of them is a value of its own. */
function described(attachment: Attachment, sent: Static<typeof sentAttachment>): Attachment {
  const { attachmentTypeId = "", customValues = {} } = onTopOf(attachment, sent);
  // `Object()` turns null and undefined into an empty object, so a `changedFrom` without
  // `customValues` can't throw here. The result is then still truthy, and the merge below takes
  // place.
  const changedFrom = "changedFrom" in sent ? Object(Object(sent.changedFrom).customValues) : undefined;
  // Repeats the merge one level down, with the earlier values as `changedFrom`, so that it works
  // on single fields and not on `customValues` as a whole.
  const values = changedFrom && onTopOf(attachment.customValues, { ...sent.customValues, changedFrom });
  return { ...attachment, attachmentTypeId, customValues: values ?? customValues };
}

/** Without `inline` the browser downloads the file under its name. */
function addressOf(request: ViewRequest, { fileId, name }: Attachment): string {
  return signedAddress({ fileId, name: request.query.inline ? undefined : name });
}

function notFound(): Refusal {
  return new Refusal(404, "This attachment doesn't exist any more.");
}
