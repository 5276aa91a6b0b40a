/*
 * Tests access to reports, their tokens, their files and the workspace over HTTP, against a server
 * that the tests share. An administrator and an inspector are signed in once, and what a test
 * changes stays for those after it. The restart test puts a new server on the same data folder
 * into `server` and moves both clients to it. The file tests compare the number of stored files
 * before and after, so they must remove what they add.
 */
import { readdir } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, expect, test } from "vitest";
import { ManualClock, setClock } from "../../src/base/dates/clock.ts";
import { startTestServer, TestClient } from "../testing/TestClient.ts";

let server: Awaited<ReturnType<typeof startTestServer>>;
let admin: TestClient;
let inspector: TestClient;

beforeAll(async () => {
  server = await startTestServer();
  admin = await TestClient.signedIn(server.address);
  inspector = await TestClient.signedIn(server.address, "inspector@vexo.example");
});
// A test that sets a ManualClock must not leave it to the next one, even when it fails.
afterEach(() => setClock());
// `server` is read only when this runs, so it ends the one that the restart test started.
afterAll(() => server.end());

const reportsOf = async (client: TestClient): Promise<{ resourceId: string; name: string }[]> =>
  (await client.get("ebi/resource/")).json;
const configOf = (client: TestClient, id: string) => client.get(`ebi/resource/report/${id}/config/`);
const storedFiles = async () => (await readdir(join(server.dataFolder, "files"))).length;

function send(client: TestClient, method: string, path: string, files: Record<string, BlobPart>) {
  // For a FormData body fetch writes the content type with its boundary itself, so the headers
  // needn't name one.
  const body = new FormData();
  for (const [name, content] of Object.entries(files)) body.append("files", new File([content], name));
  return fetch(`${server.address}/api/${path}`, { method, body, headers: client.identity });
}

test("users get the reports that a row allows them, and edit only where it says so", async () => {
  const [overview, review] = await reportsOf(admin);
  expect(await reportsOf(inspector)).toEqual([overview]);
  expect((await configOf(inspector, review.resourceId)).status).toBe(403);
  expect((await configOf(inspector, overview.resourceId)).json.canEdit).toBe(false);
  expect((await configOf(admin, review.resourceId)).json.canEdit).toBe(true);

  const users: { userId: string; email: string }[] = (await admin.get("users/profile/")).json;
  const { userId } = users.find(({ email }) => email === "inspector@vexo.example")!;
  // The row names the inspector and the divider Asia. At first it gives them a second report, but
  // no longer once their own divider is Europe, though userIds still holds them.
  const row = { resourceId: review.resourceId, userIds: [userId], divs: ["Asia"], clientId: "new-1" };
  expect((await inspector.post("ebi/access/", row)).status).toBe(403);
  expect((await admin.post("ebi/access/", row)).json.clientId).toBe("new-1");
  expect(await reportsOf(inspector)).toHaveLength(2);
  await admin.put(`users/${userId}`, { divs: ["Europe"] });
  expect(await reportsOf(inspector)).toHaveLength(1);

  const partner = await TestClient.signedIn(server.address, "admin@partner.example");
  expect(
    (await partner.post("ebi/access/", { resourceId: review.resourceId, authorizeAll: true })).status,
  ).toBe(403);
});

test("a token opens its report for its user until it runs out, also after a restart", async () => {
  const clock = new ManualClock(Date.now());
  setClock(clock);
  const [overview, review] = await reportsOf(admin);
  const { embedToken, minutesToExpiration } = (await configOf(admin, overview.resourceId)).json.config;
  const figures = (client: TestClient, { resourceId } = overview) =>
    client.send("GET", `ebi/figures/${resourceId}`, undefined, {
      authorization: `EmbedToken ${embedToken.token}`,
    });

  // The token was made before the restart and is used after it, so both runs must sign alike.
  await server.stop();
  server = await startTestServer(server.dataFolder);
  for (const client of [admin, inspector]) client.address = server.address;
  expect((await figures(admin)).json.pages[0].bars).toContainEqual({ label: "Order Book", count: 3 });
  // The administrator may open the other report and the inspector may open this one, so both
  // refusals come from the token, which is bound to one user and one report.
  expect([(await figures(admin, review)).status, (await figures(inspector)).status]).toEqual([403, 403]);
  // Ten minutes are 600,000 ms, which brings the clock exactly to the expiry. At that moment the
  // token is already refused.
  await clock.advance(minutesToExpiration * 60_000);
  expect((await figures(admin)).status).toBe(403);
});

test("files are stored one by one, keep their id when replaced, and leave nothing behind", async () => {
  const before = await storedFiles();
  const large = new Uint8Array(101 * 1024 * 1024);
  // Only the first is stored: the second has the name of an existing report, and the third has
  // another ending.
  const sent = { "Bræ.pbix": large, "Quality Review.pbix": "taken", "notes.pdf": "other" };
  expect((await send(inspector, "POST", "ebi/file/", { "a.pbix": "x" })).status).toBe(403);
  const stored = await (await send(admin, "POST", "ebi/file/", sent)).json();
  expect(stored).toEqual([{ fileId: expect.any(String), fileName: "Bræ.pbix" }]);

  const replace = (name: string) => send(admin, "PUT", `ebi/file/?fileName=${name}`, { "other.pbix": "new" });
  expect((await replace("gone.pbix")).status).toBe(404);
  expect([await (await replace("Bræ.pbix")).json()]).toEqual(stored);
  const download = await admin.open((await admin.get(`ebi/file/${stored[0].fileId}`)).json.url);
  expect([await download.text(), download.headers.get("content-disposition")]).toEqual([
    "new",
    expect.stringContaining("attachment"),
  ]);

  await admin.delete(`ebi/file/meta/${stored[0].fileId}`);
  // The count fits only if the files left out, the upload for "gone.pbix", the replaced content
  // and the deleted report have all left the disk.
  expect(await storedFiles()).toBe(before);
});

test("a file that ends early is not stored", async () => {
  const before = await storedFiles();
  // The closing boundary "--b--" is missing, so the part never ends properly.
  const body = '--b\r\nContent-Disposition: form-data; name="files"; filename="cut.pbix"\r\n\r\nhalf of it';
  const headers = { "content-type": "multipart/form-data; boundary=b" };
  expect((await admin.send("POST", "ebi/file/", Buffer.from(body), headers)).status).toBe(400);
  expect(await storedFiles()).toBe(before);
});

test("only service users read and set the workspace", async () => {
  const service = await TestClient.signedIn(server.address, "service@vexo.example");
  await service.put("ebi/workspace/", { workspaceId: "w-1" });
  expect((await admin.put("ebi/workspace/", { workspaceId: "w-2" })).status).toBe(403);
  expect((await admin.get("ebi/workspace/")).status).toBe(403);
  // Still "w-1", so the refused put changed nothing.
  expect((await service.get("ebi/workspace/")).json).toEqual({ workspaceId: "w-1" });
});
