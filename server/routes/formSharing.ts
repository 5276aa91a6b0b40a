/*
 * Lets a caller who may give rights decide who else has a document: colleagues through grants, one
 * partner through a link that also says who holds the document, or several partners through
 * shares. The handlers fetch the form through permitted or owned, which refuse callers without the
 * right, and then store the change with changeAccess or shareForm. People and partners are told
 * just when they gain something they didn't have. Answers about links and shares are built by
 * linkOf from the changed form, so that a list can be updated without loading it again.
 */
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { Refusal } from "../base/Refusal.ts";
import { asks, count, flag, manyIds, moment, object, some, takes, text, texts } from "../base/schemas.ts";
import { type FormAccess, gives } from "../forms/FormAccess.ts";
import { formServicesFor } from "../forms/formServicesFor.ts";
import { notify, tellOfSharing } from "../forms/notify.ts";
import {
  changeAccess,
  contentSentOn,
  mustNotTakeFromPartner,
  shareForm,
  sharesWithout,
} from "../forms/shareForm.ts";
import type { Api, ApiRequest } from "../http/Api.ts";
import { onTopOf } from "../http/onTopOf.ts";
import type { Server } from "../http/Server.ts";
import { withoutLocalFlags } from "../http/withoutLocalFlags.ts";
import type { Form, Grant } from "../records/Form.ts";
import type { Item } from "../records/Item.ts";
import { partnersOf, worksFor } from "../session/profileOf.ts";
import { doInPortions } from "../store/inPortions.ts";
import { judgedContent } from "../store/judgedContent.ts";
import { partnerNotes } from "../store/partnerNotes.ts";
import { mustBeOpen, mustReceive } from "../templates/syncTargets.ts";

const sentGrant = some({ view: flag, edit: flag, endDate: moment, endCount: count });

/** Who may see and edit a document: single users, the one partner it is exchanged with, or several partners. */
export function formSharingRoutes(app: Api, { store }: Server): void {
  app.get("/form/:formId/authorizations", async (request) =>
    permitted(request).grants.filter(({ userId }) => !isForeign(request, userId)),
  );

  app.put("/form/:formId/authorizations/:userId", takes(sentGrant), async (request) => {
    const form = permitted(request);
    const { writer } = formServicesFor(store, request);
    const { userId } = request.params;
    if (!store.users.get(userId) || isForeign(request, userId))
      throw new Refusal(404, "There is no such user.");
    const stored = form.grants.find((each) => each.userId === userId);
    // changedFrom shows that the sender was changing a grant it had seen. If that grant is gone,
    // creating it anew would undo a colleague's decision.
    if (!stored && "changedFrom" in request.body)
      throw new Refusal(404, "Somebody else has taken this access away.");
    // Fields that weren't sent keep their stored value, and the defaults fill what is still
    // undefined. A first grant with just edit: true gets view true and no end by date or count.
    const sent = onTopOf(stored ?? {}, request.body);
    const { view = true, edit = false, endDate = null, endCount = null } = sent;
    const grant: Grant = { ...withoutLocalFlags(sent), userId, view, edit, endDate, endCount };
    // The user's former grant is left out before the new one is added, so a user has one at most.
    changeAccess(writer, form, { grants: [...grantsWithout(form, userId), grant] });
    const { caller } = request;
    // No news for a grant to oneself, nor when the stored grant already let the user see the
    // document.
    if (userId !== caller.userId && gives(grant, "view") && !(stored && gives(stored, "view")))
      notify(store, { userId, tenantId: caller.tenantId }, form, `${caller.user.name} gave you access`);
    return grant;
  });

  app.delete("/form/:formId/authorizations/:userId", async (request) => {
    const form = permitted(request);
    // A user who no longer exists doesn't count as foreign, so the leftover grant can be removed.
    // Deleting a grant that isn't there succeeds too.
    if (isForeign(request, request.params.userId)) throw new Refusal(404, "There is no such user.");
    const { writer } = formServicesFor(store, request);
    changeAccess(writer, form, { grants: grantsWithout(form, request.params.userId) });
    return {};
  });

  /** Hands the document to the partner. Without one named, it goes back to the other side. */
  const exchange = async (request: ApiRequest) => {
    const { access, writer } = formServicesFor(store, request);
    const own = request.caller.tenantId;
    const seen = access.get(request.params.formId);
    // Handed back already, and the answer was lost. The right to do it went with the document.
    if (seen.link?.partnerId === own && seen.link.holderId !== own) return linkOf(request, seen);
    const form = access.checked(seen, "permit");
    // The owner sends to the partner in the path or, without one, to the partner already linked.
    // Anybody else can only be the partner side, whose own id is used whatever the path says.
    const partnerId = own === form.tenantId ? request.params.tenantId || form.link?.partnerId : own;
    if (!partnerId) throw new Refusal(400, "The document isn't shared with a partner.");
    mustNotTakeFromPartner(store, form, partnerId);
    access.mustBeClosed(form);
    // It can go back to its owner, whatever has become of its template.
    if (partnerId !== own) mustReceive(store, partnerId, form);
    // The holder is the side that receives: the partner when the owner sends, the owner when the
    // partner does.
    const link = { partnerId, holderId: own === form.tenantId ? partnerId : form.tenantId };
    mustBeOpen(store.tenants.get(link.holderId));
    const sent = shareForm(writer, form, partnerId, { content: contentSentOn(store, form, own), link });
    // Compares with the link from before the change. A repeated handover has the same holder and
    // tells nobody again.
    if (link.holderId !== form.link?.holderId) tellOfSharing(store, request.caller, link.holderId, sent);
    return linkOf(request, sent);
  };
  app.put("/form/:formId/sync", exchange);
  app.put("/form/:formId/sync/:tenantId", exchange);

  /** Whoever says from which partner takes it from no other. */
  app.delete("/form/:formId/sync", asks({ tenantId: text }), async (request) => {
    const { writer } = formServicesFor(store, request);
    const form = owned(request);
    if (request.query.tenantId) mustNotTakeFromPartner(store, form, request.query.tenantId);
    const { link, tenantId } = form;
    // Withdrawing a document that the partner holds counts as the partner sending it back, so its
    // content goes through contentSentOn as in an exchange. If the owner holds it, the content
    // stays as it is.
    const isAway = link && link.holderId !== tenantId;
    const content = isAway ? contentSentOn(store, form, link.partnerId) : form.content;
    return linkOf(request, changeAccess(writer, form, { link: undefined, content }));
  });

  app.post("/forms/:formId/share", takes(object({ tenantId: text }, { locked: flag })), async (request) => {
    const form = owned(request);
    const { tenantId, locked = false } = request.body;
    mustReceive(store, tenantId, form);
    const share = { tenantId, locked };
    const others = sharesWithout(form, tenantId);
    const shared = shareForm(formServicesFor(store, request).writer, form, tenantId, {
      shares: [...others, share],
    });
    // Equal lengths mean that the partner had no share yet, and it is told. Sharing again, for
    // example to change locked, replaces the old entry: of two shares one is left in others, and
    // no news goes out.
    if (others.length === form.shares.length) tellOfSharing(store, request.caller, tenantId, shared);
    const { chatChannels } = linkOf(request, shared);
    return { ...share, name: store.tenants.get(tenantId)?.name, chatChannels };
  });

  app.delete("/forms/:formId/share/:tenantId", async (request) => {
    const form = owned(request);
    const { writer } = formServicesFor(store, request);
    const changed = changeAccess(writer, form, { shares: sharesWithout(form, request.params.tenantId) });
    const { chatChannels } = linkOf(request, changed);
    return { chatChannels };
  });

  /** The partners that documents are shared with, and those that their values speak of. */
  const wantedForms = { ...takes(object({ formIds: texts }), manyIds), config: { slow: true } };
  app.post("/forms/share/partners", wantedForms, async (request) => {
    const { access } = formServicesFor(store, request);
    const suggested: Record<string, Item[]> = {};
    await doInPortions(store, new Set(request.body.formIds), (formId) => {
      suggested[formId] = suggestPartners(access.get(formId), access);
    });
    return suggested;
  });

  /** Each side of an exchanged document gives rights to its own people. */
  function isForeign({ caller }: ApiRequest, userId: string): boolean {
    const user = store.users.get(userId);
    return user !== undefined && !worksFor(user, caller.tenantId);
  }

  /** What a new or ended link changes about the listed document. */
  function linkOf(request: ApiRequest, form: Form): Item {
    const { views } = formServicesFor(store, request);
    const { sync, editable, permissible, lockedBy, chatChannels } = views.listed(form);
    return { sync, editable, permissible, lockedBy, chatChannels };
  }

  // Suggests partners to the owner only, and other callers get an empty list. Values are taken
  // from the entries that the caller may read and whose key, without row indices, is one of the
  // template's match keys. A partner is meant if one of its defaultTemplateMatches equals such a
  // value exactly.
  function suggestPartners(form: Form, access: FormAccess): Item[] {
    const own = access.caller.tenantId;
    if (form.tenantId !== own) return [];
    const { syncSettings = [] } = store.templates.get(form.content.templateId) ?? {};
    const keys = syncSettings.flatMap((setting) => setting.syncMatchKeys ?? []);
    const { data } = access.restrictionOf(form).readable(judgedContent(store, form));
    const values = data.filter(({ k }) => keys.includes(removeKeyIndices(k))).map(({ v }) => String(v));
    const meant = partnersOf(own, store).filter(
      ({ tenantId, disabled }) =>
        !disabled &&
        partnerNotes(store, own, tenantId).defaultTemplateMatches?.some((match) => values.includes(match)),
    );
    const shared = form.shares.map((share) => share.tenantId);
    const others = meant.map((partner) => partner.tenantId).filter((tenantId) => !shared.includes(tenantId));
    // Existing shares come first and keep their locked flag. Partners that are merely suggested
    // have none, and one that already has a share isn't listed twice.
    const entries: Item[] = [...form.shares, ...others.map((tenantId) => ({ tenantId }))];
    return entries.map((entry) => ({ ...entry, name: store.tenants.get(String(entry.tenantId))?.name }));
  }

  function permitted(request: ApiRequest): Form {
    return formServicesFor(store, request).access.get(request.params.formId, "permit");
  }

  // For changes that a partner may not make even with the right to give access: whoever passes
  // permitted must also belong to the owning company.
  function owned(request: ApiRequest): Form {
    const form = permitted(request);
    if (form.tenantId !== request.caller.tenantId) throw new Refusal(403, "Only the owner can do this.");
    return form;
  }
}

function grantsWithout({ grants }: Form, userId: string): Grant[] {
  return grants.filter((grant) => grant.userId !== userId);
}
