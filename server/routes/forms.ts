import type { FastifyInstance } from "fastify";
import { isMongoObjectId } from "../../src/base/values/ids.ts";
import { contentFrom } from "../forms/contentFrom.ts";
import type { Form } from "../forms/Form.ts";
import { formServicesFor } from "../forms/formServicesFor.ts";
import { historyOf } from "../forms/historyOf.ts";
import { relativesOf } from "../forms/relativesOf.ts";
import { type FormQuery, selectForms } from "../forms/selectForms.ts";
import { takeAttachments } from "../forms/takeAttachments.ts";
import { jsonText } from "../http/jsonText.ts";
import { listOf } from "../http/listOf.ts";
import { Refusal } from "../http/Refusal.ts";
import type { Server } from "../Server.ts";
import { newId } from "../store/newId.ts";

const usualLimit = 100;

interface OneForm {
  Params: { formId: string };
}

/** Documents: finding, reading, taking them for editing and sending them back. */
export function formRoutes(app: FastifyInstance, { store }: Server): void {
  app.get<{ Querystring: FormQuery }>("/form", async (request) => {
    const { access, views } = formServicesFor(store, request);
    const found = selectForms(access.all(), request.query);
    const shown = found.slice(0, Number(request.query.limit) || usualLimit);
    return { forms: shown.map((form) => views.listed(form)), total: found.length };
  });

  app.get("/form/id", async (_request, reply) => jsonText(reply, newId()));

  app.get<OneForm & { Querystring: { applyLock?: string; versionTimestamp?: string } }>(
    "/form/:formId",
    async (request) => {
      const { access, views } = formServicesFor(store, request);
      const { applyLock, versionTimestamp } = request.query;
      const form = access.get(request.params.formId, applyLock === "true" ? "edit" : "view");
      if (applyLock === "true")
        return views.whole(lock(form, request.caller.userId, views.isLockedByTag(form)));
      return views.whole(form, versionTimestamp ? contentAt(form, versionTimestamp) : form.content);
    },
  );

  app.post("/form", async (request) => {
    const { access, views, writer } = formServicesFor(store, request);
    const content = contentFrom(request.body);
    const { formId } = request.body as { formId?: string };
    if (isKnown(formId, content.creatorUUID)) throw new Refusal(409);
    const created = writer.create(content, isMongoObjectId(formId) ? formId : newId());
    for (const replacedId of listOf(content.replaceFormIds)) {
      const replaced = store.forms.get(String(replacedId));
      if (replaced && access.may("delete", replaced)) writer.remove(replaced);
    }
    return views.whole(store.forms.put(takeAttachments(store, created, request.body)));
  });

  app.put<OneForm>("/form/:formId", async (request) => {
    const { access, views, writer } = formServicesFor(store, request);
    const form = access.get(request.params.formId, "edit");
    const content = contentFrom(request.body);
    if (form.lockedBy && form.lockedBy !== request.caller.userId) throw new Refusal(423);
    if (content.lastChange < form.content.lastChange) throw new Refusal(409);
    const updated = writer.update(form, content);
    return views.whole(store.forms.put(takeAttachments(store, updated, request.body)));
  });

  app.delete<OneForm>("/form/:formId", async (request) => {
    const { access, writer } = formServicesFor(store, request);
    writer.remove(access.get(request.params.formId, "delete"));
    return {};
  });

  /** Devices free documents that the server never saw, too. Nobody's work is kept for somebody who is away. */
  app.delete<OneForm>("/form/:formId/lock", async (request) => {
    if (!store.forms.get(request.params.formId)) return {};
    const { access } = formServicesFor(store, request);
    const form = access.get(request.params.formId);
    if (form.lockedBy !== request.caller.userId) access.get(form.formId, "edit");
    store.forms.change(form, { lockedBy: undefined });
    return {};
  });

  app.get<OneForm>("/form/:formId/tree", async (request) => {
    const { access, views } = formServicesFor(store, request);
    return { children: relativesOf(access.get(request.params.formId), access, (form) => views.listed(form)) };
  });

  app.get<OneForm>("/form/:formId/history", async (request) => {
    const { formId } = formServicesFor(store, request).access.get(request.params.formId);
    return historyOf(
      store.formVersions.where((version) => version.formId === formId),
      (userId) => store.users.get(userId)?.name ?? userId,
      (tagId) => store.tags.get(tagId)?.name ?? tagId,
    );
  });

  function lock(form: Form, userId: string, isLockedByTag: boolean): Form {
    if ((form.lockedBy && form.lockedBy !== userId) || isLockedByTag) throw new Refusal(423);
    return store.forms.change(form, { lockedBy: userId, takenTags: form.content.tags });
  }

  function contentAt({ formId }: Form, timestamp: string): Form["content"] {
    const versions = store.formVersions.where(
      (version) => version.formId === formId && version.timestamp <= timestamp,
    );
    const version = versions.at(-1);
    if (!version) throw new Refusal(404, "This version doesn't exist any more.");
    return version.content;
  }

  /** A device that never got its answer sends the document again: under a local id only its creator tells. */
  function isKnown(formId: string | undefined, creatorUUID: unknown): boolean {
    if (formId && store.forms.get(formId)) return true;
    return (
      Boolean(creatorUUID) &&
      store.forms.find((form) => form.content.creatorUUID === creatorUUID) !== undefined
    );
  }
}
