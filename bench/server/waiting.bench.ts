/*
 * Has `compareWaits` time typical requests of an admin and an inspector to a server on a temporary
 * folder. The folder, the server and both clients are made once and shared by the tests, which
 * send what they measure through `ask`. Changes to the inspector stay on the server, so what one
 * test sets is still there for the next.
 */
import { rm } from "node:fs/promises";
import { afterAll, beforeAll, expect, test } from "vitest";
import { spawnServer } from "../../server/testing/spawnServer.ts";
import { TestClient } from "../../server/testing/TestClient.ts";
import { compareWaits } from "./compareWaits.ts";
import { folderWith } from "./folderWith.ts";

const DOCUMENTS = 50_000;
const ENTRIES = 43;

let folder: string;
let server: Awaited<ReturnType<typeof spawnServer>>;
let admin: TestClient;
let inspector: TestClient;
let inspectorId: string;
let templateId: string;

beforeAll(async () => {
  folder = await folderWith(DOCUMENTS, ENTRIES);
  server = await spawnServer(folder);
  admin = await TestClient.signedIn(server.address);
  inspector = await TestClient.signedIn(server.address, "inspector@vexo.example");
  const users: { userId: string; email: string }[] = (await admin.get("users/profile/")).json;
  // Looked up by e-mail once the inspector has signed in. Without a match, reading `userId` throws
  // here, before a test has started.
  inspectorId = users.find(({ email }) => email === "inspector@vexo.example")!.userId;
  templateId = (await admin.get("form/?limit=1")).json.forms[0].templateId;
});

afterAll(async () => {
  // The server works on this folder, so it ends before the folder is removed.
  await server.end();
  await rm(folder, { recursive: true });
});

test("a look at the list by a user with dividers", async () => {
  await admin.put(`users/${inspectorId}`, { divs: ["Asia"], view: "All" });
  await compareWaits(admin, "the list of a user with dividers", () => ask(inspector, "form/"));
});

test("a look at the list by a user whose role has conditions", async () => {
  const role = (await admin.post("account/role/", { name: "Few", view: "All" })).json;
  // Empties the dividers that the test before has set, so that the conditions of the new role are
  // measured and not "Asia" with them.
  await admin.put(`users/${inspectorId}`, { divs: [], view: "", userRoleIds: [role.roleId] });
  await compareWaits(admin, "the first list of a user whose role has conditions", async (round) => {
    // Conditions that are new each time have to look into every document.
    const restrictor = { segments: [{ data: [{ k: "findings.pieces", v: round, symbol: ">" }] }] };
    // Sends the role back as it was created, with the round in its restrictor: round 3 asks for
    // more than 3 pieces. The list is asked for after this has been answered, or it could still be
    // drawn up with the conditions of the round before.
    await admin.put(`account/role/${role.roleId}`, { ...role, restrictor });
    await ask(inspector, "form/");
  });
});

test("a page of a data view", async () => {
  const keys = { Order: "order", Pieces: "findings.pieces" };
  const projection = { templateProjections: [{ templateId, keys }] };
  const view = (await admin.post("dataviews/", { name: "Pieces", isTql: true, projection })).json;
  const query = { dataViewId: view.dataViewId, page: 1, pageSize: 20 };
  await compareWaits(admin, "a page of a data view", () => ask(admin, "dataviews/query", query));
  await compareWaits(admin, "the first page of a sorted data view", (round) => {
    // A value that changes with the round keeps the queries from being equal, yet leaves out no
    // more than the documents with that one order.
    const filters = [{ field: "order", op: "Ne", value: round }];
    return ask(admin, "dataviews/query", {
      ...query,
      filters,
      sorting: [{ field: "order", order: "ascending" }],
    });
  });
});

test("a list of 10,000", () =>
  compareWaits(admin, "a list of 10,000", () => ask(admin, "form/?limit=10000")));

test("Insights", async () => {
  const [{ resourceId }] = (await admin.get("ebi/resource/")).json;
  const { embedToken } = (await admin.get(`ebi/resource/report/${resourceId}/config/`)).json.config;
  const authorization = `EmbedToken ${embedToken.token}`;
  await compareWaits(admin, "Insights", () =>
    ask(admin, `ebi/figures/${resourceId}`, undefined, { authorization }),
  );
});

/** Leaves the answer unread: to parse it would hold up the requests that are measured. */
async function ask(client: TestClient, path: string, body?: object, headers = {}): Promise<void> {
  const answer = await fetch(`${server.address}/api/${path}`, {
    method: body ? "POST" : "GET",
    headers: { "content-type": "application/json", ...client.identity, ...headers },
    body: body && JSON.stringify(body),
  });
  // Waits for the whole body and not just for the headers, so the sending of a long list counts as
  // well.
  await answer.arrayBuffer();
  expect(answer.status).toBe(200);
}
