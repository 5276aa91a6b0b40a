import { compareStructural } from "mobx";
import { clock } from "../../base/dates/clock";
import { DATE_FORMAT } from "../../base/dates/dates";
import { formatDate } from "../../base/dates/formatDate";
import { compareVersions } from "../../base/text/compareVersions";
import { naming, RequestError, type RequestOptions } from "../../base/transfer/http";
import { phoneShell } from "../../platform/phoneShell";
import { open } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { app } from "../app";
import { ZaduVoz } from "../embedding/ZaduVoz";
import { callApi } from "../requests/callApi";
import { deployment } from "../settings/deployment";
import { Info } from "../settings/Info";
import { opensForNewPassword, startParameter } from "../settings/startParameter";
import { supportLink } from "../settings/supportLink";
import { antiForgeryToken } from "./AntiForgeryToken";
import type { CurrentUser } from "./CurrentUser";
import { MicrosoftAccount } from "./MicrosoftAccount";
import { isNewOwner } from "./presentOwner";
import { storedUser } from "./storedUser";

/** What the server tells of the user, tenant and partner at sign-in; all of it is kept as the `CurrentUser`. */
export interface Profile extends Record<string, unknown> {
  userId: string;
  tenantName: string;
  partnerId?: string;
  partnerName?: string;
  /** When the session ends. */
  timeout?: string;
  serverTime?: string;
  recommendedVersion?: string;
}

export interface LoginOptions {
  success?(): void;
  /** When the user closes the sign-in window, or the session can't be used. */
  failure?(reason?: unknown): void;
}

const SIGNED_OUT = 401;
const WRENCH_GLYPH = "wrench";
/** In milliseconds. The time of day may differ: some people set their clock instead of their time zone. */
const MOST_OFF = 24 * 3600 * 1000;

/** The session: who is signed in, and everything about signing in and out. */
class Session {
  readonly #microsoft = new MicrosoftAccount();
  #loginWindow: Promise<unknown> | undefined;
  /** The user has closed the sign-in window, to work offline. What loads by itself doesn't open it again. */
  hasTurnedBack = false;

  /** Prepares the Microsoft sign-in, and completes one for which the page was left. */
  async start(): Promise<void> {
    if (!Info.compatible) return;
    Info.currentUserId = () => this.getUser()?.userId ?? "";
    this.#followOtherTabs();
    await phoneShell()?.ready;
    const service = (await ZaduVoz.getAppService()).getAuthADService();
    await this.#microsoft.start(
      service,
      (idToken) => void this.tokenLogin({ authProvider: "aad", idToken }),
      () => app.fire("login-redirects-completed"),
    );
  }

  /** The user that the device remembers, signed in or not. */
  getUser(): CurrentUser | undefined {
    return storedUser.get();
  }

  isLoggedIn(): boolean {
    return isSignedIn(this.getUser());
  }

  /**
   * The gate for what loads by itself: while nobody is signed in, it fails without a window that would take the keys from
   * somebody who types. Returns the anti-forgery token.
   */
  ifLoggedIn(options?: { silent?: boolean }): Promise<string> {
    return this.isLoggedIn() && !isNewOwner() ? antiForgeryToken.ensure(options) : Promise.reject();
  }

  /**
   * What every action of the server passes first: signed out, the user is asked to sign in.
   * The promise fails without a reason when the user doesn't, or when somebody else does: nothing that one
   * user has begun is done in the name of another.
   */
  ensureLogin(): Promise<void>;
  ensureLogin(options: LoginOptions): void;
  ensureLogin(options?: LoginOptions): Promise<void> | undefined {
    if (!options) return new Promise((success, failure) => this.ensureLogin({ success, failure }));
    const { success, failure } = options;
    // Another tab may have signed in, and hold the only anti-forgery token.
    const askUser = () => this.promptLogin({ success: () => this.ensureLogin(options), failure });
    if (!this.isLoggedIn()) {
      askUser();
      return;
    }
    if (isNewOwner()) {
      failure?.(); // asked by a screen of the former user as it ends
      return;
    }
    this.#isOpen().then(
      (isOpen) => (isOpen ? success?.() : askUser()),
      (reason) => failure?.(reason),
    );
  }

  /** The device may take a session for open that the server has ended. The request goes on after the next sign-in. */
  async whileSignedIn<T>(
    { silentRefresh, signal }: Pick<RequestOptions, "silentRefresh" | "signal">,
    send: () => Promise<T>,
  ): Promise<T> {
    try {
      return await send();
    } catch (error) {
      if (!isSignedOut(error) || silentRefresh) throw error;
      error.report(); // which ends the session here, too
      await this.ensureLogin().catch(() => Promise.reject(error));
      if (signal?.aborted) throw error;
      return send();
    }
  }

  /** The gate for what the page's address asks for, which is meant for whoever signs in. */
  async ensureAnyLogin(): Promise<void> {
    if (this.isLoggedIn() && (await this.#isOpen())) return;
    await new Promise<void>((success, failure) => this.promptLogin({ success, failure }));
  }

  /** Shows the sign-in window. All who ask meanwhile share it. */
  promptLogin({ success, failure }: LoginOptions = {}): void {
    if (opensForNewPassword()) return;
    let signedIn = false;
    const stopListening = app.once("login", () => {
      signedIn = true;
      success?.();
    });
    this.#loginWindow ??= open("vexo-login", undefined).finally(() => {
      this.#loginWindow = undefined;
    });
    this.#loginWindow.then(() => {
      stopListening();
      this.hasTurnedBack = !signedIn;
      if (!signedIn) failure?.();
    });
  }

  async login(userName: string, password: string): Promise<void> {
    await this.#enter({ ...(await requestProfile("account/login/", { userName, password })), usesAD: false });
  }

  /** Signs in with a Microsoft account. False when the user turned back, or when the page is left for it. */
  async loginAD(tenantId?: string): Promise<boolean> {
    await ZaduVoz.getAppService(); // it brings the sign-in client, and may still be on its way
    const idToken = await this.#microsoft.signIn();
    if (!idToken) return false;
    await this.tokenLogin({ authProvider: "aad", tenantId, idToken });
    return true;
  }

  async tokenLogin(body: { authProvider: "aad"; tenantId?: string; idToken: string }): Promise<void> {
    await this.#enter({ ...(await requestProfile("account/tokenlogin/", body)), usesAD: true });
  }

  /** Goes on for another tenant or partner. */
  async switch(tenantId: string, partnerId?: string): Promise<Profile> {
    await this.ensureLogin();
    const profile = await this.#workFor(tenantId, partnerId);
    app.fire("login");
    return profile;
  }

  /**
   * Takes over what others have changed of the user and the company since the sign-in, such as the admin roles. With
   * `onlyNews`, nothing is loaded anew where nothing has changed.
   */
  async renew({ onlyNews = false } = {}): Promise<void> {
    await this.ensureLogin();
    const before = this.getUser();
    await this.#workFor(before?.tenantId ?? "", before?.partnerId);
    const settingsOf = (user?: CurrentUser) => ({ ...user?.toStored(), timeout: 0 });
    if (!onlyNews || !compareStructural(settingsOf(before), settingsOf(this.getUser())))
      app.fire("usersettingschange");
  }

  /** A refused sign-out leaves the user signed in. */
  async logout(): Promise<void> {
    await antiForgeryToken.ensure(); // after a reload, none is held yet
    await callApi("POST", { url: "account/logout/", mayBeEmpty: true });
    this.setLoggedout({ hasLeft: true });
  }

  /** Ends the session on this device. The user stays known, for the next sign-in. */
  setLoggedout({ hasLeft = false } = {}): void {
    const usesMicrosoft = this.getUser()?.usesAD ?? true;
    storedUser.change({ usesAD: false, timeout: 0, hasLeft });
    antiForgeryToken.drop();
    app.fire("logout");
    if (usesMicrosoft) void this.#microsoft.signOut();
  }

  /** Has a mail sent with which the user sets a new password. */
  async resetPassword(userName: string): Promise<void> {
    await callApi("GET", { url: "account/reset/", params: { userName }, mayBeEmpty: true });
  }

  /** Says who asks, and proves that it is this page. */
  addIdentityHeaders(headers: Headers): void {
    const { tenantId, partnerId } = this.getUser() ?? {};
    if (tenantId) headers.set("X-App-Tenant", tenantId);
    if (partnerId) headers.set("X-App-Partner", partnerId);
    if (antiForgeryToken.held) headers.set("X-XSRF-Token", antiForgeryToken.held);
  }

  /** The help desk's address at which the user is signed in already. */
  async getZendeskJWT(): Promise<string> {
    if (!deployment.helpDeskUrl) throw new Error("This installation has no help desk.");
    await this.ensureAnyLogin();
    const token = await callApi<string>("GET", "account/zendesk/jwt");
    const returnTo = startParameter("return_to");
    const address = `${deployment.helpDeskUrl}/access/jwt?jwt=${token}`;
    return returnTo ? `${address}&return_to=${encodeURIComponent(returnTo)}` : address;
  }

  /** After a reload, the token tells whether the server has ended the session meanwhile. */
  async #isOpen(): Promise<boolean> {
    try {
      await antiForgeryToken.ensure();
      return true;
    } catch (error) {
      if (isSignedOut(error)) return false;
      throw error;
    }
  }

  /** They share the session: when one signs in or out, or goes on for another company, so do all. */
  #followOtherTabs(): void {
    storedUser.followOtherTabs((now, before) => {
      const session = sessionOf(now);
      if (session !== sessionOf(before)) {
        antiForgeryToken.drop();
        app.fire(session ? "login" : "logout");
      } else if (session) app.fire("userchangeelsewhere", now);
    });
  }

  async #workFor(tenantId: string, partnerId?: string): Promise<Profile> {
    const profile = await requestProfile("account/switch", { tenantId, partnerId });
    storedUser.replace({ ...profile, usesAD: this.getUser()?.usesAD });
    return profile;
  }

  async #enter(profile: Profile): Promise<void> {
    await antiForgeryToken.ensure({ fresh: true });
    storedUser.replace(profile);
    app.fire("login");
    app.fire("login-redirects-completed");
    const { recommendedVersion } = profile;
    if (recommendedVersion && compareVersions(Info.version, recommendedVersion) < 0) recommendUpdate();
  }
}

/** The session service. */
export const Account = new Session();

/** What else a server may answer, such as a page about its maintenance, must not take the place of the user. */
async function requestProfile(url: string, jsonData: object): Promise<Profile> {
  const profile = await callApi<Profile>("POST", { url, jsonData, accepts: naming("userId") });
  const now = new Date(clock.now());
  const { timeout = now, serverTime = now } = profile;
  const difference = Math.abs(new Date(serverTime).getTime() - now.getTime());
  // Else the dates that templates fill in would be wrong, and the session that has just begun could be over.
  if (difference < MOST_OFF && new Date(timeout) >= now) return profile;
  const today = `This device says that today is ${formatDate(now, DATE_FORMAT)}.`;
  void UI.alert("Wrong Date", `${today}<br>Please correct its date, then sign in again.`);
  return Promise.reject();
}

function isSignedOut(error: unknown): error is RequestError {
  return error instanceof RequestError && error.status === SIGNED_OUT;
}

function isSignedIn(user: CurrentUser | undefined): boolean {
  return user !== undefined && new Date(user.timeout).getTime() > clock.now();
}

/** Who works for which company; nothing while signed out. */
function sessionOf(user: CurrentUser): string | undefined {
  return isSignedIn(user) ? [user.userId, user.tenantId, user.partnerId].join() : undefined;
}

function recommendUpdate(): void {
  const visit = deployment.supportUrl && `<br>Visit ${supportLink()} for help.`;
  void UI.alert("Update Available", `There is a recommended update for your Vexo app.${visit}`, WRENCH_GLYPH);
}
