import type { BusinessCategory, New } from "../../records/taskSettings";
import { ApiClient, type ById, type Change, dataOf, pathOf } from "./ApiClient";

const RESOURCE = "/businessCategories";

export class BusinessCategoryApiService extends ApiClient {
  getBusinessCategories = () => this.list<BusinessCategory>(RESOURCE);
  getBusinessCategoryById = ({ path }: ById) => this.read<BusinessCategory>(pathOf(RESOURCE, path.id));
  postBusinessCategory = ({ body }: { body: New<BusinessCategory> }) => this.create(RESOURCE, body);
  putBusinessCategory = (change: { body: BusinessCategory }) => this.update(RESOURCE, change);
  deleteBusinessCategoryById = ({ path }: ById) => this.remove(pathOf(RESOURCE, path.id));
  putBusinessCategoriesOrder = (change: Change<{ ids: readonly string[] }>) =>
    this.api.put({ path: `${RESOURCE}/reorder`, data: dataOf(change), responseType: "none" });
}
