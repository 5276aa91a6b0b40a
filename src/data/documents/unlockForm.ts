import { Request } from "../../core/requests/Request";
import { Account } from "../../core/session/Account";
import { listedAs } from "../remoteForms/FormsRemoteChildren";
import type { AbstractForm } from "./AbstractForm";
import { formPath } from "./formPath";

/** Lets others take the document for editing. */
export async function unlockForm({ formId }: Pick<AbstractForm, "formId">): Promise<void> {
  await Account.ensureLogin();
  await Request.delete(formPath(formId, "lock"));
  for (const listed of listedAs(formId)) listed.load({ lockedBy: null });
}
