import type { Store } from "../store/openStore.ts";
import type { Tag } from "../store/records.ts";
import type { Form } from "./Form.ts";

/**
 * A document's tags, or those of one of its versions, as a company sees them. The owner's go with the document. What a
 * partner has put on it is its own note, which the owner sees only when the tag is shared, and other partners never.
 */
export function tagsOn(
  { tags }: Pick<Store, "tags">,
  { tenantId, content }: Pick<Form, "tenantId" | "content">,
  readerId: string,
  tagIds = content.tags,
): Tag[] {
  const isSeen = (tag: Tag) =>
    [tenantId, readerId].includes(tag.tenantId) || (tag.syncInject === true && readerId === tenantId);
  // A deleted tag takes a while to leave all of its documents.
  return tagIds.flatMap((tagId) => tags.get(tagId) ?? []).filter(isSeen);
}

/**
 * The ids of the tags that a document keeps when a company sends it to another one. Some are cleared when it comes from
 * elsewhere: for the sender's own that is when it comes back, but for those that would lock it for the receiver.
 */
export function tagsSentOn({ tags }: Pick<Store, "tags">, { content }: Form, senderId: string): string[] {
  return content.tags.filter((tagId) => {
    const tag = tags.get(tagId);
    return !tag?.clearOnSync || (tag.tenantId === senderId && !tag.syncInject && !tag.lockForm);
  });
}
