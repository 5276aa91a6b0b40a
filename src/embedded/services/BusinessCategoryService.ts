/*
 * Reads and writes business categories through the API client and keeps the store's list in step.
 * A write goes to the server first; once it has succeeded, a forced reload replaces any local
 * patching of the list. If the write fails, its error reaches the caller and no reload starts.
 */
import { reportFailure } from "../../base/events/reportFailure";
import type { BusinessCategory } from "../records/taskSettings";
import { store } from "../store/store";
import type { ById, Change, Creation } from "./api/ApiClient";
import type { BusinessCategoryApiService } from "./api/BusinessCategoryApiService";
import { authGuard, ignoreAuthGuard } from "./authGuard";

/** After every change the whole list is loaded again, so that its order is always the server's. */
@authGuard
export class BusinessCategoryService {
  constructor(private readonly api: BusinessCategoryApiService) {}

  async loadBusinessCategories(force = false): Promise<void> {
    await store.businessCategories.loadList(this.api.getBusinessCategories, force);
  }

  /**
   * The record goes to the caller alone; the store's list stays as it is.
   */
  async fetchBusinessCategoryById(request: ById): Promise<BusinessCategory | undefined> {
    return (await this.api.getBusinessCategoryById(request)).data;
  }

  @ignoreAuthGuard
  async createBusinessCategory(request: Creation<BusinessCategory>): Promise<void> {
    await this.api.postBusinessCategory(request);
    this.#reload();
  }

  @ignoreAuthGuard
  async updateBusinessCategory(request: { body: BusinessCategory }): Promise<void> {
    await this.api.putBusinessCategory(request);
    this.#reload();
  }

  @ignoreAuthGuard
  async removeBusinessCategory(request: ById): Promise<void> {
    await this.api.deleteBusinessCategoryById(request);
    this.#reload();
  }

  @ignoreAuthGuard
  async updateBusinessCategoriesOrder(request: Change<{ ids: readonly string[] }>): Promise<void> {
    await this.api.putBusinessCategoriesOrder(request);
    this.#reload();
  }

  /**
   * Not awaited by the writes, so they resolve before the new list has arrived. A failed reload is
   * reported here instead of making a successful write look failed.
   */
  #reload(): void {
    this.loadBusinessCategories(true).catch(reportFailure);
  }
}
