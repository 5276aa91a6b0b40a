import type { Tag } from "../records/records.ts";

/**
 * The tags of a document with one more, which takes the place of others of its company's group.
 * @param removable those that whoever sets it may take off
 */
export function withTag(
  removable: readonly Tag[],
  tagIds: string[],
  { tagId, group, tenantId }: Tag,
): string[] {
  const rivals = removable.filter((tag) => group && tag.group === group && tag.tenantId === tenantId);
  const leaving = new Set([tagId, ...rivals.map((tag) => tag.tagId)]);
  return [...tagIds.filter((each) => !leaving.has(each)), tagId];
}
