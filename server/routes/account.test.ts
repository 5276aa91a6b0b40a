/*
 * Runs the account routes over HTTP against one server, which beforeAll starts and all tests
 * share. What a test leaves behind, such as mails in the outbox or a changed password, is there
 * for the next ones. Their order matters for this reason: the count of mails after a forgotten
 * password holds only while no earlier test has sent any.
 */
import { once } from "node:events";
import { readdir, readFile } from "node:fs/promises";
import { request } from "node:http";
import { join } from "node:path";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { ManualClock, setClock } from "../../src/base/dates/clock.ts";
import { DEMO_PASSWORD, startTestServer, TestClient } from "../testing/TestClient.ts";

let server: Awaited<ReturnType<typeof startTestServer>>;
beforeAll(async () => {
  server = await startTestServer();
});
afterAll(() => server.end());

test("signing in answers who and where, signing out ends it", async () => {
  const client = new TestClient(server.address);
  expect((await client.get("chat/status")).status).toBe(401);
  expect((await client.signIn("admin@vexo.example", "wrong")).status).toBe(401);
  expect((await client.signIn("nobody@vexo.example")).status).toBe(401);

  const { json: profile } = await client.signIn(" Admin@Vexo.example");
  expect(profile).toMatchObject({
    name: "Ingrid Solberg",
    tenantName: "Fjellheim Outdoor",
    roles: ["Admin"],
  });
  expect(profile.tenants).toHaveLength(2);
  expect(Date.parse(profile.timeout)).toBeGreaterThan(Date.now());

  expect((await client.post("account/logout/")).status).toBe(200);
  expect((await client.get("chat/status")).status).toBe(401);
});

test("an account of the Microsoft directory signs in with its token only, and strangers don't learn of it", async () => {
  const client = new TestClient(server.address);
  // No device has signed in to this account yet, so the refusal is bare, with neither text nor
  // advice.
  expect(await client.signIn("buyer@vexo.example")).toMatchObject({ status: 401, text: "" });

  const idToken = (await client.post("test/idtoken", { email: "buyer@vexo.example" })).json;
  const forged = `${idToken.slice(0, -8)}AAAAAAAA`;
  expect((await client.post("account/tokenlogin/", { idToken: forged })).status).toBe(401);
  const answer = await client.post("account/tokenlogin/", { authProvider: "aad", idToken });
  expect(answer.json).toMatchObject({ userName: "buyer@vexo.example" });
  // The same request as the first one. The sign-in by token has marked the client's device as the
  // user's own, and only such a device hears that the account needs Microsoft.
  const refused = await client.signIn("buyer@vexo.example");
  expect(refused).toMatchObject({ status: 400, json: { message: expect.stringContaining("Microsoft") } });
});

test("writes need the anti-forgery token, which outlives a switch", async () => {
  const client = await TestClient.signedIn(server.address);
  const profile = (await client.signIn("admin@vexo.example")).json;
  const other = profile.tenants.find((tenant: { tenantId: string }) => tenant.tenantId !== profile.tenantId);
  const partnerId = profile.partners[0].tenantId;

  // The tenant is one of the user's own, so the 403 comes from the emptied token.
  const forged = await client.send("POST", "account/switch", other, { "x-xsrf-token": "" });
  expect(forged.status).toBe(403);
  const switched = await client.post("account/switch", { tenantId: other.tenantId, partnerId });
  expect(switched.json).toMatchObject({ tenantName: other.name, partnerName: "Lotus Garment Works" });
  expect((await client.post("account/switch", { tenantId: partnerId })).status).toBe(403);
});

test("a page that still shows the former company, as the answer to its switch was lost, does nothing in the other one", async () => {
  const client = await TestClient.signedIn(server.address);
  const { tenantId, tenants } = (await client.signIn("admin@vexo.example")).json;
  const other = tenants.find((tenant: { tenantId: string }) => tenant.tenantId !== tenantId);
  const statusFrom = async (shown: string) =>
    (await client.send("POST", "tag/", { name: "Urgent" }, { "x-app-tenant": shown })).status;
  await client.post("account/switch", { tenantId: other.tenantId });
  // The session stands at the other tenant now: a write in the name of the former one gets 401,
  // the same write for the present one 200.
  expect([await statusFrom(tenantId), await statusFrom(other.tenantId)]).toEqual([401, 200]);
  // The switch itself is let through with the outdated tenant, or such a page couldn't get back in
  // step.
  expect(
    (await client.send("POST", "account/switch", { tenantId }, { "x-app-tenant": tenantId })).status,
  ).toBe(200);
});

test("what somebody may do counts when their request has arrived whole", async () => {
  const client = await TestClient.signedIn(server.address);
  const headers = { "content-type": "application/json", ...client.identity };
  const sent = request(`${server.address}/api/tag/`, { method: "POST", headers });
  // Only the first half of the JSON goes out, and the headers with it, while the session is still
  // good.
  sent.write('{ "name":');
  // Until the connection stands, the half request may still lie in this process, and the sign-out
  // could overtake it.
  const [socket] = await once(sent, "socket");
  await once(socket, "connect");
  await client.get("tag/authorized");
  await client.post("account/logout/");
  sent.end(' "Late" }');
  const [answer] = await once(sent, "response");
  expect(answer.statusCode).toBe(401);
});

test("a forgotten password is replaced through any mailed link, once", async () => {
  const client = new TestClient(server.address);
  // One unknown name and five times the same account: all six answers are alike, so none tells
  // whether there is an account.
  for (const userName of ["nobody", ...Array(5).fill("inspector")])
    expect(await client.get(`account/reset/?userName=${userName}@vexo.example`)).toMatchObject({
      status: 200,
      text: "{}",
    });
  const outbox = join(server.dataFolder, "outbox");
  const [mail, ...later] = (await readdir(outbox)).sort();
  // Three mails in all: an account gets at most three an hour, and the unknown name gets none.
  expect(later).toHaveLength(2); // more are of no use but to a stranger
  const link = /http\S+/.exec(await readFile(join(outbox, mail), "utf8"))?.[0];
  const answer = { ...Object.fromEntries(new URL(link ?? "").searchParams), agreeTCs: "on" };

  // A refused password leaves the link as it was, so the next request can use it.
  expect((await client.post("account/setpassword/", { ...answer, password: "short" })).status).toBe(400);
  expect((await client.post("account/setpassword/", { ...answer, password: "long enough" })).status).toBe(
    200,
  );
  expect((await client.post("account/setpassword/", { ...answer, password: "another one" })).status).toBe(
    400,
  );
  expect((await client.signIn("inspector@vexo.example", DEMO_PASSWORD)).status).toBe(401);
  expect((await client.signIn("inspector@vexo.example", "long enough")).status).toBe(200);
});

test("an invitation is good for two weeks, a link for a forgotten password for a day, and both tell when they are over", async () => {
  const admin = await TestClient.signedIn(server.address);
  const email = "late@vexo.example";
  await admin.post("users/", { email, name: "Late" });
  // The invited address asks for a password link as well. It then has two mails whose links last
  // differently long, and the second must not end the first.
  await admin.get(`account/reset/?userName=${email}`);
  const outbox = join(server.dataFolder, "outbox");
  const mails = await Promise.all(
    (await readdir(outbox)).map((name) => readFile(join(outbox, name), "utf8")),
  );
  const begin = Date.now();
  // Takes the manual clock back also when an expectation fails, or the tests that follow would run
  // in the shifted time.
  onTestFinished(() => setClock());
  for (const [subject, days] of [
    ["You are invited", 14],
    ["Set a new password", 1],
  ] as const) {
    const mail = mails.find((each) => each.includes(email) && each.includes(subject)) ?? "";
    const link = /\?\S+/.exec(mail)?.[0];
    // A tenth of a day, 2.4 hours, on either side: the invitation is tried after 13.9 and 14.1
    // days, the other link after 0.9 and 1.1.
    for (const [after, status] of [
      [days - 0.1, 200],
      [days + 0.1, 400],
    ]) {
      setClock(new ManualClock(begin + after * 24 * 3600 * 1000));
      expect((await admin.get(`account/setpassword/${link}`)).status).toBe(status);
    }
  }
});

test("devices report at most ten failures at once, signed in or not", async () => {
  const client = new TestClient(server.address);
  expect((await client.post("error", [{ id: 1, msg: "Oops" }])).status).toBe(200);
  expect((await client.post("error", Array(11).fill({}))).status).toBe(400);
});
