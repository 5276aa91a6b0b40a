import { Collection } from "../../base/records/Collection";
import { isOffline } from "../../base/transfer/isOffline";
import { Account } from "../../core/session/Account";
import { apiStorage } from "../apiStorage";
import { DataViewList } from "./DataViewList";
import { type DataViewRow, DataViewService } from "./DataViewService";

/** The data views that fields can offer as lists. Their rows are fetched when a form needs them. */
class DataViewListsCollection extends Collection<DataViewList> {
  #reload: Promise<void> | undefined;
  /** Queries under way, by data view. */
  #queries = new Map<string, Promise<void>>();

  constructor() {
    super(DataViewList, { id: "DataViewLists", storage: apiStorage("dataviews/lists/") });
  }

  /** Brings the lists up to date, without their items. Fails only when the user doesn't sign in. Offline, they stay. */
  getAvailableLists(): Promise<void> {
    this.#reload ??= this.#reloadLists().finally(() => {
      this.#reload = undefined;
    });
    return this.#reload;
  }

  async ensureStoreKeepsId(id: string): Promise<void> {
    if (!this.find(id)) await this.getAvailableLists();
  }

  isListLoaded(id: string): boolean {
    return Boolean(this.find(id)?.items);
  }

  /** Loads the items of those lists that have none yet, or with `force` of all. Fails when none of the lists exists. */
  async loadLists(ids: readonly string[] = [], force = false): Promise<void> {
    if (!ids.length) return;
    const isOpen = (id: string) => force || !this.isListLoaded(id);
    await Promise.all(ids.filter(isOpen).map((id) => this.ensureStoreKeepsId(id)));
    const known = ids.filter((id) => this.find(id));
    if (!known.length) throw new Error(`Can't load data view list: ${ids.join(",")}`);
    // Looked up again: bringing the lists up to date takes the items of all.
    await Promise.all(known.filter(isOpen).map((id) => this.loadListItems(id)));
  }

  /** All who ask for a list at the same time share one query. */
  loadListItems(id: string): Promise<void> {
    const running = this.#queries.get(id);
    if (running) return running;
    const queries = this.#queries;
    const query = this.#queryItems(id).finally(() => queries.delete(id));
    queries.set(id, query);
    return query;
  }

  async getListItems(id: string): Promise<readonly DataViewRow[]> {
    await this.loadLists([id]);
    return this.find(id)?.items ?? [];
  }

  /** Rows are one user's: those that are still on their way are dropped, too. */
  override reset(): void {
    this.#queries = new Map();
    super.reset();
  }

  /** The row without the documents that it comes from. */
  filterListItemData({ _formIds, ...row }: DataViewRow): DataViewRow {
    return row;
  }

  async #reloadLists(): Promise<void> {
    if (isOffline()) return;
    await Account.ensureLogin();
    await this.load().catch(() => undefined); // reported already; whoever asked looks for its list
  }

  async #queryItems(id: string): Promise<void> {
    const queries = this.#queries;
    const keep = (items: DataViewRow[] | null) => queries === this.#queries && this.find(id)?.load({ items });
    try {
      const { projection } = await DataViewService.query({ dataViewId: id, formIds: [], format: "flat" });
      keep(projection.data.map(this.filterListItemData));
    } catch (error) {
      keep(null);
      throw error;
    }
  }
}

export const DataViewLists = new DataViewListsCollection();
