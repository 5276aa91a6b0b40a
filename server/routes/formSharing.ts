import type { FastifyInstance, FastifyRequest } from "fastify";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import type { Form, Grant } from "../forms/Form.ts";
import { formServicesFor } from "../forms/formServicesFor.ts";
import { listOf } from "../http/listOf.ts";
import { Refusal } from "../http/Refusal.ts";
import { withDefaults } from "../http/withDefaults.ts";
import { withoutLocalFlags } from "../http/withoutLocalFlags.ts";
import type { Server } from "../Server.ts";
import { partnersOf } from "../session/profileOf.ts";
import type { Item } from "../store/Collection.ts";
import { partnerNotes } from "../store/partnerNotes.ts";
import { syncTargets } from "../templates/syncTargets.ts";

interface OneForm {
  Params: { formId: string };
}
interface OnePartner {
  Params: { formId: string; tenantId?: string };
}
interface OneUser {
  Params: { formId: string; userId: string };
}

/** Who may see and edit a document: single users, the one partner it is exchanged with, or several partners. */
export function formSharingRoutes(app: FastifyInstance, { store }: Server): void {
  app.get<OneForm>("/form/:formId/authorizations", async (request) => permitted(request).grants);

  app.put<OneUser>("/form/:formId/authorizations/:userId", async (request) => {
    const form = permitted(request);
    const { userId } = request.params;
    if (store.users.get(userId)?.tenantId !== request.caller.tenantId)
      throw new Refusal(404, "There is no such user.");
    const grant: Grant = withDefaults(
      { ...withoutLocalFlags(request.body), userId },
      { userId, view: true, edit: false },
    );
    store.forms.change(form, { grants: [...grantsWithout(form, userId), grant] });
    return grant;
  });

  app.delete<OneUser>("/form/:formId/authorizations/:userId", async (request) => {
    const form = permitted(request);
    store.forms.change(form, { grants: grantsWithout(form, request.params.userId) });
    return {};
  });

  /** Hands the document to the partner. Without one named, it goes back to the other side. */
  const exchange = async (request: FastifyRequest<OnePartner>) => {
    const form = permitted(request);
    if (form.lockedBy) throw new Refusal(423);
    const own = request.caller.tenantId;
    const partnerId = own === form.tenantId ? request.params.tenantId || form.link?.partnerId : own;
    if (!partnerId) throw new Refusal(400, "The document isn't shared with a partner.");
    mustReceive(partnerId, form);
    const tags = form.content.tags.filter((tagId) => !store.tags.get(tagId)?.clearOnSync);
    const link = { partnerId, holderId: own === form.tenantId ? partnerId : form.tenantId };
    store.forms.change(form, { content: { ...form.content, tags }, link });
    return {};
  };
  app.put<OnePartner>("/form/:formId/sync", exchange);
  app.put<OnePartner>("/form/:formId/sync/:tenantId", exchange);

  app.delete<OneForm>("/form/:formId/sync", async (request) => {
    store.forms.change(owned(request), { link: undefined });
    return {};
  });

  app.post<OneForm & { Body: { tenantId: string; locked?: boolean } }>(
    "/forms/:formId/share",
    async (request) => {
      const form = owned(request);
      const { tenantId, locked = false } = request.body;
      mustReceive(tenantId, form);
      const share = { tenantId, locked: locked === true };
      store.forms.change(form, { shares: [...sharesWithout(form, tenantId), share] });
      return { ...share, name: store.tenants.get(tenantId)?.name };
    },
  );

  app.delete<{ Params: { formId: string; tenantId: string } }>(
    "/forms/:formId/share/:tenantId",
    async (request) => {
      const form = owned(request);
      store.forms.change(form, { shares: sharesWithout(form, request.params.tenantId) });
      return {};
    },
  );

  /** The partners that documents are shared with, and those that their values speak of. */
  app.post<{ Body: { formIds?: string[] } }>("/forms/share/partners", async (request) => {
    const { access } = formServicesFor(store, request);
    const forms = listOf(request.body.formIds).map((formId) => access.get(formId));
    return Object.fromEntries(
      forms.map((form) => [form.formId, suggestPartners(form, request.caller.tenantId)]),
    );
  });

  function suggestPartners(form: Form, own: string): Item[] {
    const settings = store.templates.get(form.content.templateId)?.syncSettings ?? [];
    const keys = settings.flatMap((setting) => setting.syncMatchKeys ?? []);
    const values = form.content.data
      .filter(({ k }) => keys.includes(removeKeyIndices(k)))
      .map(({ v }) => String(v));
    const meant = partnersOf(own, store).filter(({ tenantId }) =>
      partnerNotes(store, own, tenantId).defaultTemplateMatches?.some((match) => values.includes(match)),
    );
    const shared = form.shares.map((share) => share.tenantId);
    const others = meant.map((partner) => partner.tenantId).filter((tenantId) => !shared.includes(tenantId));
    const entries: Item[] = [...form.shares, ...others.map((tenantId) => ({ tenantId }))];
    return entries.map((entry) => ({ ...entry, name: store.tenants.get(String(entry.tenantId))?.name }));
  }

  function permitted(request: FastifyRequest<OneForm>): Form {
    return formServicesFor(store, request).access.get(request.params.formId, "permit");
  }

  function owned(request: FastifyRequest<OneForm>): Form {
    const form = permitted(request);
    if (form.tenantId !== request.caller.tenantId) throw new Refusal(403, "Only the owner can do this.");
    return form;
  }

  function mustReceive(partnerId: string, { content }: Form): void {
    const template = store.templates.get(content.templateId);
    if (!template || syncTargets(store, template).every((partner) => partner.tenantId !== partnerId))
      throw new Refusal(403, "Documents of this template aren't shared with this company.");
  }
}

function grantsWithout({ grants }: Form, userId: string): Grant[] {
  return grants.filter((grant) => grant.userId !== userId);
}

function sharesWithout({ shares }: Form, tenantId: string): Form["shares"] {
  return shares.filter((share) => share.tenantId !== tenantId);
}
