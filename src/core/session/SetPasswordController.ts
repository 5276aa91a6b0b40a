import { actionBound, computed, observable } from "mobx";
import { wait } from "../../base/dates/clock";
import { RequestError } from "../../base/transfer/http";
import { type AnyController, ViewController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { reasonIn } from "../errors/errorMessage";
import { callApi } from "../requests/callApi";
import { startParameter } from "../settings/startParameter";
import { Account } from "./Account";
import { mailPasswordLink } from "./mailPasswordLink";
import { storedUser } from "./storedUser";

/** How many characters a password has. */
export const SHORTEST = 8;
export const LONGEST = 64;

/** Sets a new password with the one-time token that the page was opened with. */
export class SetPasswordController extends ViewController {
  @observable accessor password = "";
  @observable accessor agrees = false;
  @observable accessor isSent = false;
  /** Why the token is good no more. */
  @observable accessor refusal: string | undefined;
  /** To which a new one is sent. */
  @observable accessor userName = "";

  constructor(inputs: undefined, parent?: AnyController) {
    super(inputs, parent);
    void this.#checkToken();
  }

  @computed get isPasswordValid(): boolean {
    return this.password.length >= SHORTEST && this.password.length <= LONGEST;
  }

  @computed get maySubmit(): boolean {
    return this.isPasswordValid && this.agrees && !this.isSent && !this.isBusy;
  }

  @actionBound
  async submit(): Promise<void> {
    if (!this.maySubmit) return;
    this.isSent = await this.attempt(async () => {
      const request = { url: "account/setpassword/", jsonData: this.#body, mayBeEmpty: true };
      const answer = await callApi<{ userName?: string } | undefined>("POST", request);
      this.userName = answer?.userName ?? "";
    }, "Sending...");
    if (!this.isSent) return;
    UI.ghostMsg("Password successfully set.");
    await this.#leaveOthers();
    void wait(1000).then(() => this.close());
  }

  resetPassword = () => mailPasswordLink(this, this.userName);

  /** The token has served: the page starts anew without it. */
  override end(): void {
    super.end();
    location.replace(location.origin);
  }

  /** Without an answer, the user goes on: it is checked again with the new password. */
  async #checkToken(): Promise<void> {
    const params = { userId: startParameter("userId"), token: startParameter("token") };
    try {
      await callApi("GET", { url: "account/setpassword/", params, silentRefresh: true });
    } catch (error) {
      const isRefused = error instanceof RequestError && [400, 409].includes(error.status);
      if (isRefused) this.refusal = String(reasonIn(error.response));
    }
  }

  /**
   * Whoever has just got a password finds their own address at the sign-in. On a shared device, they would go on in the name
   * of the colleague before, who can still work offline.
   */
  async #leaveOthers(): Promise<void> {
    if (Account.getUser()?.userId === startParameter("userId")) return;
    if (Account.isLoggedIn()) await Account.logout().catch(() => Account.setLoggedout({ hasLeft: true }));
    storedUser.replace({ ...storedUser.get()?.toStored(), userName: this.userName });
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
