import { action, observableRef } from "mobx";
import type { Entity } from "../../../base/records/Entity";

export interface Page<R extends Entity> {
  records: readonly R[];
  /** How many rows the server has sent. One of them may have become several records. */
  count: number;
  /** How many rows all pages have, when the server knows. */
  total?: number;
}

/** A grid's source whose rows come from a server page by page. */
export class Paging<R extends Entity> {
  @observableRef accessor #shown: Page<R> & { page: number; pageSize: number } = {
    records: [],
    count: 0,
    page: 1,
    pageSize: 20,
  };
  #lastLoad = 0;

  /** `read` fetches a page, and returns nothing when that fails: the rows stay, then. */
  constructor(readonly read: (page: number, pageSize: number) => Promise<Page<R> | undefined>) {}

  get records(): readonly R[] {
    return this.#shown.records;
  }

  /** Counted from 1. */
  get page(): number {
    return this.#shown.page;
  }

  get pageSize(): number {
    return this.#shown.pageSize;
  }

  /** The places of the first and the last row on the page, such as "21 - 40". */
  get range(): string {
    const before = this.pageSize * (this.page - 1);
    return this.records.length ? `${before + 1} - ${before + this.records.length}` : "0";
  }

  get hasNext(): boolean {
    const { page, pageSize, count, total } = this.#shown;
    return total === undefined ? count >= pageSize : page * pageSize < total;
  }

  /** Loads a page. It becomes the present one when it is there, unless another was requested meanwhile. */
  async load(page = this.page, pageSize = this.pageSize): Promise<void> {
    const load = ++this.#lastLoad;
    const loaded = await this.read(page, pageSize);
    if (loaded && load === this.#lastLoad) this.#show(loaded, page, pageSize);
  }

  /** Another size starts at the first page again. */
  setPageSize(pageSize: number): Promise<void> {
    return this.load(1, pageSize);
  }

  @action
  #show(loaded: Page<R>, page: number, pageSize: number): void {
    this.#shown = { ...loaded, page, pageSize };
  }
}
