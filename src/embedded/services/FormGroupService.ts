/*
 * Fills the store's form groups by handing it the client's request as an uncalled function, along
 * with the `force` flag.
 */
import { store } from "../store/store";
import type { FormGroupApiService } from "./api/directoryClients";
import { authGuard } from "./authGuard";

/** The form groups of the signed-in user. */
@authGuard
export class FormGroupService {
  constructor(private readonly api: FormGroupApiService) {}

  async loadFormGroups(force = false): Promise<void> {
    await store.formGroups.loadList(this.api.getFormGroups, force);
  }
}
