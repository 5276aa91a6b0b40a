/*
 * Fills the store's partners from the server and, past the store, turns the csv export into a
 * download.
 */
import { store } from "../store/store";
import type { PartnerApiService } from "./api/directoryClients";
import { authGuard } from "./authGuard";
import { type Download, downloadOf } from "./Download";

@authGuard
export class PartnerService {
  constructor(private readonly api: PartnerApiService) {}

  async loadPartners(force = false): Promise<void> {
    await store.partners.loadList(this.api.getPartners, force);
  }

  async getPartnersDataForDownload(): Promise<Download | undefined> {
    // The client's csv request doesn't accept an answer whose content type names html.
    return downloadOf(await this.api.getExportCsv(), "VexoPartnersExport");
  }
}
