import type { Store } from "../store/openStore.ts";
import type { Tag } from "../store/records.ts";

/** The tags of a document with one more, which takes the place of another one of its company's group. */
export function withTag({ tags }: Store, tagIds: string[], tagId: string): string[] {
  const { group, tenantId } = tags.get(tagId) ?? {};
  const isRival = (other?: Tag) => Boolean(group) && other?.group === group && other?.tenantId === tenantId;
  const others = tagIds.filter((each) => each !== tagId && !isRival(tags.get(each)));
  return [...others, tagId];
}
