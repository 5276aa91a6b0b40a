/*
 * Runs UserService against a stubbed fetch and a login that resolves at once, then checks the
 * escaped markup it returns and the paths it asked for, in the order of the calls.
 */
import { afterEach, expect, test, vi } from "vitest";
import { Account } from "../../core/session/Account";
import { UserService } from "./UserService";

afterEach(() => vi.unstubAllGlobals());

test("descriptions come as markup, one in each line", async () => {
  vi.spyOn(Account, "ensureLogin").mockResolvedValue(undefined as never);
  const asked: string[] = [];
  vi.stubGlobal("fetch", async (url: string) => {
    // Cuts all up to "/api/" and the changing _dc number, so that "/api/userinfo/1?_dc=17" is
    // noted as "userinfo/1?".
    asked.push(url.replace(/.*\/api\//, "").replace(/_dc=\d+&?/, ""));
    const answer = url.includes("id=") ? ["Ann <b>", "Bob"] : "Ann & Co";
    return new Response(JSON.stringify(answer), { headers: { "content-type": "application/json" } });
  });
  expect(await UserService.getInfo(["1", "2"])).toBe("Ann &lt;b&gt;<br>Bob");
  expect(await UserService.getInfo("1")).toBe("Ann &amp; Co");
  expect(await UserService.getInfoByFormTag("f", "t")).toBe("Ann &amp; Co");
  expect(asked).toEqual(["userinfo/?id=1&id=2", "userinfo/1?", "userinfo/form/f/tag/t?"]);
});
