import { vi } from "vitest";
import { startTestServer, TestClient } from "../../../server/testing/TestClient.ts";
import { Account } from "../../core/session/Account";

/** Lets the application's requests reach a server of its own, on which a user is signed in. */
export async function connectToServer(userName?: string) {
  const { address, end } = await startTestServer();
  const client = await TestClient.signedIn(address, userName);
  const { fetch } = globalThis;
  /** What the application has asked for, as "GET form/id". */
  const requests: string[] = [];

  vi.spyOn(Account, "ensureLogin").mockResolvedValue(undefined as never);
  vi.spyOn(Account, "isLoggedIn").mockReturnValue(true);
  vi.spyOn(Account, "ifLoggedIn").mockResolvedValue("token");
  vi.stubGlobal("fetch", async (url: string, { method = "GET", headers, ...request }: RequestInit = {}) => {
    if (url.startsWith(address)) return fetch(url, { method, headers, ...request });
    const { pathname, search } = new URL(url);
    requests.push(`${method} ${pathname.replace("/api/", "")}`);
    const identified = { ...Object.fromEntries(new Headers(headers)), ...client.identity };
    return fetch(address + pathname + search, { method, headers: identified, ...request });
  });
  return {
    client,
    requests,
    async end() {
      vi.unstubAllGlobals();
      await end();
    },
  };
}
