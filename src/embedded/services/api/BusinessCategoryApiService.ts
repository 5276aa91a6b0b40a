import type { BusinessCategory, New } from "../../records/taskSettings";
import { ApiClient, type ById, pathOf } from "./ApiClient";

const resource = "/businessCategories";

export class BusinessCategoryApiService extends ApiClient {
  getBusinessCategories = () => this.list<BusinessCategory>(resource);
  getBusinessCategoryById = ({ path }: ById) => this.read<BusinessCategory>(pathOf(resource, path.id));
  postBusinessCategory = ({ body }: { body: New<BusinessCategory> }) => this.create(resource, body);
  putBusinessCategory = ({ body }: { body: BusinessCategory }) => this.update(resource, body);
  deleteBusinessCategoryById = ({ path }: ById) => this.remove(pathOf(resource, path.id));
  putBusinessCategoriesOrder = ({ body }: { body: { ids: readonly string[] } }) =>
    this.api.put({ path: `${resource}/reorder`, data: body, responseType: "none" });
}
