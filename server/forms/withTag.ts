import type { Store } from "../store/openStore.ts";

/** The tags of a document with one more, which takes the place of another one of its group. */
export function withTag(store: Store, tagIds: string[], tagId: string): string[] {
  const group = store.tags.get(tagId)?.group;
  const others = tagIds.filter((each) => each !== tagId && !(group && store.tags.get(each)?.group === group));
  return [...others, tagId];
}
