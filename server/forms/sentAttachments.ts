import type { Static } from "typebox";
import { isInRow } from "../../src/base/entries/dataKeys.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import type { Template } from "../templates/Template.ts";
import type { SentForm, sentAttachment } from "./contentFrom.ts";
import { DocumentRows, RowSchema } from "./DocumentRows.ts";
import type { Attachment, Form, FormContent } from "./Form.ts";
import { inheritedRow } from "./RowNamer.ts";

/** Where the fields of attachments stand after an edit. Nothing when their rows are gone. */
export interface Moves {
  ofSent(key: string): string | undefined;
  ofStored(key: string): string | undefined;
  /** Whether the editor has the row of a stored key, and decides. */
  isSent(key: string): boolean;
}

const unmoved: Moves = { ofSent: (key) => key, ofStored: (key) => key, isSent: () => true };

/**
 * A document's attachments with those that came with it: the ones uploaded before it existed become its own, and
 * all follow their fields.
 */
export function attachmentsWith(
  store: Store,
  before: Attachment[],
  { attachments: sent = [] }: SentForm,
  userId: string,
  { ofSent, ofStored, isSent } = unmoved,
): Attachment[] {
  const keysOf = ({ keys = [] }: Static<typeof sentAttachment>) => keys.flatMap((key) => ofSent(key) ?? []);
  const kept = before.map((attachment) => {
    const change = sent.find((each) =>
      each.attachmentId ? each.attachmentId === attachment.attachmentId : each.fileId === attachment.fileId,
    );
    const stored = attachment.keys.filter((key) => !change || !isSent(key));
    const keys = [...stored.flatMap((key) => ofStored(key) ?? []), ...(change ? keysOf(change) : [])];
    return withKeys(attachment, keys);
  });
  const arrived = sent.flatMap((each) => {
    const waiting = each.attachmentId ? undefined : store.waitingAttachments.get(each.fileId ?? "");
    if (!waiting || waiting.owner !== userId) return [];
    store.waitingAttachments.remove(waiting.fileId);
    return [asOwn(waiting, { ...each, keys: keysOf(each) })];
  });
  return [...kept, ...arrived];
}

/** How an edit moves attachments with their rows, from what was sent and from what was stored to what has become of both. */
export function movesOf(
  keys: readonly string[],
  contents: Record<"sent" | "stored" | "joined", FormContent>,
  template: Partial<Template> = {},
): Moves {
  if (!keys.some(isInRow)) return unmoved;
  const schema = new RowSchema(template);
  const rowsOf = (content: FormContent) => new DocumentRows(content, schema);
  const [sent, stored, joined] = [contents.sent, contents.stored, contents.joined].map(rowsOf);
  return {
    ofSent: (key) => sent.keyIn(joined, key),
    ofStored: (key) => stored.keyIn(joined, key),
    isSent: (key) => stored.keyIn(sent, key) !== undefined,
  };
}

/** A document's attachments beside the same rows in another content: its next one, or that of the document that replaces it. */
export function attachmentsIn(
  next: FormContent,
  { formId, attachments, content }: Form,
  { templates }: Pick<Store, "templates">,
): Attachment[] {
  if (!attachments.some(({ keys }) => keys.some(isInRow))) return attachments;
  const [rows, order] = [content, next].map(
    (each) => new DocumentRows(each, new RowSchema(templates.get(each.templateId) ?? {})),
  );
  const { replaceFormIds = [] } = next;
  const index = replaceFormIds.length > 1 ? replaceFormIds.indexOf(formId) : -1;
  const moved = (key: string) => {
    const { row, length } = rows.rowAround(key) ?? {};
    const path = row && order.pathOf(index < 0 ? row : inheritedRow(row, index));
    return row ? (path ? path + key.slice(length) : []) : key;
  };
  return attachments.map((each) => withKeys(each, each.keys.flatMap(moved)));
}

/** One whose rows are gone goes on to name its field: whoever may not see that doesn't see the attachment either. */
function withKeys(attachment: Attachment, keys: string[]): Attachment {
  const fields = new Set(attachment.keys.map(removeKeyIndices));
  return { ...attachment, keys: keys.length ? keys : [...fields] };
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
