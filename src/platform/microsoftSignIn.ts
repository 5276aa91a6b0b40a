import type { AuthenticationResult, PublicClientApplication } from "@azure/msal-browser";

/** Signs people in with their Microsoft account, in a browser. */
export interface SignInClient {
  /** Comes before everything else. */
  initialize(): Promise<void>;
  /** Completes a sign-in for which the page was left; nothing when there was none. */
  handleRedirect(): Promise<SignInResult | undefined>;
  /** Nothing when the user closes the window. */
  signInPopup(): Promise<SignInResult | undefined>;
  /** Leaves the page. */
  signInRedirect(): Promise<void>;
  /** Leaves the page. */
  signOut(): Promise<void>;
}

interface SignInResult {
  idToken: string;
}

const scopes = ["User.Read", "email"];

/** An empty page: the client reads the answer from the address of the window that shows it. */
const POPUP_END = "/resources/signed-in.html";

/** The client of one application id; nothing without an id. Its library loads with the first call. */
export function createSignInClient(clientId: string): SignInClient | undefined {
  if (!clientId) return undefined;
  let loaded: Promise<PublicClientApplication> | undefined;
  const library = () => {
    loaded ??= loadLibrary(clientId);
    return loaded;
  };
  return {
    initialize: async () => (await library()).initialize(),
    handleRedirect: async () => resultOf(await (await library()).handleRedirectPromise()),
    signInPopup: async () => signInPopup(await library()),
    signInRedirect: async () => (await library()).loginRedirect({ scopes }),
    signOut: async () => (await library()).logoutRedirect(),
  };
}

async function loadLibrary(clientId: string): Promise<PublicClientApplication> {
  const { PublicClientApplication } = await import("@azure/msal-browser");
  return new PublicClientApplication({
    auth: { clientId },
    cache: { cacheLocation: "sessionStorage" },
    system: { enableLegacyPolling: true, loggerOptions: { loggerCallback: log } },
  });
}

async function signInPopup(client: PublicClientApplication): Promise<SignInResult | undefined> {
  try {
    return resultOf(await client.loginPopup({ scopes, redirectUri: location.origin + POPUP_END }));
  } catch (error) {
    if (error instanceof Error && "errorCode" in error && error.errorCode === "user_cancelled")
      return undefined;
    throw error;
  }
}

function resultOf(result: AuthenticationResult | null): SignInResult | undefined {
  return result ? { idToken: result.idToken } : undefined;
}

function log(_level: number, message: string, containsPersonalData: boolean): void {
  if (!containsPersonalData) console.info(message);
}
