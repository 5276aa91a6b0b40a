/*
 * Follows a MicrosoftAccount through its browser path, with a fake sign-in client and a clock that
 * moves by hand. The client's defaults describe a page that wasn't left for a sign-in and a popup
 * that succeeds; the tests override single answers. The manual clock lets them step over the pause
 * after a completed redirect without waiting.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { ManualClock, setClock } from "../../base/dates/clock";
import type { SignInClient } from "../../platform/microsoftSignIn";
import { Info } from "../settings/Info";
import { MicrosoftAccount } from "./MicrosoftAccount";

let clock: ManualClock;
let client: { [Name in keyof SignInClient]: ReturnType<typeof vi.fn<SignInClient[Name]>> };
const takeToken = vi.fn();
const noRedirect = vi.fn();

beforeEach(() => {
  clock = new ManualClock();
  setClock(clock);
  vi.clearAllMocks();
  // Undoes the Android that the first test leaves behind.
  Object.assign(Info, { os: "Windows" });
  client = {
    initialize: vi.fn(async () => {}),
    handleRedirect: vi.fn(async () => undefined),
    signInPopup: vi.fn(async () => ({ idToken: "popup" })),
    signInRedirect: vi.fn(async () => {}),
    signOut: vi.fn(async () => {}),
  };
});

async function start(): Promise<MicrosoftAccount> {
  const account = new MicrosoftAccount();
  const service = { getSignInClient: () => client, initPhoneShellSignIn: async () => {} };
  // Not awaited: start() ends after a wait of 3000 ms, which doesn't pass until the clock is
  // moved.
  void account.start(service, takeToken, noRedirect);
  await clock.advance(0);
  return account;
}

test("a popup gives the token; one that is blocked gives way to leaving the page", async () => {
  const account = await start();
  expect(noRedirect).toHaveBeenCalledOnce();
  expect(await account.signIn()).toBe("popup");

  // The word "popup" in the message is what counts as blocked. "no_network" lacks it, so that
  // error reaches the caller and no redirect is tried.
  client.signInPopup.mockRejectedValueOnce(new Error("popup_window_error"));
  expect(await account.signIn()).toBeUndefined();
  expect(client.signInRedirect).toHaveBeenCalledOnce();

  client.signInPopup.mockRejectedValueOnce(new Error("no_network"));
  await expect(account.signIn()).rejects.toThrow("no_network");

  Object.assign(Info, { os: "Android" });
  expect(await account.signIn()).toBeUndefined();
  // One redirect came from the blocked popup, the second from Android, where no popup is tried.
  expect(client.signInRedirect).toHaveBeenCalledTimes(2);
});

test("while a sign-in by redirect is completed, no second one starts", async () => {
  client.handleRedirect.mockResolvedValueOnce({ idToken: "redirect" });
  const account = await start();
  expect(takeToken).toHaveBeenCalledWith("redirect");
  expect(noRedirect).not.toHaveBeenCalled();
  expect(await account.signIn()).toBeUndefined();
  // Until the 3000 ms are over, signIn() gives no token, as the redirect's own is still signing
  // the user in.
  await clock.advance(3000);
  expect(await account.signIn()).toBe("popup");
});
