/*
 * Posts six long JSON bodies at once, good, broken and too long, through queueLongBodies, and
 * checks the answers, how many handlers overlapped, and that the folder ends up empty.
 */
import { mkdtemp, readdir, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Readable } from "node:stream";
import Fastify from "fastify";
import { expect, onTestFinished, test } from "vitest";
import { queueLongBodies } from "./queueLongBodies.ts";
import { readJson } from "./readJson.ts";

test("long bodies are read one after another, also after one that is refused, and leave nothing on the disk", async () => {
  const folder = await mkdtemp(join(tmpdir(), "vexo-"));
  onTestFinished(() => rm(folder, { recursive: true }));
  const app = Fastify({ bodyLimit: 200_000 });
  readJson(app);
  queueLongBodies(app, folder);
  let [running, most] = [0, 0];
  app.post("/", async ({ body }) => {
    most = Math.max(most, ++running);
    // Gives other requests the chance to start meanwhile, so that an overlap would show in most.
    await new Promise(setImmediate);
    running -= 1;
    return String(body).length;
  });
  const post = async (payload: string | Readable) =>
    (await app.inject({ method: "POST", url: "/", payload, headers: { "content-type": "application/json" } }))
      .body;
  // With its quotes 150,002 bytes: long enough to be queued, but within the bodyLimit of 200,000.
  const long = JSON.stringify("x".repeat(150_000));
  const tooLong = JSON.stringify("x".repeat(250_000));
  const inPieces = (text: string) =>
    Readable.from([Buffer.from(text.slice(0, 9)), Buffer.from(text.slice(9))]);
  const answers = await Promise.all(
    [long, `{${long}`, inPieces(long), tooLong, inPieces(tooLong), long].map(post),
  );
  expect(answers).toEqual([
    "150000",
    expect.stringContaining("readable"),
    "150000",
    expect.stringContaining("413"),
    expect.stringContaining("413"),
    "150000",
  ]);
  // Without a caller the turns go by IP address, which all six share, and one sender has one turn
  // at a time.
  expect(most).toBe(1);
  expect(await readdir(folder)).toEqual([]);
});
