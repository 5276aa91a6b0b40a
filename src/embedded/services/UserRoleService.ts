/*
 * Fills the store's user roles, either by a load from the server or with a list that the caller
 * already has.
 */
import type { Named } from "../records/directory";
import { store } from "../store/store";
import type { UserRoleApiService } from "./api/directoryClients";

export class UserRoleService {
  constructor(private readonly api: UserRoleApiService) {}

  async loadUserRoles(force = false): Promise<void> {
    await store.userRoles.loadList(this.api.getUserRoles, force);
  }

  setUserRoles(roles: readonly Named[]): void {
    store.userRoles.setList(roles);
  }
}
