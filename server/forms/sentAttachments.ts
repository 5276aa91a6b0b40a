import type { Static } from "typebox";
import { isInRow } from "../../src/base/entries/dataKeys.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { DocumentRows, RowSchema } from "../contents/DocumentRows.ts";
import type { FormContent } from "../contents/FormContent.ts";
import { type GroupNames, groupedRow } from "../contents/groupRows.ts";
import { RowNamer } from "../contents/RowNamer.ts";
import { formerIdsOf } from "../session/profileOf.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import type { User } from "../store/records.ts";
import type { SentForm, sentAttachment } from "./contentFrom.ts";
import type { Attachment, Form } from "./Form.ts";

/** An edit's contents: the fields of attachments follow their rows from one to the next. */
type Contents = Record<"sent" | "stored" | "joined", FormContent>;

export interface Edit {
  contents: Contents;
  /** Others have changed the document since its editor got it. */
  isOutdated: boolean;
}

/**
 * A document's attachments with those that came with it: the ones uploaded before it existed become its own, and
 * all follow their fields.
 */
export function attachmentsWith(
  store: Store,
  before: Attachment[],
  { attachments: sent = [] }: SentForm,
  user: User,
  { contents, isOutdated }: Partial<Edit> = {},
): Attachment[] {
  const rowsOf = rowsIn(store);
  const moveFrom = (from: keyof Contents, to: keyof Contents): KeyMove =>
    contents ? keyMove(rowsOf, contents[from], contents[to]) : (key) => key;
  const [ofSent, ofStored] = [moveFrom("sent", "joined"), moveFrom("stored", "joined")];
  // Who hasn't got a row decides nothing in it, nor takes a file off a field that a colleague may have given it since.
  const inSent = moveFrom("stored", "sent");
  const isDecided = (key: string) => !isOutdated && inSent(key) !== undefined;
  const keysOf = ({ keys = [] }: Static<typeof sentAttachment>) => keys.flatMap((key) => ofSent(key) ?? []);
  const kept = before.map((attachment) => {
    const change = sent.find((each) =>
      each.attachmentId ? each.attachmentId === attachment.attachmentId : each.fileId === attachment.fileId,
    );
    const stored = attachment.keys.filter((key) => !change?.keys || !isDecided(key));
    const keys = [...stored.flatMap((key) => ofStored(key) ?? []), ...(change ? keysOf(change) : [])];
    return withKeys(attachment, keys);
  });
  const arrived = sent.flatMap((each) => {
    const waiting = each.attachmentId ? undefined : waitingFor(store, user, each.fileId);
    if (!waiting) return [];
    store.waitingAttachments.remove(waiting.fileId);
    return [asOwn(waiting, { ...each, keys: keysOf(each) })];
  });
  return [...kept, ...arrived];
}

/** What a user has uploaded for a document that is still to come, also before being deleted and added again. */
export function waitingFor(store: Store, user: User, fileId = ""): Attachment | undefined {
  const waiting = store.waitingAttachments.get(fileId);
  const isOwn = waiting && [user.userId, ...formerIdsOf(user, store)].includes(waiting.owner);
  return isOwn ? waiting : undefined;
}

/** Refuses attachments beside rows so far out that nobody could edit the document from then on. */
export function mustFit(
  { templates }: Pick<Store, "templates">,
  content: FormContent,
  all: Attachment[],
): void {
  const keys = all.flatMap((each) => each.keys).filter(isInRow);
  if (!keys.length) return;
  const rows = rowsIn({ templates })(content);
  for (const key of keys) rows.rowAround(key);
}

/** A document's attachments beside the same rows in its next content. */
export function attachmentsIn(
  next: FormContent,
  { attachments, content }: Form,
  store: Pick<Store, "templates">,
): Attachment[] {
  const move = keyMove(rowsIn(store), content, next);
  return attachments.map((each) =>
    withKeys(
      each,
      each.keys.flatMap((key) => move(key) ?? []),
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
  { templates }: Pick<Store, "templates">,
  keyThere: KeyMove,
  groups: GroupNames = {},
): Attachment[] {
  if (!attachments.length) return [];
  const { replaceFormIds = [] } = successor;
  const index = replaceFormIds.length > 1 ? replaceFormIds.indexOf(formId) : undefined;
  const [before, after] = [content, successor].map(
    ({ templateId }) => new RowSchema(templates.get(templateId) ?? {}),
  );
  const rows = new DocumentRows(content, before);
  const names = new RowNamer(after);
  const moved = attachments.map((attachment) => {
    const keys = attachment.keys.map((key) => {
      const taken = keyThere(key) ?? key;
      names.note(taken, key, rows, index);
      return taken;
    });
    return { ...attachment, keys };
  });
  const there = new DocumentRows(successor, after);
  const placeOf = (key: string) => names.keyIn(there, key, (row) => groupedRow(row, groups)) ?? [];
  return moved.map((each) => withKeys(each, each.keys.flatMap(placeOf)));
}

/** Where a key of one content stands in another; nothing when its row is gone. */
type KeyMove = (key: string) => string | undefined;

function keyMove(rowsOf: RowsOf, from: FormContent, to: FormContent): KeyMove {
  return (key) => (isInRow(key) ? rowsOf(from).keyIn(rowsOf(to), key) : key);
}

type RowsOf = (content: FormContent) => DocumentRows;

/** Looks through each content once, and only for attachments that lie in rows: most don't. */
function rowsIn({ templates }: Pick<Store, "templates">): RowsOf {
  const known = new Map<FormContent, DocumentRows>();
  return (content) => {
    const schema = () => new RowSchema(templates.get(content.templateId) ?? {});
    const rows = known.get(content) ?? new DocumentRows(content, schema());
    known.set(content, rows);
    return rows;
  };
}

/** One that no row has any more goes on to name its column: whoever may not see that doesn't see the attachment either. */
function withKeys(attachment: Attachment, keys: string[]): Attachment {
  const columnsOf = (places: string[]) => new Set(places.filter(isInRow).map(removeKeyIndices));
  if (!keys.length) return { ...attachment, keys: [...columnsOf(attachment.keys)] };
  const columns = columnsOf(keys);
  return { ...attachment, keys: [...new Set(keys)].filter((key) => !columns.has(key)) };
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
