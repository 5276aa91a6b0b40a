import type { QuickFilterSetting } from "../../records/taskSettings";
import { ApiClient, type ById, pathOf } from "./ApiClient";

const resource = "/navigation/filter";

export class QuickFilterSettingApiService extends ApiClient {
  getQuickFilterSettings = () => this.list<QuickFilterSetting>(resource);
  getQuickFilterSettingById = ({ path }: ById) => this.read<QuickFilterSetting>(pathOf(resource, path.id));
  deleteQuickFilterSettingById = ({ path }: ById) => this.remove(pathOf(resource, path.id));
}
