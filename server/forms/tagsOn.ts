import type { FormContent } from "../contents/FormContent.ts";
import { copyWith } from "../store/LongMembers.ts";
import type { Store } from "../store/openStore.ts";
import type { TagName } from "../store/records.ts";
import { allOf, anyOf, type Sql } from "../store/sql.ts";
import type { Form } from "./Form.ts";

/** What is known of tags and templates: the store's, or as much of it as reaches another thread. */
interface Known<T> {
  tags: { get(tagId: string): T | undefined };
  templates: { get(templateId: string): { tenantId: string } | undefined };
}

/**
 * A document's tags, or those of one of its versions, as a company sees them. The owner's go with the document, and the
 * shared ones of whoever made the template with that. What else a partner has put on it is its own note, which the owner
 * sees only when the tag is shared, and other partners never.
 */
export function tagsOn<T extends TagName>(
  { tags, templates }: Known<T>,
  { tenantId, content }: Pick<Form, "tenantId" | "content">,
  readerId: string,
  tagIds = content.tags,
): T[] {
  const designerId = templates.get(content.templateId)?.tenantId;
  const isSeen = ({ tenantId: from, syncInject }: T) =>
    [tenantId, readerId].includes(from) ||
    (syncInject === true && (readerId === tenantId || from === designerId));
  // A deleted tag takes a while to leave all of its documents.
  return tagIds.flatMap((tagId) => tags.get(tagId) ?? []).filter(isSeen);
}

/** A condition: a company sees one of these tags on the document. */
export function hasTagOn({ forms, tags, templates }: Store, readerId: string, tagIds: string[]): Sql {
  const isOn = ({ tagId, tenantId, syncInject }: TagName) => {
    const isTagged = forms.has("tag", [tagId]);
    if (tenantId === readerId) return isTagged;
    const designed = templates
      .where((each) => each.tenantId === tenantId)
      .map(({ templateId }) => templateId);
    const isShared = [forms.has("tenant", [readerId]), forms.has("template", designed)];
    return allOf([isTagged, anyOf([forms.has("tenant", [tenantId]), ...(syncInject ? isShared : [])])]);
  };
  return anyOf(tagIds.flatMap((tagId) => tags.get(tagId) ?? []).map(isOn));
}

/**
 * A document's content with the tags that it keeps when a company sends it to another one. Some are cleared when it comes
 * from elsewhere: for the sender's own that is when it comes back, but for those that would lock it for the receiver.
 */
export function contentSentOn(
  { tags }: Pick<Store, "tags">,
  { content }: Form,
  senderId: string,
): FormContent {
  const kept = content.tags.filter((tagId) => {
    const tag = tags.get(tagId);
    return !tag?.clearOnSync || (tag.tenantId === senderId && !tag.syncInject && !tag.lockForm);
  });
  // A long one that stays the same isn't stored anew.
  return kept.length < content.tags.length ? copyWith(content, { tags: kept }) : content;
}
