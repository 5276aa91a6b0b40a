import type { Static } from "typebox";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import type { SentForm, sentAttachment } from "./contentFrom.ts";
import type { Attachment, Form, FormContent } from "./Form.ts";
import { rowMover } from "./takeChanges.ts";

/** The path of the row that a data key lies in: "rooms.1.parts.2.". */
const ROW = /^.*\.\d+\./;

/**
 * A document's attachments with those that came with it: the ones uploaded before it existed become its own, and
 * all follow their fields, whose rows may have moved while it was edited.
 */
export function attachmentsWith(
  store: Store,
  before: Attachment[],
  { attachments: sent = [] }: SentForm,
  userId: string,
  isOwn: (key: string) => boolean = () => true,
): Attachment[] {
  const kept = before.map((attachment) => {
    const change = sent.find((each) =>
      each.attachmentId ? each.attachmentId === attachment.attachmentId : each.fileId === attachment.fileId,
    );
    if (!change) return attachment;
    const { keys = [] } = change;
    return { ...attachment, keys: [...attachment.keys.filter((key) => !isOwn(key)), ...keys.filter(isOwn)] };
  });
  const arrived = sent.flatMap((each) => {
    const waiting = each.attachmentId ? undefined : store.waitingAttachments.get(each.fileId ?? "");
    if (!waiting || waiting.owner !== userId) return [];
    store.waitingAttachments.remove(waiting.fileId);
    return [asOwn(waiting, each)];
  });
  return [...kept, ...arrived];
}

/** The attachments that the sender's device doesn't know: they follow the rows that were moved there. */
export function movedWithRows(
  { attachments, content: before }: Form,
  after: FormContent,
  sent: Pick<SentForm, "attachments"> = {},
): Attachment[] {
  const known = new Set(sent.attachments?.map(({ fileId }) => fileId));
  const isMoving = ({ fileId, keys }: Attachment) => !known.has(fileId) && keys.some((key) => ROW.test(key));
  if (!attachments.some(isMoving)) return attachments;
  const move = rowMover(before, after);
  const moved = (key: string) => key.replace(ROW, (row) => move(row) ?? row);
  return attachments.map((each) => (isMoving(each) ? { ...each, keys: each.keys.map(moved) } : each));
}

/** The data keys of the attachments that an editor has added to a document since a moment. */
export function keysOfAdded(
  { attachments }: Form,
  { attachments: sent }: SentForm,
  since: string,
  editorId: string,
): string[] {
  const known = new Map(sent?.map(({ fileId, keys = [] }) => [fileId, keys]));
  return attachments
    .filter(({ createdAt, owner }) => owner === editorId && createdAt > since)
    .flatMap(({ fileId }) => known.get(fileId) ?? []);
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
