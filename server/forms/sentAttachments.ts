import { isInRow } from "../../src/base/entries/dataKeys.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { onceFor } from "../../src/base/values/onceFor.ts";
import { DocumentRows, RowSchema } from "../contents/DocumentRows.ts";
import { type GroupNames, groupedRow } from "../contents/groupRows.ts";
import { RowNamer } from "../contents/RowNamer.ts";
import type { Attachment, Form } from "../records/Form.ts";
import type { FormContent } from "../records/FormContent.ts";
import type { User } from "../records/records.ts";
import { formerIdsOf } from "../session/profileOf.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import type { SentForm } from "./contentFrom.ts";

/** What an editor has made of a document. */
export interface Edit {
  own: FormContent;
  /** With what others have changed since. */
  joined: FormContent;
  /** Others have changed the document since its editor got it. */
  isOutdated: boolean;
}

/** A document's attachments after an edit, with those that came with it: all follow their fields. */
export function attachmentsAfter(
  store: Store,
  user: User,
  { attachments, content }: Form,
  sent: SentAttachments = [],
  { own, joined, isOutdated }: Edit,
): Attachment[] {
  const place = placing(store);
  const changes = sent.map((each) => ({
    ...each,
    keys: each.keys?.flatMap((key) => place(key, own, joined) ?? []),
  }));
  // Who hasn't got a row decides nothing in it, nor takes a file off a field that a colleague may have given it since.
  const isDecided = (key: string) => !isOutdated && place(key, content, own) !== undefined;
  const kept = attachments.map((attachment) => {
    const change = changes.find((each) =>
      each.attachmentId ? each.attachmentId === attachment.attachmentId : each.fileId === attachment.fileId,
    );
    const left = attachment.keys.filter((key) => !change?.keys || !isDecided(key));
    return withKeys(attachment, [...left.map((key) => place(key, content, joined)), ...(change?.keys ?? [])]);
  });
  return [...kept, ...arrivedAttachments(store, user, changes)];
}

/** Those that were uploaded before their document existed: they become its own. */
export function arrivedAttachments(store: Store, user: User, sent: SentAttachments = []): Attachment[] {
  return sent.flatMap(({ attachmentId, fileId, keys = [], customValues = {}, ...others }) => {
    const waiting = attachmentId ? undefined : waitingFor(store, user, fileId);
    if (!waiting) return [];
    store.waitingAttachments.remove(waiting.fileId);
    return {
      ...waiting,
      attachmentId: newId(),
      keys,
      passToChildren: others.passToChildren === true,
      passToPartners: others.passToPartners === true,
      attachmentTypeId: others.attachmentTypeId,
      customValues,
    };
  });
}

/** What a user has uploaded for a document that is still to come, also before being deleted and added again. */
export function waitingFor(store: Store, user: User, fileId = ""): Attachment | undefined {
  const waiting = store.waitingAttachments.get(fileId);
  const isOwn = waiting && [user.userId, ...formerIdsOf(user, store)].includes(waiting.owner);
  return isOwn ? waiting : undefined;
}

/** Refuses attachments beside rows so far out that nobody could edit the document from then on. */
export function mustFit(store: Templates, content: FormContent, all: SentAttachments = []): void {
  const keys = all.flatMap((each) => each.keys ?? []).filter(isInRow);
  if (!keys.length) return;
  const rows = rowsIn(store)(content);
  for (const key of keys) rows.rowAround(key);
}

/** A document's attachments beside the same rows in its next content. */
export function attachmentsIn(
  next: FormContent,
  { attachments, content }: Form,
  store: Templates,
): Attachment[] {
  const place = placing(store);
  return attachments.map((each) =>
    withKeys(
      each,
      each.keys.map((key) => place(key, content, next)),
    ),
  );
}

/**
 * The attachments of a document that gives way, beside the fields and rows of its successor that have taken theirs.
 * @param keyThere where a field lies there
 * @param groups what rows are called there that were made of several
 */
export function attachmentsLeftTo(
  successor: FormContent,
  { formId, attachments, content }: Form,
  store: Templates,
  keyThere: (key: string) => string | undefined,
  groups: GroupNames = {},
): Attachment[] {
  if (!attachments.length) return [];
  const { replaceFormIds = [] } = successor;
  const index = replaceFormIds.length > 1 ? replaceFormIds.indexOf(formId) : undefined;
  const [rows, there] = [content, successor].map(rowsIn(store));
  const names = new RowNamer(there.schema);
  const moved = attachments.map((attachment) => {
    const keys = attachment.keys.map((key) => {
      const taken = keyThere(key) ?? key;
      names.note(taken, key, rows, index);
      return taken;
    });
    return { ...attachment, keys };
  });
  const placeOf = (key: string) => names.keyIn(there, key, (row) => groupedRow(row, groups));
  return moved.map((each) => withKeys(each, each.keys.map(placeOf)));
}

type SentAttachments = SentForm["attachments"];
type Templates = Pick<Store, "templates">;

/** Tells where a key of one content stands in another; nothing when its row is gone. */
function placing(store: Templates) {
  const rowsOf = rowsIn(store);
  return (key: string, from: FormContent, to: FormContent) =>
    from !== to && isInRow(key) ? rowsOf(from).keyIn(rowsOf(to), key) : key;
}

/** Looks through each content once, and only for attachments that lie in rows: most don't. */
function rowsIn({ templates }: Templates): (content: FormContent) => DocumentRows {
  return onceFor(
    (content) => new DocumentRows(content, new RowSchema(templates.get(content.templateId) ?? {})),
  );
}

/** One that no row has any more goes on to name its column: whoever may not see that doesn't see the attachment either. */
function withKeys(attachment: Attachment, places: readonly (string | undefined)[]): Attachment {
  const columnsOf = (keys: readonly string[]) => new Set(keys.filter(isInRow).map(removeKeyIndices));
  const keys = places.filter((key) => key !== undefined);
  if (!keys.length) return { ...attachment, keys: [...columnsOf(attachment.keys)] };
  const columns = columnsOf(keys);
  return { ...attachment, keys: [...new Set(keys)].filter((key) => !columns.has(key)) };
}
