/*
 * Keeps the store's tags by their ids. `loadTags` asks the server for the list, while the other
 * methods change the store without a request.
 */
import type { Tag } from "../records/directory";
import { keyedBy } from "../store/dictionaries";
import { store } from "../store/store";
import type { TagApiService } from "./api/directoryClients";

export class TagService {
  constructor(private readonly api: TagApiService) {}

  async loadTags(force = false): Promise<void> {
    if (store.tags.state.isTagsCollectionLoaded && !force) return;
    // After a failed load this stays false, so the next call asks again even without `force`.
    this.setIsTagsCollectionLoaded(false);
    await store.tags.load(this.api.getTags(), ({ data }) => {
      // The tags go in before the flag, so nobody sees it raised over the former ones.
      this.setTags(data);
      this.setIsTagsCollectionLoaded(true);
    });
  }

  setTags(tags: readonly Tag[]): void {
    store.tags.setTagsDict(keyedBy(tags, ({ tagId }) => tagId));
  }

  setIsTagsCollectionLoaded(isLoaded: boolean): void {
    store.tags.setIsTagsCollectionLoaded(isLoaded);
  }

  addTag(tag: Tag): void {
    store.tags.addTag(tag);
  }

  updateTag(tag: Tag): void {
    store.tags.updateTag(tag);
  }

  removeTag(tag: Tag): void {
    store.tags.removeTag(tag);
  }
}
