import { attachedAt } from "../../base/entries/attachedAt";
import { loaded } from "../../base/records/records";
import { naming, RequestError, type RequestOptions } from "../../base/transfer/http";
import { isMongoObjectId } from "../../base/values/ids";
import { Request } from "../../core/requests/Request";
import { Account } from "../../core/session/Account";
import { Config } from "../../core/settings/Config";
import { FormIO } from "../remoteForms/FormIO";
import { ResourceService } from "../resources/ResourceService";
import type { AbstractForm } from "./AbstractForm";
import { discardForm } from "./discardForm";
import { downloadForms } from "./downloadForms";
import type { Form } from "./Form";
import { formPath } from "./formPath";
import { mergeForms } from "./mergeForms";
import { populateForm } from "./populateForm";
import { removeLocalForm } from "./removeLocalForm";
import { type ServerForm, toLocalForm } from "./ServerForm";
import { getSharePartners, shareForms, shareToPartner, syncForm, unsharePartner } from "./shareForms";
import { showInLists } from "./showInLists";
import { takeOver } from "./takeOver";
import { unlockForm } from "./unlockForm";
import { sendForm, uploadForms } from "./uploadForms";

const NOT_FOUND = 404;

type Identified = Pick<AbstractForm, "formId">;

/** Documents of one template, looked for by what others call them. */
export interface PrimaryKeyQuery {
  templateId: string;
  values: readonly string[];
}

/** What the server does with documents. Each operation asks for the sign-in first. */
export const FormService = {
  download: downloadForms,
  upload: uploadForms,
  sendForm,
  removeLocal: removeLocalForm,
  discard: discardForm,
  unlock: unlockForm,
  getMerge: mergeForms,
  populate: populateForm,
  batchShare: shareForms,
  sync: syncForm,
  shareToPartner,
  unsharePartner,
  getSharePartners,

  /** The address that opens Vexo with this document. */
  getFormLinkUrl(formId: string): string {
    return `${Config.originUrl.replace(/\/*$/, "/")}?form=${formId}`;
  },

  /**
   * A document to read, as it is or as it was. It is kept nowhere on this device.
   * @param copiedInto the document that gets its values: it comes without those that nobody else there may see
   */
  async getView(formId: string, versionTimestamp?: string, copiedInto?: string): Promise<Form> {
    await Account.ensureLogin();
    const document = await Request.get<ServerForm>({
      url: formPath(formId),
      params: { versionTimestamp, copiedInto, packed: true },
      accepts: naming("templateId"),
    });
    await ResourceService.syncFor([document]);
    const form = toLocalForm(document);
    if (!versionTimestamp && !copiedInto) showInLists(form);
    return form;
  },

  /** Gives a new document the id that the server will know it by. */
  async ensureServerFormId(form: Form): Promise<void> {
    if (isMongoObjectId(form.formId)) return;
    await Account.ensureLogin();
    const formId = await Request.get<string>({ url: "form/id", accepts: isMongoObjectId });
    if (!isMongoObjectId(form.formId)) form.set({ formId });
  },

  /** Deletes a document on the server. One that is gone already, as after a lost answer, counts as deleted. */
  async remove({ formId }: Identified): Promise<void> {
    await Account.ensureLogin();
    await Request.delete(formPath(formId)).catch((error) => {
      if (!(error instanceof RequestError && error.status === NOT_FOUND)) throw error;
    });
  },

  /**
   * Sets or removes a tag; returns all that the document has then, and whether they let the user edit it. What decides on a
   * document is refused where that has changed since it came to the device.
   */
  async tag(
    { formId, lastChange, tags, attachments }: AbstractForm,
    tagId: string,
    add: boolean,
    how?: Pick<RequestOptions, "isHeldBack" | "leftToCaller">,
  ): Promise<{ tagIds: string[]; tagInfo?: Form["tagInfo"]; editable?: boolean }> {
    await Account.ensureLogin();
    const options = { url: formPath(formId, "tag", tagId), ...how };
    if (!add) return Request.delete(options);
    const seen = attachedAt(attachments, Account.getUser()?.userId);
    return Request.put({ ...options, params: { lastChange, tags: tags.join(), attachedAt: seen } });
  },

  async getFormsByPrimaryKey(queries: readonly PrimaryKeyQuery[]): Promise<FormIO[]> {
    await Account.ensureLogin();
    const found = await Request.post<ServerForm[]>({ url: "form/primarykey/", jsonData: queries });
    return found.map((form) => loaded(FormIO, form));
  },

  /** Has the user notified of changes, or no longer. */
  async watch(form: AbstractForm, stop = false): Promise<void> {
    await Account.ensureLogin();
    await Request.send(stop ? "DELETE" : "PUT", formPath(form.formId, "watch", ""));
    takeOver(form, { watching: !stop });
  },
};
