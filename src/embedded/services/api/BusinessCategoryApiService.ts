import type { BusinessCategory, New } from "../../records/taskSettings";
import { ApiClient, type ById, pathOf } from "./ApiClient";

const RESOURCE = "/businessCategories";

export class BusinessCategoryApiService extends ApiClient {
  getBusinessCategories = () => this.list<BusinessCategory>(RESOURCE);
  getBusinessCategoryById = ({ path }: ById) => this.read<BusinessCategory>(pathOf(RESOURCE, path.id));
  postBusinessCategory = ({ body }: { body: New<BusinessCategory> }) => this.create(RESOURCE, body);
  putBusinessCategory = (change: { body: BusinessCategory }) => this.update(RESOURCE, change);
  deleteBusinessCategoryById = ({ path }: ById) => this.remove(pathOf(RESOURCE, path.id));
  putBusinessCategoriesOrder = ({ body }: { body: { ids: readonly string[] } }) =>
    this.api.put({ path: `${RESOURCE}/reorder`, data: body, responseType: "none" });
}
