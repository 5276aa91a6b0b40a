import { raise } from "../../base/events/raise";
import { deployment } from "../../core/settings/deployment";
import { createSignInClient, type SignInClient } from "../../platform/microsoftSignIn";
import { phoneShell } from "../../platform/phoneShell";

/** Prepares the sign-in with Microsoft accounts for the session service. */
export class AuthADService {
  #client: SignInClient | undefined;

  /** The browser's client, the same at each call; nothing where Microsoft accounts aren't offered. */
  getSignInClient(): SignInClient | undefined {
    this.#client ??= createSignInClient(deployment.microsoftClientId);
    return this.#client;
  }

  /** Does nothing outside the phone shell. */
  async initPhoneShellSignIn(): Promise<void> {
    const clientId = deployment.microsoftClientId;
    const plugin = phoneShell()?.microsoftSignIn;
    if (!plugin || !clientId) return;
    const authority = {
      type: "AAD",
      audience: "AzureADandPersonalMicrosoftAccount",
      cloudInstance: "AzurePublic",
      default: true,
    };
    try {
      await plugin.initialise({ clientId, scopes: [`${clientId}/User.Read`], authorities: [authority] });
    } catch (error) {
      raise({ msg: String(error), sourceClass: "AuthADService", sourceMethod: "initPhoneShellSignIn" });
    }
  }
}
