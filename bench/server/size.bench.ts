/*
 * Puts the largest inputs and answers on the server and watches how long another user's small
 * requests have to wait meanwhile. The sender does the heavy work, while compareWaits sends the
 * small requests through the other client and repeats the work in each of its rounds. All tests
 * share one server and one template, so what an earlier test has stored is still there for the
 * later ones. Two of them also print the memory of the server process.
 */
import { execFileSync } from "node:child_process";
import { rm } from "node:fs/promises";
import sharp from "sharp";
import { afterAll, beforeAll, expect, test } from "vitest";
import { spawnServer } from "../../server/testing/spawnServer.ts";
import { TestClient } from "../../server/testing/TestClient.ts";
import { compareWaits } from "./compareWaits.ts";
import { entriesOf, folderWith } from "./folderWith.ts";

/**
 * 256 million pixels, which take 768 MB with three channels of one byte. In a single color the PNG
 * itself stays small.
 */
const PICTURE_SIDE = 16_000;
const TASKS = 500;
/** As long as it may be. */
const LONG_TEXT = "seam ".repeat(400);
const LONG_KEY = "-".repeat(900);
const VALUES = 60_000;
/** Makes new documents on the device. */
const relation = { action: 4, target: 1, mapAllKeys: true, map: [], rules: [] };

let folder: string;
let server: Awaited<ReturnType<typeof spawnServer>>;
let sender: TestClient;
let other: TestClient;
let templateId: string;

/** One user sends the largest things that the server takes; another one goes on working. */
beforeAll(async () => {
  folder = await folderWith(100, 43);
  server = await spawnServer(folder);
  sender = await TestClient.signedIn(server.address);
  // By another name of the same server: `fetch` would put small requests behind long answers on one line.
  other = await TestClient.signedIn(
    server.address.replace("localhost", "127.0.0.1"),
    "inspector@vexo.example",
  );
  templateId = (await sender.get("form/?limit=1")).json.forms[0].templateId;
});

afterAll(async () => {
  await server.end();
  await rm(folder, { recursive: true });
});

test("large pictures, and the memory after them", async () => {
  const size = { width: PICTURE_SIDE, height: PICTURE_SIDE };
  const png = await sharp({ create: { ...size, channels: 3, background: "navy" } })
    .png()
    .toBuffer();
  const type = { "content-type": "image/png" };
  const { json: fileId } = await sender.send("POST", "file/", new Uint8Array(png), type);
  const files = [{ key: "photo", fileId }];
  const [{ url }] = (await sender.post("form/", { templateId, files })).json.files;
  await compareWaits(other, "four pictures of 16,000 x 16,000", () =>
    Promise.all(
      [60, 70, 80, 90].map(async (quality) => {
        // Each quality makes a different address, so the four requests cannot share one result.
        const answer = await sender.open(`${url}&quality=${quality}`);
        // Reads the answer to its end, so that the work lasts until the whole picture has arrived.
        await answer.arrayBuffer();
      }),
    ),
  );
  console.log(`Memory after them (below 1500 MB)\n  ${megabytes().toFixed(0)} MB`);
}, 600_000);

test("whatever takes or gives much, fifty at a time", async () => {
  const items = Array.from({ length: 5000 }, (_, id) => ({ id: `${id}`, t: `Supplier ${id}` }));
  const { listId } = (await sender.post("list/", { name: "Suppliers", items })).json;
  const data = entriesOf(3, 3000);
  const { formId } = (await sender.post("form/", { templateId, data })).json;
  const projection = { templateProjections: [{ templateId, keys: { Pieces: "findings.pieces" } }] };
  // The merge among the requests below uses action 4 on this template, so the settings are stored
  // first.
  await sender.put(`template/${templateId}/merge/settings`, relation);
  const { dataViewId } = (await sender.post("dataviews/", { name: "All", isTql: true, projection })).json;
  const requests: [method: string, path: string, body?: object][] = [
    ["GET", "form/?limit=10000"],
    ["GET", "form/?search=seam&limit=10000"],
    ["GET", `form/${formId}`],
    ["GET", `form/${formId}/history`],
    ["GET", `template/${templateId}`],
    ["GET", `lists/${listId}/logs/history`],
    ["GET", "taskevent/"],
    ["GET", "users/profile/"],
    ["POST", "list/sync", { limit: false }],
    ["POST", "dataviews/query", { dataViewId, formIds: [formId] }],
    ["POST", "form/", { templateId, data }],
    ["POST", "form/merge/", { formIds: [formId], templateId, action: 4 }],
    ["POST", "export/xls", { formIds: [formId] }],
  ];
  let most = 0;
  // Looks twice a second and keeps the highest value. A peak between two looks can go unnoticed.
  const watch = setInterval(() => {
    most = Math.max(most, megabytes());
  }, 500);
  // 13 requests, 50 times each: 650 are under way at once in every round.
  await compareWaits(other, "fifty at a time of whatever takes or gives much", () =>
    Promise.all(requests.flatMap((request) => Array.from({ length: 50 }, () => askUnread(...request)))),
  );
  // Without this the timer would go on reading the memory during the tests that follow.
  clearInterval(watch);
  console.log(`Memory meanwhile (below 1500 MB)\n  ${most.toFixed(0)} MB`);
}, 1_200_000);

test("long tasks", async () => {
  // Every task needs a type, and the first one that the server offers will do.
  const [{ id: taskEventTypeId }] = (await sender.get("taskeventtype/")).json;
  for (let number = 0; number < TASKS; number++) {
    const task = { title: `Task ${number}`, taskEventTypeId, description: LONG_TEXT };
    expect((await sender.post("taskevent/", task)).status).toBe(200);
  }
  // The word stands in none of these 500 tasks, so each description has to be read to its end, a
  // million characters in all.
  await compareWaits(other, "a search in long tasks", () => sender.get("taskevent/?search=nothing"));
});

test("long keys", async () => {
  // The keys are equal in their first 900 characters and differ in the number at the end, so
  // comparing two of them has to go through the whole common part.
  const keys = Array.from({ length: 1000 }, (_, number) => LONG_KEY + number);
  await compareWaits(other, "a document with a thousand long keys", async () => {
    const { status } = await sender.post("form/", { templateId, data: keys.map((k) => ({ k, v: 1 })) });
    expect(status).toBe(200);
  });
});

test("long documents", async () => {
  // Stores the settings again, so that this test also works when it runs alone.
  await sender.put(`template/${templateId}/merge/settings`, relation);
  const add = async (number: number) =>
    (await sender.post("form/", { templateId, data: entriesOf(number, VALUES) })).json.formId;
  // The two documents are created one after the other, before the measuring starts. Each round
  // then merges the same two.
  const order = { formIds: [await add(1), await add(2)], templateId, action: 4 };
  await compareWaits(other, `a merge of two documents with ${VALUES} values each`, () =>
    askUnread("POST", "form/merge/", order),
  );
}, 600_000);

/** Leaves the answer unread: to parse it would hold up the requests that are measured. */
async function askUnread(method: string, path: string, body?: object): Promise<void> {
  // Without a body JSON.stringify returns undefined, so a GET is sent without one; fetch would
  // reject a GET that has a body.
  const answer = await fetch(`${server.address}/api/${path}`, {
    method,
    headers: { "content-type": "application/json", ...sender.identity },
    body: JSON.stringify(body),
  });
  // Receives all bytes before the status is checked, so the request counts until its answer is
  // complete.
  await answer.arrayBuffer();
  expect(answer.status).toBe(200);
}

/** What the server has in memory. */
function megabytes(): number {
  // ps reports kilobytes, and Number ignores the spaces and the line break around them.
  return Number(execFileSync("ps", ["-o", "rss=", "-p", `${server.pid}`])) / 1024;
}
