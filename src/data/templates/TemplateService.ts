import { TaskRunner } from "../../base/events/TaskRunner";
import { designFault } from "../../base/templates/schemaFault";
import { html } from "../../base/text/html";
import { RequestError } from "../../base/transfer/http";
import { Request } from "../../core/requests/Request";
import { Account } from "../../core/session/Account";
import { UI } from "../../ui/UI";
import { FileIO } from "../files/FileIO";
import { getMergeTemplates } from "./getMergeTemplates";
import { dropTemplates, removeLocalTemplate } from "./removeLocalTemplate";
import { syncTemplates } from "./syncTemplates";
import type { Template } from "./Template";
import { TemplateIO } from "./TemplateIO";
import { Templates } from "./Templates";

/** A partner that documents of a template can be shared with. */
export interface SyncTarget {
  tenantId: string;
  clientId?: string;
  name: string;
  /** What bears one of these texts goes to the partner by itself. */
  defaultMatchValues?: string[];
  /** Its people were invited, and none of them has come yet. */
  isAwaited?: boolean;
}

const IS_GONE = 404;
const IS_LOCKED = 423;
const HOW_TO_KEEP =
  'Your changes are still on this device. To keep them, choose "Copy" in the template\'s menu, and upload the copy.';

/** What the server does with templates. Each operation asks for the sign-in first. */
export const TemplateService = {
  sync: syncTemplates,
  upload: uploadTemplate,
  removeLocal: removeLocalTemplate,
  getMergeTemplates,
  /** For work on templates that must not overlap. */
  tasks: new TaskRunner(),

  /** Deletes a template on the server, then on this device. */
  async remove(template: Template): Promise<void> {
    await Account.ensureLogin();
    await Request.delete(pathOf(template));
    await dropTemplates([template]);
    if (Templates.records.includes(template))
      UI.ghostMsg("The template stays on this device, hidden, until its documents are sent.");
  },

  /** Offers a template for new documents, or no longer. */
  async publish(template: Template, published: boolean): Promise<void> {
    await Account.ensureLogin();
    const path = pathOf(template, "publish/");
    await Request.send(published ? "POST" : "DELETE", path);
    template.set({ published, hidden: !published });
    UI.ghostMsg(published ? "Template published." : "Template unpublished.");
  },

  /** Keeps other designers away while the user changes the template. Where one was quicker, the list shows it. */
  async lock(template: Template): Promise<void> {
    await Account.ensureLogin();
    const { lastChange } = template;
    try {
      await Request.send("POST", { url: `${pathOf(template, "lock/")}/`, params: { lastChange } });
    } catch (error) {
      if (isLocked(error)) await syncTemplates();
      throw error;
    }
    template.set({ lockedBy: Account.getUser()?.userId });
    UI.ghostMsg("Template locked.");
  },

  /** Gives the user's lock back. With `override`, it breaks that of a colleague. */
  async unlock(template: Template, params?: { override: true }): Promise<void> {
    await Account.ensureLogin();
    try {
      await Request.delete({ url: pathOf(template, "lock/"), params });
    } catch (error) {
      if (isLocked(error)) UI.ghostMsg("Locked by another administrator.");
      throw error;
    }
    template.set({ lockedBy: undefined });
    UI.ghostMsg("Template unlocked.");
  },

  /** Who holds the lock, as plain text. */
  async getLocking(template: Template): Promise<string> {
    await Account.ensureLogin();
    return Request.get<string>(pathOf(template, "lock/"));
  },

  async getSyncTargets(templateId: string): Promise<SyncTarget[]> {
    await Account.ensureLogin();
    return Request.get(`${pathOf({ templateId })}/sync/`);
  },
};

function isLocked(error: unknown): boolean {
  return error instanceof RequestError && error.status === IS_LOCKED;
}

function pathOf({ templateId = "" }: Pick<Template, "templateId">, action = ""): string {
  return `template/${action}${encodeURIComponent(templateId)}`;
}

/**
 * Sends a template with its files, takes over what the server made of it, and frees it for other designers. What is
 * edited meanwhile stays, still to be sent.
 */
async function uploadTemplate(template: Template): Promise<void> {
  template.updateProperties();
  const fault = designFault(template);
  if (fault) return void UI.alert("Invalid Data Schema", html`${fault}`);

  await Account.ensureLogin();
  await FileIO.upload(template);

  const { id, formerGroup, uploadId = crypto.randomUUID() } = template;
  template.set({ uploadId });
  const content = template.getData();
  const before = JSON.stringify(content);
  const sent = new TemplateIO(template.phantom ? { ...content, templateId: undefined } : content);
  try {
    await sent.send(`${uploadId},${id}`, formerGroup === undefined ? undefined : { group: formerGroup });
  } catch (error) {
    const isGone = error instanceof RequestError && error.status === IS_GONE;
    if (isGone) void UI.alert("Template Deleted", HOW_TO_KEEP);
    throw error;
  }
  const { templateId, lastChange } = sent;
  const isEdited = JSON.stringify(template.getData()) !== before;
  template.set({
    ...(isEdited ? { templateId, lastChange } : { ...sent.getData(), dirty: false }),
    lockedBy: undefined,
    phantom: false,
    uploadId: undefined,
    formerGroup: undefined,
    lastIds: {},
  });
  // After a lost answer, a synchronization may have brought the same template.
  const twin = Templates.records.find((other) => other !== template && other.templateId === templateId);
  if (twin && !twin.dirty) await removeLocalTemplate(twin);
}
