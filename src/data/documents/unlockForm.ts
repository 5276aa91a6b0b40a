import { Request } from "../../core/requests/Request";
import { Account } from "../../core/session/Account";
import { listedAs } from "../remoteForms/FormsRemoteChildren";
import type { AbstractForm } from "./AbstractForm";
import { knownDeviceId } from "./deviceId";
import { formPath } from "./formPath";

interface Unlocking {
  /** Whoever has taken the document on any device loses it. */
  everywhere?: boolean;
  /** A failure is told to the caller only. */
  silent?: boolean;
}

/** Lets others take the document for editing, as soon as no other device of the user has it. */
export async function unlockForm(
  { formId }: Pick<AbstractForm, "formId">,
  { everywhere, silent }: Unlocking = {},
): Promise<void> {
  await (silent ? Account.ifLoggedIn({ silent }) : Account.ensureLogin());
  const params = everywhere ? undefined : { device: knownDeviceId() };
  const answer = await Request.delete<{ lockedBy?: string } | null>({
    url: formPath(formId, "lock"),
    params,
    silentRefresh: silent,
  });
  for (const listed of listedAs(formId)) listed.load({ lockedBy: answer?.lockedBy ?? null });
}
