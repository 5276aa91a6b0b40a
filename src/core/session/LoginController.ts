import { action, actionBound, computed, observable } from "mobx";
import { regex } from "../../base/text/strings";
import { RequestError } from "../../base/transfer/http";
import { type AnyController, ViewController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { app } from "../app";
import { ZaduVoz } from "../embedding/ZaduVoz";
import { deployment } from "../settings/deployment";
import { Info } from "../settings/Info";
import { Account } from "./Account";
import { mailPasswordLink } from "./mailPasswordLink";

/** Signs the user in. Answers whether that happened. */
export class LoginController extends ViewController<undefined, boolean> {
  @observable accessor userName = "";
  @observable accessor password = "";
  /** The account signs in only through Microsoft. */
  @observable accessor ADOnly = false;
  /** The user has tried to sign in: from then on, what is missing is marked. */
  @observable accessor isChecked = false;
  /** The server knows no such user name and password. */
  @observable accessor isRefused = false;
  /** Somebody has worked with this device, and can do so offline. */
  readonly canWorkOffline: boolean;

  constructor(inputs: undefined, parent?: AnyController) {
    super(inputs, parent);
    const user = Account.getUser();
    this.userName = user?.userName ?? "";
    this.canWorkOffline = Boolean(user?.tenantId);
    app.once("login", () => this.close(true), this.ended);
    if (user?.usesAD) void this.loginAD();
  }

  /** On a hand-off page there is nothing else to do than to sign in. */
  get isClosable(): boolean {
    return this.canWorkOffline && !Info.redirect;
  }

  @computed get userNameErrors(): readonly string[] {
    if (this.isRefused) return [""]; // marked only: the password says why
    if (!this.isChecked || regex.email.test(this.userName.trim())) return [];
    return [this.userName ? "This is not an email address." : "Please enter your email."];
  }

  @computed get passwordErrors(): readonly string[] {
    if (this.isRefused) return ["Wrong email or password."];
    return this.isChecked && !this.password ? ["Please enter your password."] : [];
  }

  @actionBound
  onUserNameChange(userName: string): void {
    if (userName === this.userName) return;
    this.userName = userName;
    this.password = "";
    this.ADOnly = false;
    this.isChecked = false;
    this.isRefused = false;
  }

  @actionBound
  onPasswordChange(password: string): void {
    if (password === this.password) return;
    this.password = password;
    this.isRefused = false;
  }

  @actionBound
  async login(): Promise<void> {
    this.isChecked = true;
    if (this.userNameErrors.length || this.passwordErrors.length) return;
    await this.#signIn(() => Account.login(this.userName.trim(), this.password));
  }

  @actionBound
  async loginAD(): Promise<void> {
    if (!deployment.microsoftClientId)
      return UI.ghostMsg("Signing in with Microsoft is not set up for this installation.");
    if (ZaduVoz.isMissing)
      return UI.ghostMsg("Signing in with Microsoft could not be loaded. Please reload the page.");
    await this.#signIn(() => Account.loginAD());
  }

  resetPassword = () => mailPasswordLink(this, this.userName);

  async #signIn(request: () => Promise<unknown>): Promise<void> {
    const explain = (error: unknown) => {
      this.#explain(error);
      throw error;
    };
    await this.attempt(() => request().catch(explain), "Signing in...");
  }

  /** Shows in the form what the server has refused. */
  @action
  #explain(error: unknown): void {
    if (!(error instanceof RequestError)) return;
    const { status, responseText } = error.response;
    if (status === 400 && responseText.includes("Microsoft")) this.ADOnly = true;
    if (status !== 401) return;
    this.isRefused = true;
    this.isChecked = false;
    this.password = "";
  }
}
