import { wait } from "../../base/dates/clock";
import { reportFailure } from "../../base/events/reportFailure";
import type { SignInClient } from "../../platform/microsoftSignIn";
import { phoneShell } from "../../platform/phoneShell";
import type { AppService } from "../embedding/EmbeddedLayer";
import { Info } from "../settings/Info";

/** Long enough for the token of a redirect to sign the user in, before anything starts a second sign-in. */
const REDIRECT_WINDOW = 3000;

/** Signs people in and out at Microsoft: in a popup, by leaving the page, or through the phone application. */
export class MicrosoftAccount {
  #client: SignInClient | undefined;
  #completesRedirect: Promise<boolean> = Promise.resolve(false);

  /**
   * Comes first. When the page was left for a sign-in that has succeeded, `takeToken` gets its ID token;
   * when there was none, `noRedirect` is called.
   */
  async start(
    service: ReturnType<AppService["getAuthADService"]>,
    takeToken: (idToken: string) => void,
    noRedirect: () => void,
  ): Promise<void> {
    if (phoneShell()) return service.initPhoneShellSignIn();
    this.#client = service.getSignInClient();
    this.#completesRedirect = this.#completeRedirect(takeToken, noRedirect);
    await this.#completesRedirect;
    await wait(REDIRECT_WINDOW);
    this.#completesRedirect = Promise.resolve(false);
  }

  /** An ID token; none when the user turned back, or when the page is left for the sign-in. */
  async signIn(): Promise<string | undefined> {
    if (phoneShell()) return (await phoneShell()?.microsoftSignIn?.signIn())?.idToken;
    if ((await this.#completesRedirect) || !this.#client) return undefined;
    if (Info.os === "Android" || Info.os === "iOS") {
      await this.#client.signInRedirect();
      return undefined;
    }
    return this.#signInPopup(this.#client);
  }

  async signOut(): Promise<void> {
    try {
      await (phoneShell()?.microsoftSignIn ?? this.#client)?.signOut();
    } catch (error) {
      console.error("Microsoft sign-out failed:", error);
    }
  }

  async #completeRedirect(takeToken: (idToken: string) => void, noRedirect: () => void): Promise<boolean> {
    try {
      await this.#client?.initialize();
      const result = await this.#client?.handleRedirect();
      if (result) takeToken(result.idToken);
      else noRedirect();
      return Boolean(result);
    } catch (error) {
      reportFailure(error);
      return false;
    }
  }

  async #signInPopup(client: SignInClient): Promise<string | undefined> {
    try {
      return (await client.signInPopup())?.idToken;
    } catch (error) {
      const blocked = error instanceof Error && /popup/i.test(error.message);
      if (!blocked) throw error;
      await client.signInRedirect();
      return undefined;
    }
  }
}
