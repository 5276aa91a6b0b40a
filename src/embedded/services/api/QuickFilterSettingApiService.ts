/*
 * Builds the requests to list, read and delete quick filters.
 */
import type { QuickFilterSetting } from "../../records/taskSettings";
import { ApiClient, type ById, pathOf } from "./ApiClient";

const RESOURCE = "/navigation/filter";

export class QuickFilterSettingApiService extends ApiClient {
  getQuickFilterSettings = () => this.list<QuickFilterSetting>(RESOURCE);
  getQuickFilterSettingById = ({ path }: ById) => this.read<QuickFilterSetting>(pathOf(RESOURCE, path.id));
  /**
   * The id is encoded as one path segment: "a/b" gives "/navigation/filter/a%2Fb".
   */
  deleteQuickFilterSettingById = ({ path }: ById) => this.remove(pathOf(RESOURCE, path.id));
}
