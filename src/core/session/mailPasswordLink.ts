import { regex } from "../../base/text/strings";
import type { AnyController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { Account } from "./Account";

/** Has a link mailed under which a new password can be set. */
export async function mailPasswordLink(window: AnyController, userName: string): Promise<void> {
  const address = userName.trim();
  if (!regex.email.test(address)) return UI.ghostMsg("Enter valid email.<br>输入有效的电子邮件。");
  if (await window.attempt(() => Account.resetPassword(address))) UI.ghostMsg("We will send an email.");
}
