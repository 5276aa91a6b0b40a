import type { TopicReference, UserIdentity } from "../../src/base/transfer/chatProtocol.ts";
import { Refusal } from "../base/Refusal.ts";
import { type Channel, tenantIdsOf } from "../records/Channel.ts";
import type { Caller } from "../session/Caller.ts";
import { worksFor } from "../session/profileOf.ts";
import { companiesOf, partnersOf } from "../store/FormTable.ts";
import type { Store } from "../store/openStore.ts";
import { companyWhere, FormAccess } from "./FormAccess.ts";

export function maySeeTopic(store: Store, caller: Caller, { topicId, topicType }: TopicReference): boolean {
  if (topicType === "taskEvent") return store.tasks.get(topicId)?.tenantId === caller.tenantId;
  const form = store.forms.get(topicId);
  return form !== undefined && new FormAccess(store, caller).may("view", form);
}

/** Whether a document that the caller may not see is still there. The talk about a deleted one stays with its members. */
export function isWithheld(store: Store, caller: Caller, { topicId }: TopicReference): boolean {
  const form = store.forms.get(topicId);
  return form !== undefined && !new FormAccess(store, caller).may("view", form);
}

/** The company whose document or task it is. Nothing once that is deleted. */
export function ownerOf(store: Store, { topicId }: TopicReference): string | undefined {
  return (store.forms.get(topicId) ?? store.tasks.get(topicId))?.tenantId;
}

/**
 * Whether a company that has the topics may know what is said about them. A document can have several partners, at once
 * or in turn: what its owner says to one is not for the others, and what was said before a partner got it isn't for that one.
 */
export function isMeantFor(store: Store, channel: Channel, tenantId: string): boolean {
  const companies = tenantIdsOf(channel);
  return channel.topics.every((topic) => {
    const ownerId = ownerOf(store, topic);
    if ([ownerId, ...companies].includes(tenantId)) return true;
    const sharedFrom = store.forms.get(topic.topicId)?.sharedFrom?.[tenantId] ?? "";
    return channel.createdAt > sharedFrom && companies.every((id) => id === ownerId);
  });
}

/**
 * Partners that have one of the caller's documents and may know what is said about it, though nobody there takes part.
 * Partners aren't told of each other.
 */
export function onlookersOf(store: Store, channel: Channel, { tenantId }: Caller): string[] {
  const forms = channel.topics.flatMap(({ topicId }) => store.forms.get(topicId) ?? []);
  return forms
    .filter((form) => form.tenantId === tenantId)
    .flatMap(partnersOf)
    .filter((partnerId) => isMeantFor(store, channel, partnerId));
}

/**
 * Whether a talk goes on with those who have the topics now: all who take part do, and of several partners, one may know what
 * is said. Documents go from one to the next, and back.
 */
export function goesOn(store: Store, channel: Channel): boolean {
  return channel.topics.every(({ topicId }) => {
    const form = store.forms.get(topicId);
    if (!form) return true;
    const partnerIds = partnersOf(form);
    return (
      tenantIdsOf(channel).every((id) => companiesOf(form).includes(id)) &&
      (!partnerIds.length || partnerIds.some((id) => isMeantFor(store, channel, id)))
    );
  });
}

/** Whether administrators have switched off the chat about documents of this template. */
export function isSwitchedOff(store: Store, { topicId }: TopicReference): boolean {
  const template = store.templates.get(store.forms.get(topicId)?.content.templateId ?? "");
  return Boolean(Object(template?.chatSettings).isDisabled);
}

export function mustAllowChat(store: Store, caller: Caller, topic: TopicReference): void {
  if (!maySeeTopic(store, caller, topic)) throw new Refusal(404, "This topic doesn't exist any more.");
  if (isSwitchedOff(store, topic))
    throw new Refusal(403, "The chat is switched off for documents of this template.");
}

/** The people of the one partner that has a document. What is said to one of several isn't for the others. */
export function peopleAtPartner(store: Store, { topicId }: TopicReference): UserIdentity[] {
  const form = store.forms.get(topicId);
  const [tenantId, ...others] = form ? partnersOf(form) : [];
  if (!tenantId || others.length) return [];
  return store.users.where((user) => worksFor(user, tenantId)).map(({ userId }) => ({ tenantId, userId }));
}

/** Who has worked on a document, and who has it for editing now, each for the company in which they see it. */
export function contributorsOf(store: Store, { topicId }: TopicReference): UserIdentity[] {
  const form = store.forms.get(topicId);
  if (!form) return [];
  const editors = Array.from(store.formVersions.each("form", topicId), ({ userId }) => userId);
  return [...new Set([...editors, form.lockedBy ?? ""])].flatMap((userId) => {
    const tenantId = companyWhere(store, userId, "view", form);
    return tenantId ? { tenantId, userId } : [];
  });
}
