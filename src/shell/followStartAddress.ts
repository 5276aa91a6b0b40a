import { wait } from "../base/dates/clock";
import { decodeJson } from "../base/transfer/http";
import { Account } from "../core/session/Account";
import { deployment } from "../core/settings/deployment";
import { Info } from "../core/settings/Info";
import { opensForNewPassword, startParameter } from "../core/settings/startParameter";
import { open } from "../ui/screens";

/** Does what the page was opened for: a new password, the way to the help desk, or a new account. */
export function followStartAddress(): void {
  if (opensForNewPassword()) void open("account-setpassword", undefined);
  else if (Info.redirect) void goToHelpDesk();
  else void createAccount(startParameter("createaccount"));
}

async function goToHelpDesk(): Promise<void> {
  try {
    location.replace(await Account.getZendeskJWT());
  } catch {
    await wait(2000); // the notice should be read before the page goes
    location.replace(returnAddress());
  }
}

/** Back to where the user came from, if that is the help desk: anybody can write the parameter. */
function returnAddress(): string {
  const { helpDeskUrl, supportUrl, originUrl } = deployment;
  const address = startParameter("return_to") ?? "";
  const isHelpDesk = originOf(address) !== undefined && originOf(address) === originOf(helpDeskUrl);
  return isHelpDesk ? address : supportUrl || originUrl;
}

function originOf(address: string): string | undefined {
  try {
    return new URL(address).origin;
  } catch {
    return undefined;
  }
}

async function createAccount(data: string | undefined): Promise<void> {
  if (data === undefined) return;
  history.replaceState(history.state, "", location.origin);
  const account = decodeJson(data);
  if (typeof account !== "object" || account === null) return;
  await Account.ensureAnyLogin();
  await open("vexo-service-tenants", { createAccount: account });
}
