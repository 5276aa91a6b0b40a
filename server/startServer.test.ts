/*
 * Runs servers and checks them from outside: what they answer, what a restart keeps or completes,
 * and which folders they refuse. One server is started before the tests and shared by those that
 * need no stop or change of its data; the others work on a folder of their own. A test that
 * changes stored data directly stops its server first, since a folder in use is refused to a
 * second one, and then goes to the store or to the SQLite file itself.
 */
import { mkdir, mkdtemp, readdir, readFile, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import Sqlite from "libsql";
import { afterAll, beforeAll, expect, test } from "vitest";
import { rebuildDataSchema } from "../src/base/templates/rebuildDataSchema.ts";
import { startServer } from "./startServer.ts";
import { openStore, type Store } from "./store/openStore.ts";
import { documentOf } from "./testing/documentOf.ts";
import { DEMO_PASSWORD, startTestServer, TestClient } from "./testing/TestClient.ts";

let server: Awaited<ReturnType<typeof startTestServer>>;
beforeAll(async () => {
  server = await startTestServer();
});
afterAll(() => server.end());

test("orders decide how a request is answered, then the server answers itself again", async () => {
  const client = await TestClient.signedIn(server.address);
  // Orders are used up one by one, in the order given. The four requests for them below get 409,
  // 500, 503 and a broken connection; the fifth finds no order left and reaches the real route.
  await client.order([
    { path: "chat/*", status: 409, statusText: "Too late", body: { title: "Newer" } },
    { path: "chat/status", status: 500, body: "plain words" },
    { path: "chat/status", status: 503 },
    { path: "chat/status", drop: "request" },
  ]);
  // The wildcard order comes first, so it takes this request although later orders name the path
  // exactly. The last slash and the query don't keep an order from matching.
  expect(await client.get("chat/status/?_dc=1")).toMatchObject({ status: 409, json: { title: "Newer" } });
  expect(await client.get("chat/status")).toMatchObject({ status: 500, text: "plain words" });
  expect(await client.get("chat/status")).toMatchObject({ status: 503, text: "" });
  await expect(client.get("chat/status")).rejects.toThrow();
  expect(await client.get("chat/status")).toMatchObject({ status: 200, json: { isEnabled: true } });
});

test("a lost answer belongs to a request that was carried out", async () => {
  const client = await TestClient.signedIn(server.address);
  await client.order({ method: "POST", path: "account/logout", drop: "answer" });
  // The client sees the same failure as with a dropped request; the next request tells the two
  // apart. No answer came that could clear the cookie, so the 401 means that the session has ended
  // on the server.
  await expect(client.post("account/logout/")).rejects.toThrow();
  expect(await client.get("chat/status")).toMatchObject({ status: 401 });
});

test("the stand-in printer keeps its labels, and fails when it is told to", async () => {
  const client = new TestClient(server.address);
  const path = "/StarWebPRNT/SendMessage";
  const print = () => fetch(server.address + path, { method: "POST", body: "<text>Hi</text>" });
  expect(await (await print()).text()).toContain("<success>true</success>");
  await client.order({ path, status: 500, body: "Paper end" });
  expect((await print()).status).toBe(500);
  // Two labels were sent, but the second met the order for status 500, so one is kept.
  expect((await client.get("test/labels")).json).toEqual(["<text>Hi</text>"]);
});

test("a restart keeps users, passwords and sessions", async () => {
  const first = await startTestServer();
  const client = await TestClient.signedIn(first.address);
  await first.stop();

  const second = await startTestServer(first.dataFolder);
  // The client keeps its cookie and turns to the new server, so a 200 shows that the session was
  // read from the folder.
  client.address = second.address;
  expect((await client.get("chat/status")).status).toBe(200);
  await second.end();
});

test("data of the last format are completed: users own the address that they sign in with, points have names, copies are listed, lists have their users apart", async () => {
  const { stop, dataFolder } = await startTestServer();
  await stop();
  const emails = ["inspector@vexo.example", "designer@vexo.example", "buyer@vexo.example"];
  // Gives the users in the order of the emails, which the destructuring of the first one and the
  // comparison of addresses below rely on.
  const find = ({ users }: Store) => emails.map((email) => users.find((user) => user.email === email)!);
  const store = await openStore(dataFolder);
  const [{ userId }] = find(store);
  const [first, last] = ["phone", "laptop"].map((copyId) => ({
    copyId,
    userId,
    sentAt: 1,
    tags: [],
    lastChange: "",
  }));
  // The last write stands apart here, though its copy is among the arrivals too. Opening the store
  // has to merge the two rather than list the laptop twice.
  const written = { arrivals: [last, first], lastWrite: { ...last, isOrigin: true } };
  const { content: brought } = documentOf(["mine"]);
  // This one has no arrival for its last write, and that write carries what it brought. It needs a
  // formId of its own, or it would replace the document put before it.
  const joined = { ...documentOf([]), formId: "joined", lastWrite: { ...last, brought } };
  const { listId } = store.lists.find(({ autoPopulate }) => autoPopulate === "users")!;
  // Both entries read the same; they differ by id, and the second has that of a user. That is how
  // the items of a list can be told from its users.
  const [own, person] = ["own", userId].map((id) => ({ id, t: "Ann", f: "Lab" }));
  const [{ templateId }] = store.templates.all();
  const { keyMap } = rebuildDataSchema({
    pages: [
      { xtype: "page", items: [{ xtype: "measurementtable", itemId: "_m", key: "m", keyName: "Chart" }] },
    ],
    lists: [{ key: "_m", property: "mp", listId: "points", type: "user" }],
  });
  // Puts the data back into the shape of the former format. Writes outside a transaction throw, so
  // these share one.
  await store.transaction(() => {
    // Without this entry the key map lacks the name of the point; the whole map is expected again
    // below.
    const former = keyMap.filter(({ key }) => key !== "m.mp-display");
    store.templates.change(store.templates.get(templateId)!, { keyMap: former });
    for (const user of find(store)) store.users.change(user, { ownAddress: undefined });
    store.forms.put({ ...documentOf([]), ...written });
    store.forms.put(joined);
    store.lists.change(store.lists.get(listId)!, { items: [own, person] });
  });
  await store.close();
  const database = new Sqlite(join(dataFolder, "vexo.db"));
  // The store has just been opened in the present format. With the number set back to 1, the next
  // opening takes the data for old and completes them.
  database.exec("PRAGMA user_version = 1");
  database.close();

  const again = await openStore(dataFolder);
  expect(find(again).map(({ ownAddress }) => ownAddress)).toEqual([emails[0], emails[1], undefined]);
  // Stored items have been through JSON, so the expected map takes the same way before it is
  // compared.
  expect(again.templates.get(templateId)?.keyMap).toEqual(JSON.parse(JSON.stringify(keyMap)));
  const { arrivals, lastWrite } = again.forms.get("f")!;
  // The laptop's arrival has taken over isOrigin from the last write, and counts as whole because
  // that write names nothing brought. The phone's stays as it was, and lastWrite is gone.
  expect([arrivals, lastWrite]).toEqual([[{ ...last, isOrigin: true, isWhole: true }, first], undefined]);
  // Here the arrival is made from the last write itself; with something brought, it isn't whole.
  expect(again.forms.get("joined")!.arrivals).toEqual([{ ...last, isWhole: false, brought }]);
  expect(again.lists.get(listId)).toMatchObject({ items: [own], userItems: [person] });
  await again.close();
});

test("a restart frees the documents of owners who are gone", async () => {
  const { stop, dataFolder } = await startTestServer();
  await stop();
  const store = await openStore(dataFolder);
  const { userId } = store.users.find(({ email }) => email === "inspector@vexo.example")!;
  // Without a document at the start, the total of 0 at the end would prove nothing.
  expect(store.forms.count("owner", userId)).toBeGreaterThan(0);
  // Removes the user in the store alone, with no server running, so the documents still name an
  // owner who no longer exists.
  await store.transaction(() => store.users.remove(userId));
  await store.close();

  const second = await startTestServer(dataFolder);
  const client = await TestClient.signedIn(second.address);
  // Asks repeatedly, so the test doesn't depend on the work being finished when the server begins
  // to answer.
  await expect.poll(async () => (await client.get(`form/?owner=${userId}`)).json.total).toBe(0);
  await second.end();
});

test("a folder in the old form is refused and stays as it is", async () => {
  const folder = await mkdtemp(join(tmpdir(), "vexo-"));
  await writeFile(join(folder, "users.json"), "[{");
  await expect(startTestServer(folder)).rejects.toThrow("earlier Vexo");
  // The refusal has to come before a database is created: the folder holds the one file and no
  // vexo.db.
  expect(await readdir(folder)).toEqual(["users.json"]);
  expect(await readFile(join(folder, "users.json"), "utf8")).toBe("[{");
});

test("a folder that a later Vexo has written is refused and stays as it is", async () => {
  const { stop, dataFolder } = await startTestServer();
  await stop();
  const database = new Sqlite(join(dataFolder, "vexo.db"));
  expect(database.pragma("user_version")).not.toEqual([{ user_version: 0 }]);
  // The dropped table is a trap: opening a store creates missing tables, so if the version were
  // checked after that, tags would be back.
  database.exec("PRAGMA user_version = 1000000; DROP TABLE tags");
  await expect(startTestServer(dataFolder)).rejects.toThrow("later Vexo");
  // SQLite looks up tables while it prepares a statement, so this throws without being run.
  expect(() => database.prepare("SELECT * FROM tags")).toThrow("no such table");
  database.close();
});

test("a folder that can't be written is refused in plain words", async () => {
  // A path that leads through a file can't become a folder, whatever rights the tests run with.
  const belowFile = join(server.dataFolder, "vault.key", "data");
  await expect(startTestServer(belowFile)).rejects.toThrow("can't write to the folder");
});

test("a damaged database is refused in plain words and stays as it is", async () => {
  const path = join(await mkdtemp(join(tmpdir(), "vexo-")), "vexo.db");
  await writeFile(path, "no database");
  await expect(startTestServer(dirname(path))).rejects.toThrow("is damaged");
  expect(await readFile(path, "utf8")).toBe("no database");
});

test("a second server on the same folder is refused, and the first goes on", async () => {
  await expect(startTestServer(server.dataFolder)).rejects.toThrow("Another Vexo is running");
  expect((await new TestClient(server.address).signIn("admin@vexo.example")).status).toBe(200);
});

test("the page comes with its policy, and only files with a hash in their name are cached", async () => {
  const folder = await mkdtemp(join(tmpdir(), "vexo-"));
  const webFolder = join(folder, "web");
  await mkdir(join(webFolder, "assets"), { recursive: true });
  // Empty files will do, as the test looks at headers and status codes.
  for (const file of ["index.html", "offlineWorker.js", "assets/main-1a2b.js"])
    await writeFile(join(webFolder, file), "");
  const { address, stop } = await startServer({ port: 0, dataFolder: folder, webFolder, log: () => {} });

  const page = await fetch(address);
  const policy = page.headers.get("content-security-policy");
  expect(policy).toContain("script-src 'self';");
  expect(page.headers.get("cache-control")).toBe("no-store");
  expect((await fetch(`${address}/offlineWorker.js`)).headers.get("cache-control")).toBe("no-store");
  expect((await fetch(`${address}/assets/main-1a2b.js`)).headers.get("cache-control")).toContain("immutable");
  // The routes that help tests are registered in test mode alone, which isn't asked for here.
  expect((await fetch(`${address}/api/test/answers`, { method: "DELETE" })).status).toBe(404);
  await stop();
});

test("a new password of the example users signs out whoever came in with the former one", async () => {
  const dataFolder = await mkdtemp(join(tmpdir(), "vexo-"));
  const client = new TestClient("");
  const answers: number[] = [];
  // The second start has the same password and must leave the session alone; the third has another
  // one and must end it.
  for (const demoPassword of [DEMO_PASSWORD, DEMO_PASSWORD, "another one"]) {
    const options = { port: 0, dataFolder, fewExamples: true, demoPassword, log: () => {} };
    const { address, stop } = await startServer(options);
    client.address = address;
    // Signs in during the first round only. Later rounds send the cookie from then, so their
    // answers tell whether that session still counts.
    if (!answers.length) await client.signIn("admin@vexo.example");
    answers.push((await client.get("template/status/")).status);
    await stop();
  }
  expect(answers).toEqual([200, 200, 401]);
});

test("behind a proxy, sessions are for https only, and mails name the address that is set, whatever a request says", async () => {
  const dataFolder = await mkdtemp(join(tmpdir(), "vexo-"));
  const { address, stop } = await startServer({
    port: 0,
    dataFolder,
    publicAddress: "https://vexo.example",
    fewExamples: true,
    demoPassword: DEMO_PASSWORD,
    log: () => {},
  });
  const client = new TestClient(address);
  // The server believes these headers because the request comes from the same machine. The
  // protocol makes its cookies secure; the host must not find its way into a mail.
  const proxied = { "x-forwarded-proto": "https", "x-forwarded-host": "evil.example" };
  const credentials = { userName: "admin@vexo.example", password: DEMO_PASSWORD };
  const signedIn = await client.send("POST", "account/login/", credentials, proxied);
  expect(signedIn.headers.getSetCookie().every((cookie) => cookie.includes("; Secure"))).toBe(true);
  await client.send("GET", "account/reset/?userName=admin@vexo.example", undefined, proxied);
  const [mail] = await readdir(join(dataFolder, "outbox"));
  // The space before the address is part of the mail's text. It makes sure that the address begins
  // there, with the public one that was set.
  expect(await readFile(join(dataFolder, "outbox", mail), "utf8")).toContain(
    " https://vexo.example/?userId=",
  );
  await stop();
});
