/*
 * Answers the HTTP requests about the companies that a tenant works with: its supply chain as a
 * tree or CSV, the plain list of partners, billing dates, invitations and the notes on a partner.
 * Partnerships, tenants and documents come from the shared store. `describe` joins a company's own
 * record with what the caller's tenant noted about it, and the tree, both CSV files and the answer
 * to a change are built on it. Notes lie in the partnership under the id of the tenant that wrote
 * them, so the two sides don't overwrite each other. An invitation can name a document, which
 * `share` then passes on to the invited company.
 */
import { idToDate } from "../../src/base/values/ids.ts";
import { awaitedPartners } from "../admin/awaitedPartners.ts";
import { countryName } from "../admin/countries.ts";
import { invitePartner, newTenant } from "../admin/createTenant.ts";
import { supplyChain } from "../admin/supplyChain.ts";
import { Refusal } from "../base/Refusal.ts";
import { asks, flag, some, takes, text, texts } from "../base/schemas.ts";
import type { FormAccess } from "../forms/FormAccess.ts";
import type { FormWriter } from "../forms/FormWriter.ts";
import { formServicesFor } from "../forms/formServicesFor.ts";
import { tellOfSharing } from "../forms/notify.ts";
import { contentSentOn, mustNotTakeFromPartner, shareForm } from "../forms/shareForm.ts";
import type { Api } from "../http/Api.ts";
import { onTopOf } from "../http/onTopOf.ts";
import type { Server } from "../http/Server.ts";
import { sendCsv } from "../http/sendCsv.ts";
import type { Form } from "../records/Form.ts";
import type { Partnership } from "../records/records.ts";
import type { Caller } from "../session/Caller.ts";
import { companiesOf } from "../store/FormTable.ts";
import type { Store } from "../store/openStore.ts";
import { partnershipsOf } from "../store/partnerNotes.ts";
import { updateAllCopies } from "../templates/handedOn.ts";
import { mustReceive } from "../templates/syncTargets.ts";

/**
 * Serves twice: as part of the schema of a change, and as the list of members that are stored as
 * notes. `connectionDisabled` is left out since it belongs to the partnership itself, not to one
 * side's notes.
 */
const notedMembers = {
  shortName: text,
  codeName: text,
  labels: texts,
  defaultTemplateMatches: texts,
  chatPermission: text,
};

/**
 * Both what the options route offers and what a change of notes is checked against, so a new entry
 * is offered and accepted at once.
 */
const chatPermissions = [
  { name: "None", value: "none" },
  { name: "Read", value: "read" },
  { name: "Read And Reply", value: "readReply" },
  { name: "Read, Reply And Start Conversations", value: "readReplyInitiate" },
];

const partnerColumns = {
  clientId: "Partner Id",
  name: "Organization Name",
  shortName: "Short Name",
  codeName: "Code",
  labels: "Labels",
  tier: "Tier",
  country: "Country",
  category: "Category",
  partnerOf: "Partner Of",
  active: "Active",
  connectedAt: "Connected At",
};

const transactionColumns = {
  date: "Date",
  clientId: "Partner Id",
  name: "Organization Name",
  transaction: "Transaction",
};

/** When the first of a company's documents arrived, by the time in its id; also when it has been deleted since. */
function firstUploadOf({ forms, deletedForms }: Store, tenantId: string): string | undefined {
  const first = [forms.oldest("tenant", tenantId), deletedForms.first("tenant", tenantId)];
  // Sorting the ids as text puts the earliest first, as they begin with their time. A lookup that
  // finds nothing adds nothing to the list; when both do, `formId` is undefined and so is the
  // result.
  const [formId] = first.flatMap((form) => form?.formId ?? []).sort();
  return idToDate(formId)?.toISOString();
}

/** The companies that a tenant works with, and what it notes about them. */
export function partnerRoutes(app: Api, server: Server): void {
  const { store } = server;

  app.get("/partner/tree", asks({ detailed: flag }), async ({ caller, query }) => {
    caller.mustHave("PartnerAdmin");
    // The first upload takes two lookups per company, so it is only looked up when the query asks
    // for details.
    const nodeOf = (clientId: string, partnership?: Partnership) => ({
      ...describe(caller, clientId, partnership),
      firstUploadAt: query.detailed ? firstUploadOf(store, clientId) : undefined,
      leaf: true,
      children: [] as object[],
    });
    // The caller's own company is the root. It has no partnership with itself, so its notes are
    // empty.
    const nodes = new Map([[caller.tenantId, nodeOf(caller.tenantId)]]);
    for (const [clientId, { partnership, parentId }] of supplyChain(store, caller.tenantId)) {
      // A parent must be in the map before its children, which relies on `supplyChain` naming a
      // company after the one that leads to it. In a chain from A to B to C, C has the `parentId`
      // B and is put under B's node.
      const [node, parent] = [nodeOf(clientId, partnership), nodes.get(parentId)!];
      nodes.set(clientId, node);
      parent.children.push(node);
      parent.leaf = false;
    }
    return { children: [nodes.get(caller.tenantId)] };
  });

  app.get("/partner/list", async ({ caller }) => {
    const awaited = awaitedPartners(store, caller.tenantId);
    // Only direct partners, unlike the tree. A partner without a tenant record is still listed, by
    // its id alone, while `describe` can't do without that record.
    return [...partnershipsOf(store, caller.tenantId).keys()].map((clientId) => {
      const { name, category, disabled } = store.tenants.get(clientId) ?? {};
      return { clientId, name, category, disabled, isAwaited: awaited.has(clientId) };
    });
  });

  app.get("/partner/options/chat/permissions", async () => chatPermissions);

  app.get("/partners/csv", async ({ caller }, reply) => {
    caller.mustServe();
    // One row for each company of the chain, however far down. `active` is "No" as soon as either
    // the company or the connection to it is disabled.
    const rows = [...supplyChain(store, caller.tenantId)].map(([clientId, { partnership, parentId }]) => {
      const partner = describe(caller, clientId, partnership);
      return {
        ...partner,
        labels: partner.labels.join(", "),
        partnerOf: store.tenants.get(parentId)?.name,
        active: partner.disabled || partner.connectionDisabled ? "No" : "Yes",
      };
    });
    return sendCsv(reply, "partners.csv", partnerColumns, rows);
  });

  /** What a company is billed by: when each of its partners came, began to work, and began to count. */
  app.get("/partner/billing/transactions", async ({ caller }, reply) => {
    caller.mustServe();
    const rows = [...partnershipsOf(store, caller.tenantId)].flatMap(([clientId, partnership]) => {
      const { name, connectedAt, billingStart } = describe(caller, clientId, partnership);
      const dayOf = (moment?: string) => moment && caller.dayOf(Date.parse(moment));
      // The member names end up as the text of the "Transaction" column. `billingStart` is just
      // cut to its first ten characters, so "2024-03-01T00:00:00.000Z" gives "2024-03-01", while
      // the other two moments go through the caller's `dayOf`.
      const dates = {
        Connected: dayOf(connectedAt),
        "First upload": dayOf(firstUploadOf(store, clientId)),
        "Billing start": billingStart?.slice(0, 10),
      };
      // One row per known date: a partner that is connected and has uploaded, but has no billing
      // start, gives two rows.
      return Object.entries(dates).flatMap(([transaction, date]) =>
        date ? { date, clientId, name, transaction } : [],
      );
    });
    // Compares the days as text, which is the order of time as long as they are written year
    // first. Rows of the same day keep the order in which they were gathered.
    rows.sort((a, b) => a.date.localeCompare(b.date));
    return sendCsv(reply, "billing-transactions.csv", transactionColumns, rows);
  });

  /** Open to every user: documents invite, too. */
  app.post("/partner", takes(newTenant), async (request) => {
    const { caller, body } = request;
    const { access, writer } = formServicesFor(store, request);
    // Looked up before the invitation, so that a document that is unknown or belongs to someone
    // else stops the request before any company is invited.
    const form = body.originFormId ? ownForm(access, body.originFormId) : undefined;
    const { tenantId, name } = await invitePartner(server, request, body);
    const shared = form && share(writer, form, tenantId);
    // `shared` is undefined without a document and when the partner has it already; nobody is
    // notified then.
    if (shared) tellOfSharing(store, caller, tenantId, shared);
    return { clientId: tenantId, name };
  });

  app.put(
    "/partner/:clientId",
    takes(some({ ...notedMembers, connectionDisabled: flag })),
    async ({ caller, body, params: { clientId } }) => {
      caller.mustHave("PartnerAdmin");
      // Searches the whole supply chain, so notes can also be kept on companies that are partners
      // of partners.
      const partnership = supplyChain(store, caller.tenantId).get(clientId)?.partnership;
      if (!partnership) throw new Refusal(404, "This company is no partner of yours.");
      const noted = partnership.notes[caller.tenantId] ?? {};
      const changed = onTopOf({ ...noted, connectionDisabled: partnership.connectionDisabled }, body);
      const { connectionDisabled = partnership.connectionDisabled } = changed;
      // `Boolean` makes a missing value and false the same, so sending false for a connection that
      // was never disabled doesn't count as a switch. Only a real switch needs the further right.
      if (Boolean(connectionDisabled) !== Boolean(partnership.connectionDisabled)) caller.mustServe();
      if (changed.chatPermission && !chatPermissions.some(({ value }) => value === changed.chatPermission))
        throw new Refusal(400, "There is no such chat permission.");
      // Keeps `connectionDisabled` and members unknown to `notedMembers` out of the notes.
      // `Object.hasOwn` also keeps out inherited names such as "toString".
      const sent = Object.entries(changed).filter(([member]) => Object.hasOwn(notedMembers, member));
      const own = { ...noted, ...Object.fromEntries(sent) };
      // Copies the notes of the other side along and replaces only those under the caller's
      // tenant.
      const notes = { ...partnership.notes, [caller.tenantId]: own };
      const next = store.partnerships.change(partnership, { notes, connectionDisabled });
      // Has to follow the change, as it gets nothing but the store and would otherwise work with
      // the former notes.
      updateAllCopies(store);
      return describe(caller, clientId, next);
    },
  );

  function ownForm(access: FormAccess, formId: string): Form {
    const form = access.get(formId, "permit");
    // Being permitted to reach a document isn't enough: one that came from another company can't
    // be passed on this way.
    if (form.tenantId !== access.caller.tenantId) throw new Refusal(403, "Only the owner can do this.");
    return form;
  }

  /** Returns the changed document, or nothing when the partner has it already. */
  function share(writer: FormWriter, form: Form, partnerId: string): Form | undefined {
    mustReceive(store, partnerId, form);
    // Comes before the checks below, so sharing again with the same company does nothing instead
    // of being refused.
    if (companiesOf(form).includes(partnerId)) return;
    // With such a template, a document can be with several partners at a time: the new one is
    // added to `shares`, unlocked, and the link stays as it is. Any other document is handed to
    // one partner by its link, which also makes that partner the holder, and therefore has to pass
    // two more checks.
    if (store.templates.get(form.content.templateId)?.isMultiPartnerSharing)
      return shareForm(writer, form, partnerId, {
        shares: [...form.shares, { tenantId: partnerId, locked: false }],
      });
    mustNotTakeFromPartner(store, form, partnerId);
    writer.access.mustBeClosed(form);
    return shareForm(writer, form, partnerId, {
      content: contentSentOn(store, form, writer.access.caller.tenantId),
      link: { partnerId, holderId: partnerId },
    });
  }

  function describe(caller: Caller, clientId: string, partnership?: Partnership) {
    const { name, shortName, country, category, tier, disabled, billingStart } = store.tenants.get(clientId)!;
    // Without a partnership, or before the caller's tenant has noted anything, the defaults below
    // apply. A noted short name goes before the one that the company gave itself.
    const notes = partnership?.notes[caller.tenantId] ?? {};
    return {
      clientId,
      name,
      shortName: notes.shortName ?? shortName,
      codeName: notes.codeName,
      labels: notes.labels ?? [],
      tier,
      country: countryName(country),
      category,
      defaultTemplateMatches: notes.defaultTemplateMatches ?? [],
      chatPermission: notes.chatPermission,
      disabled: disabled === true,
      connectionDisabled: partnership?.connectionDisabled === true,
      connectedAt: partnership?.connectedAt,
      billingStart,
    };
  }
}
