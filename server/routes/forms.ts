import { isMongoObjectId } from "../../src/base/values/ids.ts";
import { changedForm, contentFrom, newForm } from "../forms/contentFrom.ts";
import type { Form } from "../forms/Form.ts";
import { formServicesFor } from "../forms/formServicesFor.ts";
import { historyOf } from "../forms/historyOf.ts";
import { relativesOf } from "../forms/relativesOf.ts";
import { formQuery, selectForms } from "../forms/selectForms.ts";
import { takeAttachments } from "../forms/takeAttachments.ts";
import type { Api } from "../http/Api.ts";
import { jsonText } from "../http/jsonText.ts";
import { Refusal } from "../http/Refusal.ts";
import { asks, count, flag, megabyte, takes, text } from "../http/schemas.ts";
import type { Server } from "../Server.ts";
import { newId } from "../store/newId.ts";

const usualLimit = 100;
const documentLimits = { bytes: 32 * megabyte };

/** Documents: finding, reading, taking them for editing and sending them back. */
export function formRoutes(app: Api, { store }: Server): void {
  app.get("/form", asks({ ...formQuery.properties, limit: count }), async (request) => {
    const { access, views } = formServicesFor(store, request);
    const { forms, total } = selectForms(access, request.query).page(request.query.limit || usualLimit);
    return { forms: forms.map((form) => views.listed(form)), total };
  });

  app.get("/form/id", async (_request, reply) => jsonText(reply, newId()));

  app.get("/form/:formId", asks({ applyLock: flag, versionTimestamp: text }), async (request) => {
    const { access, views } = formServicesFor(store, request);
    const { applyLock, versionTimestamp } = request.query;
    const form = access.get(request.params.formId, applyLock ? "edit" : "view");
    if (applyLock) return views.whole(lock(form, request.caller.userId, views.isLockedByTag(form)));
    return views.whole(form, versionTimestamp ? contentAt(form, versionTimestamp) : form.content);
  });

  app.post("/form", takes(newForm, documentLimits), async (request) => {
    const { access, views, writer } = formServicesFor(store, request);
    const content = contentFrom(request.body);
    const { formId } = request.body;
    if (isKnown(formId, content.creatorUUID)) throw new Refusal(409);
    const created = writer.create(content, isMongoObjectId(formId) ? formId : newId());
    for (const replacedId of content.replaceFormIds ?? []) {
      const replaced = store.forms.get(replacedId);
      if (replaced && access.may("delete", replaced)) writer.remove(replaced);
    }
    return views.whole(store.forms.put(takeAttachments(store, created, request.body)));
  });

  app.put("/form/:formId", takes(changedForm, documentLimits), async (request) => {
    const { access, views, writer } = formServicesFor(store, request);
    const form = access.get(request.params.formId, "edit");
    const content = contentFrom(request.body);
    if (form.lockedBy && form.lockedBy !== request.caller.userId) throw new Refusal(423);
    if (content.lastChange < form.content.lastChange) throw new Refusal(409);
    const updated = writer.update(form, content);
    return views.whole(store.forms.put(takeAttachments(store, updated, request.body)));
  });

  app.delete("/form/:formId", async (request) => {
    const { access, writer } = formServicesFor(store, request);
    writer.remove(access.get(request.params.formId, "delete"));
    return {};
  });

  /** Devices free documents that the server never saw, too. Nobody's work is kept for somebody who is away. */
  app.delete("/form/:formId/lock", async (request) => {
    if (!store.forms.get(request.params.formId)) return {};
    const { access } = formServicesFor(store, request);
    const form = access.get(request.params.formId);
    if (form.lockedBy !== request.caller.userId) access.get(form.formId, "edit");
    store.forms.change(form, { lockedBy: undefined });
    return {};
  });

  app.get("/form/:formId/tree", async (request) => {
    const { access, views } = formServicesFor(store, request);
    return { children: relativesOf(access.get(request.params.formId), access, (form) => views.listed(form)) };
  });

  app.get("/form/:formId/history", async (request) => {
    const { formId } = formServicesFor(store, request).access.get(request.params.formId);
    return historyOf(
      store.formVersions.by("form", formId),
      (userId) => store.users.get(userId)?.name ?? userId,
      (tagId) => store.tags.get(tagId)?.name ?? tagId,
    );
  });

  function lock(form: Form, userId: string, isLockedByTag: boolean): Form {
    if ((form.lockedBy && form.lockedBy !== userId) || isLockedByTag) throw new Refusal(423);
    return store.forms.change(form, { lockedBy: userId, takenTags: form.content.tags });
  }

  function contentAt({ formId }: Form, timestamp: string): Form["content"] {
    const version = store.formVersions.last("form", formId, { upTo: timestamp });
    if (!version) throw new Refusal(404, "This version doesn't exist any more.");
    return version.content;
  }

  /** A device that never got its answer sends the document again: under a local id only its creator tells. */
  function isKnown(formId: string | undefined, creatorUUID?: string): boolean {
    if (formId && store.forms.get(formId)) return true;
    return Boolean(creatorUUID && store.forms.first("creator", creatorUUID));
  }
}
