import type { Form } from "../records/Form.ts";
import type { TagName } from "../records/records.ts";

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
