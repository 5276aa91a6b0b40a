/*
 * Builds the requests for business categories on the shared client, which also checks the answers.
 * A single record is read and deleted under its own path, while a changed one goes to the resource
 * path with its id in the body.
 */
import type { BusinessCategory } from "../../records/taskSettings";
import { ApiClient, type ById, type Change, type Creation, dataOf, pathOf } from "./ApiClient";

const RESOURCE = "/businessCategories";

export class BusinessCategoryApiService extends ApiClient {
  getBusinessCategories = () => this.list<BusinessCategory>(RESOURCE);
  getBusinessCategoryById = ({ path }: ById) => this.read<BusinessCategory>(pathOf(RESOURCE, path.id));
  postBusinessCategory = (creation: Creation<BusinessCategory>) => this.create(RESOURCE, creation);
  /**
   * Takes no `before`, so `changedFrom` stays undefined.
   */
  putBusinessCategory = (change: { body: BusinessCategory }) => this.update(RESOURCE, change);
  deleteBusinessCategoryById = ({ path }: ById) => this.remove(pathOf(RESOURCE, path.id));
  /**
   * Goes past `update`, which would insist on an answer with an `id`; none is read here.
   */
  putBusinessCategoriesOrder = (change: Change<{ ids: readonly string[] }>) =>
    this.api.put({ path: `${RESOURCE}/reorder`, data: dataOf(change), responseType: "none" });
}
