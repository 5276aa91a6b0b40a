/*
 * Tests that a request which blocks the server ends it, and that the next start refuses the same
 * request. The first two tests run server/keepRunning.mjs as a separate process, while the last
 * one checks HoldUps alone, on a record written by hand and a clock that it moves itself.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { appendFile, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { finished } from "node:stream/promises";
import Sqlite from "libsql";
import { expect, onTestFinished, test } from "vitest";
import { clock, ManualClock, setClock } from "../../src/base/dates/clock.ts";
import { spawnServer } from "../testing/spawnServer.ts";
import { TestClient } from "../testing/TestClient.ts";
import { HoldUps } from "./HoldUps.ts";

test("a request that holds up everybody ends the server, which is soon back with all that it confirmed, and refuses it", async () => {
  const folder = await mkdtemp(join(tmpdir(), "vexo-"));
  const server = await spawnServer(folder, "server/keepRunning.mjs");
  onTestFinished(async () => {
    await server.end();
    await rm(folder, { recursive: true });
  });
  const database = new Sqlite(join(folder, "vexo.db"));
  // The view counts without end, so max(i) never comes back. The trigger runs it within the insert
  // of a tag named Greedy, which keeps the server's thread stuck inside SQLite.
  database.exec(
    `CREATE VIEW endless AS WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n) SELECT i FROM n;
     CREATE TRIGGER hold BEFORE INSERT ON tags WHEN new.item LIKE '%Greedy%' BEGIN SELECT max(i) FROM endless; END`,
  );
  database.close();

  const greedy = await TestClient.signedIn(server.address);
  const other = await TestClient.signedIn(server.address, "inspector@vexo.example");
  const [{ templateId }] = (await other.get("template/status/")).json;
  const { formId } = (await other.post("form/", { templateId, title: "Confirmed" })).json;
  await expect(greedy.post("tag/", { name: "Greedy" })).rejects.toThrow();
  // With port 0 the new process may listen elsewhere. Both clients keep their cookies and tokens,
  // so they go on without signing in again.
  greedy.address = other.address = await server.nextAddress();
  expect((await other.get(`form/${formId}`)).json.title).toBe("Confirmed");
  expect(await greedy.post("tag/", { name: "Greedy" })).toMatchObject({
    status: 403,
    json: { message: expect.stringContaining("held up everybody") },
  });
  // The key is made from the route, the url and the content length: 21 bytes here against 17 for
  // "Greedy", so this counts as another request.
  expect((await greedy.post("tag/", { name: "Modest one" })).status).toBe(200);
}, 120_000);

test("the server ends with `npm start`, also where only the shell between them hears of it", async () => {
  const folder = await mkdtemp(join(tmpdir(), "vexo-"));
  onTestFinished(() => rm(folder, { recursive: true }));
  const env = { ...process.env, PORT: "0", DATA: folder, npm_lifecycle_event: "start" };
  // The `true` at the end keeps the shell from replacing itself with the server's process, so the
  // kill below reaches the shell alone.
  const shell = spawn("sh", ["-c", `"${process.execPath}" server/keepRunning.mjs; true`], {
    env,
    stdio: ["ignore", "pipe", "inherit"],
  });
  await once(shell.stdout, "data");
  shell.kill();
  await finished(shell.stdout.resume()); // nobody is left who could write
}, 60_000);

test("whoever has held up everybody three times is refused for an hour", async () => {
  const folder = await mkdtemp(join(tmpdir(), "vexo-"));
  onTestFinished(() => rm(folder, { recursive: true }));
  const record = join(folder, "heldUp");
  const other = { userId: "greedy", title: "GET /api/form", key: "other" };
  const heldUp = (key: string) => `${JSON.stringify({ ...other, key, timestamp: clock.now() })}\n`;
  onTestFinished(() => setClock());
  const time = new ManualClock();
  setClock(time);
  // Two hold-ups are below the limit of three, and neither has the key "other", so the request
  // passes.
  await writeFile(record, heldUp("a") + heldUp("b"));
  expect(() => new HoldUps(record).mustBeHarmless(other)).not.toThrow();
  await appendFile(record, heldUp("c"));
  // The record is read in the constructor only, so it takes a new object to see the third line.
  const holdUps = new HoldUps(record);
  expect(() => holdUps.mustBeHarmless(other)).toThrow("Go on in 60 min");
  expect(() => holdUps.mustBeHarmless({ ...other, userId: "another" })).not.toThrow();
  // After exactly an hour the minutes left are 0, which no longer refuses.
  await time.advance(60 * 60_000);
  expect(() => holdUps.mustBeHarmless(other)).not.toThrow();
});
