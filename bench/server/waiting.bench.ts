import { rm } from "node:fs/promises";
import { afterAll, beforeAll, expect, test } from "vitest";
import { spawnServer } from "../../server/testing/spawnServer.ts";
import { TestClient } from "../../server/testing/TestClient.ts";
import { wait } from "../../src/base/dates/clock.ts";
import { median } from "../compare.ts";
import { folderWith } from "./folderWith.ts";

const DOCUMENTS = 50_000;
const ENTRIES = 43;
const ROUNDS = 5;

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
  inspectorId = users.find(({ email }) => email === "inspector@vexo.example")!.userId;
  templateId = (await admin.get("form/?limit=1")).json.forms[0].templateId;
});

afterAll(async () => {
  await server.end();
  await rm(folder, { recursive: true });
});

test("a look at the list by a user with dividers", async () => {
  await admin.put(`users/${inspectorId}`, { divs: ["Asia"], view: "All" });
  await compareWaits("the list of a user with dividers", () => ask(inspector, "form/"));
});

test("a look at the list by a user whose role has conditions", async () => {
  const role = (await admin.post("account/role/", { name: "Few", view: "All" })).json;
  await admin.put(`users/${inspectorId}`, { divs: [], view: "", userRoleIds: [role.roleId] });
  await compareWaits("the first list of a user whose role has conditions", async (round) => {
    // Conditions that are new each time have to look into every document.
    const restrictor = { segments: [{ data: [{ k: "findings.pieces", v: round, symbol: ">" }] }] };
    await admin.put(`account/role/${role.roleId}`, { ...role, restrictor });
    await ask(inspector, "form/");
  });
});

test("a page of a data view", async () => {
  const keys = { Order: "order", Pieces: "findings.pieces" };
  const projection = { templateProjections: [{ templateId, keys }] };
  const view = (await admin.post("dataviews/", { name: "Pieces", isTql: true, projection })).json;
  const query = { dataViewId: view.dataViewId, page: 1, pageSize: 20 };
  await compareWaits("a page of a data view", () => ask(admin, "dataviews/query", query));
  await compareWaits("the first page of a sorted data view", (round) => {
    const filters = [{ field: "order", op: "Ne", value: round }];
    return ask(admin, "dataviews/query", {
      ...query,
      filters,
      sorting: [{ field: "order", order: "ascending" }],
    });
  });
});

test("a list of 10,000", () => compareWaits("a list of 10,000", () => ask(admin, "form/?limit=10000")));

test("Insights", async () => {
  const [{ resourceId }] = (await admin.get("ebi/resource/")).json;
  const { embedToken } = (await admin.get(`ebi/resource/report/${resourceId}/config/`)).json.config;
  const authorization = `EmbedToken ${embedToken.token}`;
  await compareWaits("Insights", () => ask(admin, `ebi/figures/${resourceId}`, undefined, { authorization }));
});

/**
 * Prints how long a small request takes at worst while the server works, and as a ratio to a quiet server. Both are
 * watched equally long, as the worst of more requests is worse.
 */
async function compareWaits(title: string, work: (round: number) => Promise<void>): Promise<void> {
  const quiet: number[] = [];
  const busy: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const start = performance.now();
    busy.push(await longestWait(work(round)));
    quiet.push(await longestWait(wait(performance.now() - start)));
  }
  const [baseline, longest] = [quiet, busy].map(median);
  console.log(
    [
      `The longest wait beside ${title} (below 3)`,
      `  ${longest.toFixed(1)} ms, ${(longest / baseline).toFixed(1)} times that of a quiet server`,
    ].join("\n"),
  );
}

async function longestWait(work: Promise<void>): Promise<number> {
  let isDone = false;
  const done = work.then(() => {
    isDone = true;
  });
  let longest = 0;
  while (!isDone) {
    const start = performance.now();
    await admin.get("account/xsrf");
    longest = Math.max(longest, performance.now() - start);
  }
  await done;
  return longest;
}

/** Leaves the answer unread: to parse it would hold up the requests that are measured. */
async function ask(client: TestClient, path: string, body?: object, headers = {}): Promise<void> {
  const answer = await fetch(`${server.address}/api/${path}`, {
    method: body ? "POST" : "GET",
    headers: { "content-type": "application/json", ...client.identity, ...headers },
    body: body && JSON.stringify(body),
  });
  await answer.arrayBuffer();
  expect(answer.status).toBe(200);
}
