import { listOf } from "../http/listOf.ts";
import type { Item } from "../store/Collection.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import type { Attachment, Form } from "./Form.ts";

/**
 * A document with the attachments that came with it: those uploaded before it existed become its own, and
 * all follow their fields, whose rows may have moved while it was edited.
 */
export function takeAttachments(store: Store, form: Form, body: unknown): Form {
  const sent = listOf((body as { attachments?: Item[] }).attachments);
  const kept = form.attachments.map((attachment) => {
    const change = sent.find((each) => each.attachmentId === attachment.attachmentId);
    return change ? { ...attachment, keys: keysOf(change) } : attachment;
  });
  const arrived = sent.flatMap((each) => {
    const waiting = each.attachmentId ? undefined : store.waitingAttachments.get(String(each.fileId));
    if (!waiting || waiting.owner !== form.ownerId) return [];
    store.waitingAttachments.remove(waiting.fileId);
    return [asOwn(waiting, each)];
  });
  return { ...form, attachments: [...kept, ...arrived] };
}

function asOwn(waiting: Attachment, sent: Item): Attachment {
  return {
    ...waiting,
    attachmentId: newId(),
    keys: keysOf(sent),
    passToChildren: sent.passToChildren === true,
    passToPartners: sent.passToPartners === true,
    attachmentTypeId: typeof sent.attachmentTypeId === "string" ? sent.attachmentTypeId : undefined,
    customValues: Object(sent.customValues),
  };
}

function keysOf({ keys }: Item): string[] {
  return Array.isArray(keys) ? keys.map(String) : [];
}
