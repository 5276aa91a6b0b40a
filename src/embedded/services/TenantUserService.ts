/*
 * Loads the user profiles, from which tasks take the names of their people, and offers the users
 * as a csv download past the store.
 */
import { withDistinctNames } from "../../data/users/describeUser";
import { store } from "../store/store";
import type { TenantUserApiService } from "./api/directoryClients";
import { authGuard } from "./authGuard";
import { type Download, downloadOf } from "./Download";

@authGuard
export class TenantUserService {
  constructor(private readonly api: TenantUserApiService) {}

  async loadUserProfiles(force = false): Promise<void> {
    const users = store.tenantUsers;
    if (users.state.isProfilesCollectionLoaded && !force) return;
    users.setIsProfilesCollectionLoaded(false);
    // Namesakes are told apart before they are stored: two people called "New Colleague" each get
    // their email address added in angle brackets.
    await users.load(this.api.getUserProfiles(), ({ data }) => users.setProfiles(withDistinctNames(data)));
  }

  async getUsersDataForDownload(): Promise<Download | undefined> {
    return downloadOf(await this.api.getExportCsv(), "VexoUsersExport");
  }
}
