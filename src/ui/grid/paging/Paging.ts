import { action, observable } from "mobx";

interface Page {
  /** How many rows the page has. */
  displayCount: number;
  /** How many there are in all, when the source knows. */
  dataCount?: number;
}

/** Rows that come from a server page by page. */
export class Paging {
  /** Counted from 1. */
  @observable accessor page = 1;
  @observable accessor pageSize = 20;
  @observable accessor displayCount = 0;
  @observable accessor dataCount: number | undefined;

  /** The function loads a page, and answers what it got. */
  constructor(readonly read: (page: number, pageSize: number) => Promise<Page>) {}

  /** The places of the first and the last row on the page, such as "21 - 40". */
  get range(): string {
    const before = this.pageSize * (this.page - 1);
    return this.displayCount ? `${before + 1} - ${before + this.displayCount}` : "0";
  }

  get hasNext(): boolean {
    if (this.dataCount === undefined) return this.displayCount >= this.pageSize;
    return this.page * this.pageSize < this.dataCount;
  }

  /** Loads a page. Only when it is there does it become the present one. */
  async load(page = this.page, pageSize = this.pageSize): Promise<void> {
    const loaded = await this.read(page, pageSize);
    this.#take({ page, pageSize, ...loaded });
  }

  /** Another size starts at the first page again. */
  setPageSize(pageSize: number): Promise<void> {
    return this.load(1, pageSize);
  }

  @action
  #take({ page, pageSize, displayCount, dataCount }: Page & { page: number; pageSize: number }): void {
    this.page = page;
    this.pageSize = pageSize;
    this.displayCount = displayCount;
    this.dataCount = dataCount;
  }
}
