import { computed } from "mobx";
import { Slice } from "./Slice";

/** A collection that is only ever replaced as a whole, and keeps the order in which it came. */
export class ListSlice<T> extends Slice<{ list: readonly T[]; isLoaded: boolean }> {
  constructor() {
    super({ list: [], isLoaded: false });
  }

  @computed get list(): readonly T[] {
    return this.state.list;
  }

  /** Marks the collection loaded, too. */
  setList(list: readonly T[]): void {
    this.update({ list, isLoaded: true });
  }

  /** Asks for the list, unless it is loaded and not forced. */
  async loadList(request: () => Promise<{ data: readonly T[] }>, force: boolean): Promise<void> {
    if (this.state.isLoaded && !force) return;
    this.update({ isLoaded: false });
    await this.load(request(), ({ data }) => this.setList(data));
  }
}
