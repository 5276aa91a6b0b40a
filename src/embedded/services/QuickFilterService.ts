/*
 * Loads the quick filters into the store, fetches single ones past it and deletes them on the
 * server. The store changes only through a load here, so a deletion is followed by one.
 */
import { reportFailure } from "../../base/events/reportFailure";
import type { QuickFilterSetting } from "../records/taskSettings";
import { store } from "../store/store";
import type { ById } from "./api/ApiClient";
import type { QuickFilterSettingApiService } from "./api/QuickFilterSettingApiService";
import { authGuard, ignoreAuthGuard } from "./authGuard";

@authGuard
export class QuickFilterService {
  constructor(private readonly api: QuickFilterSettingApiService) {}

  async loadQuickFilterSettings(): Promise<void> {
    await store.quickFilters.loadList(this.api.getQuickFilterSettings, true);
  }

  async fetchQuickFilterSettingById(request: ById): Promise<QuickFilterSetting | undefined> {
    return (await this.api.getQuickFilterSettingById(request)).data;
  }

  @ignoreAuthGuard
  async removeQuickFilterSetting(request: ById): Promise<void> {
    await this.api.deleteQuickFilterSettingById(request);
    // Not awaited: the removal is done once the server has deleted the setting, and a failing
    // reload is only reported.
    this.loadQuickFilterSettings().catch(reportFailure);
  }
}
