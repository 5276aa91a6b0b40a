/*
 * Holds tags by `tagId`, beside a flag that callers set themselves: replacing the tags doesn't
 * mark them loaded.
 */
import type { Tag } from "../records/directory";
import { type Dictionary, without } from "./dictionaries";
import { Slice } from "./Slice";

export class TagsSlice extends Slice<{ tags: Dictionary<Tag>; isTagsCollectionLoaded: boolean }> {
  constructor() {
    super({ tags: {}, isTagsCollectionLoaded: false });
  }

  setTagsDict(tags: Dictionary<Tag>): void {
    this.update({ tags });
  }

  setIsTagsCollectionLoaded(isTagsCollectionLoaded: boolean): void {
    this.update({ isTagsCollectionLoaded });
  }

  addTag(tag: Tag): void {
    this.updateTag(tag);
  }

  updateTag(tag: Tag): void {
    // A tag without a `tagId` has no key to be stored under, so it is dropped without an error.
    if (tag.tagId) this.setTagsDict({ ...this.state.tags, [tag.tagId]: tag });
  }

  removeTag({ tagId }: Tag): void {
    this.setTagsDict(without(this.state.tags, tagId));
  }
}
