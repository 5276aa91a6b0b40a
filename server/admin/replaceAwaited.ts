import { tellOfSharing } from "../forms/notify.ts";
import { sharesWithout } from "../forms/shareForm.ts";
import type { Server } from "../http/Server.ts";
import type { Form } from "../records/Form.ts";
import type { Tenant } from "../records/records.ts";
import { holdersOf } from "../session/accountsNamed.ts";
import type { Caller } from "../session/Caller.ts";
import { worksFor } from "../session/profileOf.ts";
import type { Store } from "../store/openStore.ts";
import { partnershipOf } from "../store/partnerNotes.ts";
import { mayReceive, receives } from "../templates/syncTargets.ts";
import { awaitedPartners } from "./awaitedPartners.ts";
import { connect } from "./connect.ts";
import { takeBack } from "./createTenant.ts";

/**
 * Whoever has an account gets no second one by an invitation: it makes a company to which nobody will ever come. Once customer
 * service connects the one where they work, that takes its place, with all that was meant for it. Colleagues who were invited
 * with them hear who can give them an account there, as their links are over.
 */
export async function replaceAwaited(
  { store, sendMail }: Server,
  { user }: Caller,
  origin: Tenant,
  partner: Tenant,
): Promise<void> {
  const worksThere = (address: string) =>
    holdersOf(store, address, "").some((holder) => worksFor(holder, partner.tenantId));
  for (const [awaitedId, partnership] of awaitedPartners(store, origin.tenantId)) {
    if (!partnership.invited?.some(worksThere)) continue;
    const awaited = store.tenants.get(awaitedId)!;
    const { templateIds, ...noted } = partnership.notes[origin.tenantId] ?? {};
    const originTemplateIds = templateIds?.filter((templateId) => {
      const template = store.templates.get(templateId);
      return template && receives(awaited, template, partnership);
    });
    connect(store, origin, partner, { ...noted, originTemplateIds });
    const { notes, ...connected } = partnershipOf(store, origin.tenantId, partner.tenantId)!;
    const own = { ...noted, ...notes[origin.tenantId] };
    store.partnerships.put({ ...connected, notes: { ...notes, [origin.tenantId]: own } });
    for (const form of store.forms.each("company", awaitedId)) {
      const moved = store.forms.change(form, handedOver(store, form, awaitedId, partner.tenantId));
      // Those who were invited have never come: the talks are for the people of the partner now.
      for (const channel of store.channels.by("topic", form.formId))
        store.channels.change(channel, {
          members: channel.members.filter(({ tenantId }) => tenantId !== awaitedId),
        });
      tellOfSharing(store, { user, tenant: origin }, partner.tenantId, moved);
    }
    moveTasksAndTalks(store, origin.tenantId, awaitedId, partner.tenantId);
    for (const { userId, email } of takeBack(store, awaited, origin.tenantId)) {
      store.passwordResets.remove(userId);
      if (worksThere(email)) continue;
      await sendMail({
        to: [email],
        subject: "Your invitation to Vexo",
        text: `${partner.name} works with Vexo already, and with ${origin.name} from now on. The link that you got is over: please ask your colleagues who administrate Vexo for an account.`,
      });
    }
  }
}

/** What changes of a document that another company gets in place of the one that has it. Who may not get it doesn't. */
function handedOver(store: Store, form: Form, formerId: string, partnerId: string): Partial<Form> {
  const { link, sharedFrom = {} } = form;
  const shares = sharesWithout(form, formerId);
  const isLinked = link?.partnerId === formerId;
  if (!mayReceive(store, partnerId, form)) return { shares, link: isLinked ? undefined : link };
  const share = form.shares.find(({ tenantId }) => tenantId === formerId);
  const hasShare = shares.some(({ tenantId }) => tenantId === partnerId);
  const holderId = link?.holderId === formerId ? partnerId : form.tenantId;
  return {
    link: isLinked ? { ...link, partnerId, holderId } : link,
    shares: share && !hasShare ? [...shares, { ...share, tenantId: partnerId }] : shares,
    sharedFrom: { [partnerId]: sharedFrom[formerId], ...sharedFrom, [formerId]: undefined },
  };
}

function moveTasksAndTalks(store: Store, originId: string, formerId: string, partnerId: string): void {
  for (const task of store.tasks.each("tenant", originId))
    if (task.assigneePartnerId === formerId) store.tasks.change(task, { assigneePartnerId: partnerId });
  const rolesAt = (tenantId: string) => store.roles.where((role) => role.tenantId === tenantId);
  for (const { roleId, syncInjectOriginId } of rolesAt(formerId)) {
    const copy = rolesAt(partnerId).find((role) => role.syncInjectOriginId === syncInjectOriginId);
    for (const channel of store.channels.by("role", roleId)) {
      const others = channel.roles.filter((role) => role.roleId !== roleId);
      const roles = copy ? [...others, { tenantId: partnerId, roleId: copy.roleId }] : others;
      store.channels.change(channel, { roles });
    }
  }
}
