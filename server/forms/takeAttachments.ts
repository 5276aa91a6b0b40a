import type { Static } from "typebox";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import type { SentForm, sentAttachment } from "./contentFrom.ts";
import type { Attachment, Form } from "./Form.ts";

/**
 * A document with the attachments that came with it: those uploaded before it existed become its own, and
 * all follow their fields, whose rows may have moved while it was edited.
 */
export function takeAttachments(
  store: Store,
  form: Form,
  { attachments: sent = [] }: SentForm,
  userId: string,
): Form {
  const kept = form.attachments.map((attachment) => {
    const change = sent.find((each) =>
      each.attachmentId ? each.attachmentId === attachment.attachmentId : each.fileId === attachment.fileId,
    );
    return change ? { ...attachment, keys: change.keys ?? [] } : attachment;
  });
  const arrived = sent.flatMap((each) => {
    const waiting = each.attachmentId ? undefined : store.waitingAttachments.get(each.fileId ?? "");
    if (!waiting || waiting.owner !== userId) return [];
    store.waitingAttachments.remove(waiting.fileId);
    return [asOwn(waiting, each)];
  });
  return { ...form, attachments: [...kept, ...arrived] };
}

function asOwn(waiting: Attachment, sent: Static<typeof sentAttachment>): Attachment {
  return {
    ...waiting,
    attachmentId: newId(),
    keys: sent.keys ?? [],
    passToChildren: sent.passToChildren === true,
    passToPartners: sent.passToPartners === true,
    attachmentTypeId: sent.attachmentTypeId,
    customValues: sent.customValues ?? {},
  };
}
