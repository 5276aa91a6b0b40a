import { actionBound, computed, observable } from "mobx";
import { wait } from "../../base/dates/clock";
import { ViewController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { callApi } from "../requests/callApi";
import { startParameter } from "../settings/startParameter";
import { Account } from "./Account";
import { storedUser } from "./storedUser";

/** How many characters a password has. */
export const SHORTEST = 8;
export const LONGEST = 64;

/** Sets a new password with the one-time token that the page was opened with. */
export class SetPasswordController extends ViewController {
  @observable accessor password = "";
  @observable accessor agrees = false;
  @observable accessor isSent = false;

  @computed get isPasswordValid(): boolean {
    return this.password.length >= SHORTEST && this.password.length <= LONGEST;
  }

  @computed get maySubmit(): boolean {
    return this.isPasswordValid && this.agrees && !this.isSent && !this.isBusy;
  }

  @actionBound
  async submit(): Promise<void> {
    if (!this.maySubmit) return;
    this.isSent = await this.attempt(
      () => callApi("POST", { url: "account/setpassword/", jsonData: this.#body, mayBeEmpty: true }),
      "Sending...",
    );
    if (!this.isSent) return;
    UI.ghostMsg("Password successfully set.");
    await this.#leaveOthers();
    void wait(1000).then(() => this.close());
  }

  /** The token has served: the page starts anew without it. */
  override end(): void {
    super.end();
    location.replace(location.origin);
  }

  /**
   * On a shared device, whoever has just got a password would go on in the name of the colleague before, or try it with the
   * colleague's address. The colleague can still work offline.
   */
  async #leaveOthers(): Promise<void> {
    if (Account.getUser()?.userId === startParameter("userId")) return;
    if (Account.isLoggedIn()) await Account.logout().catch(() => Account.setLoggedout({ hasLeft: true }));
    storedUser.change({ userName: "" });
  }

  get #body() {
    return {
      userId: startParameter("userId"),
      token: startParameter("token"),
      expiry: startParameter("expiry"),
      password: this.password,
      agreeTCs: this.agrees ? "on" : "",
    };
  }
}
