import type { TopicReference, UserIdentity } from "../../src/base/transfer/chatProtocol.ts";
import { Refusal } from "../base/Refusal.ts";
import { type Channel, tenantIdsOf } from "../records/Channel.ts";
import type { Caller } from "../session/Caller.ts";
import { partnersOf } from "../store/FormTable.ts";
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
 * or in turn: what its owner says to one is not for the others.
 */
export function isMeantFor(store: Store, channel: Channel, tenantId: string): boolean {
  const companies = tenantIdsOf(channel);
  return channel.topics.every((topic) => {
    const ownerId = ownerOf(store, topic);
    return [ownerId, ...companies].includes(tenantId) || companies.every((id) => id === ownerId);
  });
}

/** Whether somebody who has the topics now may know what is said about them: documents go from one partner to the next. */
export function reachesPartners(store: Store, channel: Channel): boolean {
  return channel.topics.every(({ topicId }) => {
    const form = store.forms.get(topicId);
    const partnerIds = form ? partnersOf(form) : [];
    return !partnerIds.length || partnerIds.some((id) => isMeantFor(store, channel, id));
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
