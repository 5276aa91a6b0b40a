import type { FastifyInstance, FastifyRequest } from "fastify";
import { clock } from "../../src/base/dates/clock.ts";
import { signedAddress } from "../files/signedAddresses.ts";
import { attachmentsOf, describeAttachment } from "../forms/attachmentsOf.ts";
import type { Attachment, Form } from "../forms/Form.ts";
import { FormAccess } from "../forms/FormAccess.ts";
import { jsonText } from "../http/jsonText.ts";
import { Refusal } from "../http/Refusal.ts";
import { readUploads } from "../http/readUploads.ts";
import { withoutLocalFlags } from "../http/withoutLocalFlags.ts";
import type { Server } from "../Server.ts";
import { newId } from "../store/newId.ts";
import type { Template } from "../templates/Template.ts";
import { visibleTemplates } from "../templates/visibleTemplates.ts";

interface OneForm {
  Params: { formId: string };
}
interface OneAttachment {
  Params: { formId: string; id: string };
}
interface UploadOptions {
  Querystring: {
    key?: string;
    phantom?: string;
    attachmentTypeId?: string;
    passToChildren?: string;
    passToPartners?: string;
  };
}
interface ViewOptions {
  Querystring: { inline?: string };
}

/** Files of any kind that belong to documents and templates. */
export function attachmentRoutes(app: FastifyInstance, { store, files }: Server): void {
  app.get<OneForm>("/form/:formId/attach", async (request) => {
    const access = new FormAccess(store, request.caller);
    return attachmentsOf(access.get(request.params.formId), access);
  });

  /** Those of a document that is only on a device wait until the document arrives. */
  app.post<OneForm & UploadOptions>("/form/:formId/attach", async (request) => {
    const access = new FormAccess(store, request.caller);
    if (request.query.phantom === "true") {
      const waiting = await receive(request);
      return waiting.map((attachment) => store.waitingAttachments.put(attachment));
    }
    access.get(request.params.formId, "edit");
    const added = (await receive(request)).map((attachment) => ({ ...attachment, attachmentId: newId() }));
    const form = access.get(request.params.formId, "edit");
    store.forms.change(form, { attachments: [...form.attachments, ...added] });
    return added.map((attachment) => describeAttachment(attachment, form, access));
  });

  app.put<OneAttachment>("/form/:formId/attach/:id", async (request) => {
    const { keys, passToChildren, passToPartners } = withoutLocalFlags(request.body);
    return change(request, (attachment) => ({
      ...attachment,
      keys: Array.isArray(keys) ? keys.map(String) : attachment.keys,
      passToChildren: typeof passToChildren === "boolean" ? passToChildren : attachment.passToChildren,
      passToPartners: typeof passToPartners === "boolean" ? passToPartners : attachment.passToPartners,
    }));
  });

  app.delete<OneAttachment>("/form/:formId/attach/:id", async (request) =>
    change(request, (attachment) => ({
      ...attachment,
      deletedAt: new Date(clock.now()).toISOString(),
      deletedBy: request.caller.userId,
    })),
  );

  app.delete<OneAttachment>("/form/:formId/attach/:id/phantom", async ({ caller, params }) => {
    const { fileId } = waitingOf(caller.userId, params.id);
    store.waitingAttachments.remove(fileId);
    await files.remove(fileId);
    return {};
  });

  app.get<OneAttachment & ViewOptions>("/form/:formId/attach/:id/url", async (request, reply) => {
    const { caller, params } = request;
    const waiting = store.waitingAttachments.get(params.id);
    return jsonText(reply, addressOf(request, waiting ? waitingOf(caller.userId, params.id) : find(request)));
  });

  /** The type and its values belong to the attachment wherever it is seen, in a partner's documents too. */
  app.put<{ Params: { id: string } }>("/attachments/:id", async (request) => {
    const { attachmentTypeId, customValues } = withoutLocalFlags(request.body);
    const members = { attachmentTypeId: String(attachmentTypeId ?? ""), customValues: Object(customValues) };
    const access = new FormAccess(store, request.caller);
    const holds = (attachment: { attachmentId?: unknown }) => attachment.attachmentId === request.params.id;

    const form = access.all().find((each) => each.attachments.some(holds));
    if (form) {
      access.get(form.formId, "edit");
      replace(form, request.params.id, (attachment) => ({ ...attachment, ...members }));
      return {};
    }
    const template = store.templates.find((each) => each.attachments.some(holds));
    if (template?.tenantId !== request.caller.tenantId || !template) throw notFound();
    request.caller.mustHave("TemplateDesign");
    const attachments = template.attachments.map((each) => (holds(each) ? { ...each, ...members } : each));
    store.templates.change(template, { attachments });
    return {};
  });

  app.get<{ Params: { id: string } } & ViewOptions>("/attachments/:id/url", async (request, reply) => {
    const attachments = visibleTemplates(store, request.caller).flatMap((template) => template.attachments);
    const attachment = attachments.find((each) => each.attachmentId === request.params.id);
    if (!attachment) throw notFound();
    return jsonText(reply, addressOf(request, attachment as Attachment));
  });

  app.post<{ Params: { templateId: string } } & UploadOptions>(
    "/template/:templateId/attach",
    async (request) => {
      designed(request);
      const added = (await receive(request)).map((attachment) => ({ ...attachment, attachmentId: newId() }));
      const template = designed(request);
      store.templates.change(template, { attachments: [...template.attachments, ...added] });
      return added;
    },
  );

  app.delete<{ Params: { templateId: string; id: string } }>(
    "/template/:templateId/attach/:id",
    async (request) => {
      const template = designed(request);
      const attachments = template.attachments.filter((each) => each.attachmentId !== request.params.id);
      store.templates.change(template, { attachments });
      return {};
    },
  );

  async function receive(request: FastifyRequest<UploadOptions>): Promise<Attachment[]> {
    const { caller, query } = request;
    const uploads = await readUploads(request);
    return Promise.all(
      uploads.map(async ({ name, type, bytes }) => ({
        attachmentId: "",
        fileId: (await files.add(bytes, type, caller)).fileId,
        tenantId: caller.tenantId,
        name,
        keys: query.key ? [query.key] : [],
        createdAt: new Date(clock.now()).toISOString(),
        owner: caller.userId,
        passToChildren: query.passToChildren === "true",
        passToPartners: query.passToPartners === "true",
        attachmentTypeId: query.attachmentTypeId || undefined,
        customValues: {},
      })),
    );
  }

  function change(request: FastifyRequest<OneAttachment>, update: (attachment: Attachment) => Attachment) {
    const access = new FormAccess(store, request.caller);
    const form = access.get(request.params.formId, "edit");
    const attachment = form.attachments.find((each) => each.attachmentId === request.params.id);
    if (!attachment) throw notFound();
    if (attachment.tenantId !== request.caller.tenantId)
      throw new Refusal(403, "This attachment belongs to a partner.");
    replace(form, attachment.attachmentId, update);
    return describeAttachment(update(attachment), form, access);
  }

  function replace(form: Form, attachmentId: string, update: (attachment: Attachment) => Attachment): void {
    const attachments = form.attachments.map((each) =>
      each.attachmentId === attachmentId ? update(each) : each,
    );
    store.forms.change(form, { attachments });
  }

  function find({ caller, params }: FastifyRequest<OneAttachment>): Attachment {
    const access = new FormAccess(store, caller);
    const visible = attachmentsOf(access.get(params.formId), access);
    const attachment = visible.find((each) => each.attachmentId === params.id || each.fileId === params.id);
    if (!attachment) throw notFound();
    return attachment;
  }

  function waitingOf(userId: string, fileId: string): Attachment {
    const waiting = store.waitingAttachments.get(fileId);
    if (waiting?.owner !== userId || !waiting) throw notFound();
    return waiting;
  }

  function designed({ caller, params }: FastifyRequest<{ Params: { templateId: string } }>): Template {
    caller.mustHave("TemplateDesign");
    const template = store.templates.get(params.templateId);
    if (template?.tenantId !== caller.tenantId || !template) throw new Refusal(404);
    return template;
  }
}

/** Without `inline` the browser downloads the file under its name. */
function addressOf(request: FastifyRequest<ViewOptions>, { fileId, name }: Attachment): string {
  return signedAddress(request, { fileId, name: request.query.inline === "true" ? undefined : name });
}

function notFound(): Refusal {
  return new Refusal(404, "This attachment doesn't exist any more.");
}
