/*
 * Builds the read requests for form groups, partners, tags, users and roles. The lists must come
 * as arrays, and the csv exports as text that isn't a web page.
 */
import type { Named, Profile, Tag } from "../../records/directory";
import { ApiClient } from "./ApiClient";

// What the main layer's windows administer, and this layer only reads.

export class FormGroupApiService extends ApiClient {
  getFormGroups = () => this.list<Named>("/formGroups/currentUser");
}

export class PartnerApiService extends ApiClient {
  getPartners = () => this.list<Named>("/partner/list", { share: true });
  getExportCsv = () => this.csv("/partners/csv");
}

export class TagApiService extends ApiClient {
  getTags = () => this.list<Tag>("/tag");
}

export class TenantUserApiService extends ApiClient {
  /**
   * Deleted users are asked for as well, since tasks go on showing their names; whoever offers
   * people for a choice has to leave them out.
   */
  getUserProfiles = () => this.list<Profile>("/users/profile", { params: { incldel: true }, share: true });
  getExportCsv = () => this.csv("/users/csv");
}

export class UserRoleApiService extends ApiClient {
  getUserRoles = () => this.list<Named>("/account/role");
}
