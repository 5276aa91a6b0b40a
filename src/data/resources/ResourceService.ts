import { reportFailure } from "../../base/events/reportFailure";
import { isUnanswered } from "../../base/transfer/http";
import { app } from "../../core/app";
import { Request } from "../../core/requests/Request";
import { Account } from "../../core/session/Account";
import { FormGroups } from "../formGroups/FormGroups";
import { ListService } from "../lists/ListService";
import { listsStorage } from "../lists/Lists";
import { Partners } from "../partners/Partners";
import { Tags } from "../tags/Tags";
import { findTemplate } from "../templates/findTemplate";
import { TemplateService } from "../templates/TemplateService";
import { Templates, templatesStorage } from "../templates/Templates";
import { UserProfiles } from "../users/UserProfiles";

/** What a document says of its template. */
export interface TemplateUse {
  templateId?: string;
  templateChange?: string;
}

/** The session for which this page has all templates and lists as they are now. */
let syncedSession: string | undefined;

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
    const session = currentSession();
    syncedSession = undefined;
    try {
      const failures = await TemplateService.sync();
      await ListService.sync();
      await Promise.all([templatesStorage.flush(), listsStorage.flush()]); // a closing page would lose them
      // A company's first users are there before its first template: their devices look again when they are back online.
      if (!failures.length && hasTemplate()) syncedSession = session;
      finishIfCutOff(failures);
    } catch (error) {
      finishIfCutOff([error]);
      throw error;
    }
  },

  /**
   * Has newer templates and lists come while somebody chooses among those of the device. Where the server can't be reached,
   * nobody hears of it.
   */
  fetchNews(): Promise<void> {
    return inBackground(ResourceService.syncTemplates);
  },

  /** The same for lists alone: the template of an open document stays as it is. */
  fetchLists(): Promise<void> {
    return inBackground(ListService.sync);
  },

  /**
   * Fetches what documents need whose template was published, shared or changed after the last synchronisation: also for
   * the first one that a new company's users will make.
   */
  async syncFor(forms: readonly TemplateUse[]): Promise<void> {
    const isReady = hasTemplate() && forms.every(({ templateId }) => findTemplate(templateId));
    if (!isReady) await ResourceService.syncTemplates();
    // An older template does where there is no other: results and rules follow it until the next time.
    else if (forms.some(hasOlderTemplate)) await ResourceService.syncTemplates().catch(reportFailure);
  },

  /**
   * Brings a page up to date that was opened while its user was signed in, as a sign-in does, and takes up a
   * synchronisation that was cut off.
   */
  async finishSync(): Promise<void> {
    if (!Account.isLoggedIn() || syncedSession === currentSession()) return;
    await ResourceService.sync();
    await Account.renew({ onlyNews: true });
  },
};

async function inBackground(sync: () => Promise<void>): Promise<void> {
  if (!Account.isLoggedIn()) return;
  try {
    await Request.raw({ url: "account/xsrf", silentRefresh: true });
    await sync();
  } catch (error) {
    reportFailure(error);
  }
}

function finishIfCutOff(failures: readonly unknown[]): void {
  if (failures.some(isUnanswered))
    app.once("serverback", () => void ResourceService.finishSync().catch(reportFailure));
}

function hasOlderTemplate({ templateId, templateChange }: TemplateUse): boolean {
  const { dirty, lastChange } = findTemplate(templateId) ?? {};
  return Boolean(templateChange && !dirty && (lastChange ?? "") < templateChange);
}

function hasTemplate(): boolean {
  return Templates.records.some(({ hidden }) => !hidden);
}

function currentSession(): string {
  const { userId, tenantId, partnerId, timeout } = Account.getUser() ?? {};
  return JSON.stringify([userId, tenantId, partnerId, timeout]);
}

async function reload(collection: { isLoaded: boolean; load(): Promise<unknown> }): Promise<void> {
  if (collection.isLoaded) await collection.load();
}
