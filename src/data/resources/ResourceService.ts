import { Account } from "../../core/session/Account";
import { FormGroups } from "../formGroups/FormGroups";
import { ListService } from "../lists/ListService";
import { Partners } from "../partners/Partners";
import { Tags } from "../tags/Tags";
import { TemplateService } from "../templates/TemplateService";
import { UserProfiles } from "../users/UserProfiles";

/** Keeps what all documents rest on in step with the server. */
export const ResourceService = {
  /** Takes over templates and lists, and reloads the shared collections that have been in use. */
  async sync(): Promise<void> {
    await Account.ensureLogin();
    await Promise.all([
      ResourceService.syncTemplates(),
      ...[Partners, Tags, FormGroups, UserProfiles].map(reload),
    ]);
  },

  /** The lists come second: which ones the device needs, its templates say. */
  async syncTemplates(): Promise<void> {
    await TemplateService.sync();
    await ListService.sync();
  },
};

async function reload(collection: { isLoaded: boolean; load(): Promise<unknown> }): Promise<void> {
  if (collection.isLoaded) await collection.load();
}
