/*
 * Checks what is left in a data folder, and in memory, when a server is killed, a write is aborted
 * or a sync is refused, and how transactions of the store follow one another. Some tests speak to
 * a server through clients, others open the store directly. To see what has lasted, they close the
 * one and open another on the same folder. Tests that spy on file handles or the console need the
 * server in their own process.
 */
import { mkdtemp, open, readdir, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import Sqlite from "libsql";
import { expect, onTestFinished, test, vi } from "vitest";
import { documentOf } from "../testing/documentOf.ts";
import { spawnServer } from "../testing/spawnServer.ts";
import { startTestServer, TestClient } from "../testing/TestClient.ts";
import { openStore, type Store } from "./openStore.ts";

async function newFolder(): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), "vexo-"));
  onTestFinished(() => rm(folder, { recursive: true, force: true }));
  return folder;
}

/**
 * Makes the next datasync() in this process fail, whichever file handle it is called on: the spy
 * sits on the prototype that the handles share, and one is opened here just to get at it. After
 * that single refusal the real method works again. The database file must exist, since it is
 * opened for reading.
 */
async function refuseNextSync(folder: string, code: string): Promise<void> {
  const file = await open(join(folder, "vexo.db"));
  const refusal = Object.assign(new Error(code), { code });
  vi.spyOn(Object.getPrototypeOf(file), "datasync").mockRejectedValueOnce(refusal);
  await file.close();
}

test("a server that is killed while documents with files arrive has every one that it confirmed", async () => {
  const folder = await newFolder();
  const confirmed = new Map<string, string>();

  for (const _round of [1, 2, 3, 4]) {
    const server = await spawnServer(folder);
    onTestFinished(() => server.end());
    const client = await TestClient.signedIn(server.address);
    const [{ templateId }] = (await client.get("template/status/")).json;
    // With 30 confirmed so far, the kill comes once there are between 35 and 54, so the rounds
    // break off at varying points.
    const last = confirmed.size + 5 + Math.floor(Math.random() * 20);
    const sendUntilKilled = async () => {
      for (;;) {
        // 36 characters 500 times, so 18,000. The document and its file share the text, so one map
        // entry is enough to check both.
        const text = crypto.randomUUID().repeat(500);
        const { json: fileId } = await client.send("POST", "file/", new TextEncoder().encode(text), {
          "content-type": "text/plain",
        });
        const answer = await client.post("form/", {
          templateId,
          data: [{ k: "note", v: text }],
          files: [{ key: "photo", fileId }],
        });
        // Reached only when the answer has come. What the server saved without getting to answer
        // is not in the map, and nothing is expected of it.
        confirmed.set(answer.json.formId, text);
        if (confirmed.size >= last) await server.end("SIGKILL");
      }
    };
    // The loops end only by an error, once the server no longer answers, hence allSettled().
    await Promise.allSettled(Array.from({ length: 6 }, sendUntilKilled));
    // Since allSettled() swallows the errors, a round that broke off too early would otherwise
    // pass.
    expect(confirmed.size).toBeGreaterThanOrEqual(last);
  }

  const server = await startTestServer(folder);
  const client = await TestClient.signedIn(server.address);
  for (const [formId, text] of confirmed) {
    const { data, files } = (await client.get(`form/${formId}`)).json;
    expect(data).toEqual([{ k: "note", v: text }]);
    expect((await client.get(`file/${files[0].fileId}`)).text).toBe(text);
  }
  await server.stop();
}, 180_000);

test("a request whose last write fails is answered with an error and changes nothing, in memory either", async () => {
  const server = await startTestServer(await newFolder());
  const admin = await TestClient.signedIn(server.address);
  const reported = vi.spyOn(console, "error").mockImplementation(() => {});
  // A second connection to the server's file: triggers belong to the schema in the file, so this
  // one also stops the server's inserts.
  const database = new Sqlite(join(server.dataFolder, "vexo.db"));
  database.exec(
    "CREATE TRIGGER full BEFORE INSERT ON partnerships BEGIN SELECT RAISE(ABORT, 'disk full'); END",
  );

  const company = { name: "Mekong", users: [{ email: "boss@mekong.example" }] };
  expect((await admin.post("partner/", company)).status).toBe(500);
  expect(reported).toHaveBeenCalledOnce();
  expect(await readdir(join(server.dataFolder, "outbox"))).toEqual([]);

  database.exec("DROP TRIGGER full");
  database.close();
  // Had the company stayed, this would be refused as a namesake.
  expect((await admin.post("partner/", company)).status).toBe(200);
  await server.stop();
});

test("once the disk has refused a change, nothing is confirmed and nothing changed until the next start", async () => {
  const folder = await newFolder();
  const server = await startTestServer(folder);
  const admin = await TestClient.signedIn(server.address);
  const [{ formId }, other] = (await admin.get("form/?limit=2")).json.forms;
  const reported = vi.spyOn(console, "error").mockImplementation(() => {});
  await refuseNextSync(folder, "EIO");

  const statuses = [];
  // Only the first attempt meets the refused sync. The second asks for the same document again and
  // the third for another, and both must fail although the sync would work by now.
  for (const id of [formId, formId, other.formId]) statuses.push((await admin.delete(`form/${id}`)).status);
  expect(statuses).toEqual([500, 500, 500]);
  expect(reported).toHaveBeenCalled();
  expect((await admin.get(`form/${other.formId}`)).status).toBe(200);
  await server.stop();

  const next = await startTestServer(folder);
  const again = await TestClient.signedIn(next.address);
  expect((await again.delete(`form/${other.formId}`)).status).toBe(200);
  await next.stop();
});

test("on a full disk, people sign in, read and sign out, and a write says that there is no room", async () => {
  const server = await startTestServer(await newFolder());
  const admin = await TestClient.signedIn(server.address);
  const [{ formId, templateId }] = (await admin.get("form/?limit=1")).json.forms;
  const reported = vi.spyOn(console, "error").mockImplementation(() => {});
  await refuseNextSync(server.dataFolder, "ENOSPC");

  const create = () => admin.post("form/", { templateId });
  // Here too the refusal is used up by the first attempt, and the second must still be told the
  // same.
  for (const _attempt of ["that finds the disk full", "after it"])
    expect(await create()).toMatchObject({
      status: 500,
      json: { message: expect.stringContaining("no room") },
    });
  expect(reported).toHaveBeenCalled();
  const inspector = await TestClient.signedIn(server.address, "inspector@vexo.example");
  const { tenantId } = (await inspector.signIn("inspector@vexo.example")).json;
  expect((await inspector.post("account/switch", { tenantId })).status).toBe(200);
  expect((await inspector.get(`form/${formId}`)).status).toBe(200);
  for (const client of [inspector, admin]) {
    expect((await client.post("account/logout/")).status).toBe(200);
    expect((await client.get(`form/${formId}`)).status).toBe(401);
  }
  await server.stop();
});

test("whoever reads a company's documents one by one gets none that took the place of a deleted one", async () => {
  const store = await openStore(await newFolder());
  const { forms } = store;
  const put = (tenantId: string) =>
    store.transaction(() => {
      for (const formId of ["1", "2"]) forms.put({ ...documentOf([]), tenantId, formId: tenantId + formId });
    });
  await put("a");
  const read = forms.each("tenant", "a");
  expect(read.next().value?.formId).toBe("a1");
  await store.transaction(() => forms.remove("a2"));
  await put("b");
  // The reading had stopped after a1. Now a2 is gone, and b1 and b2 belong to the other company,
  // so nothing may follow.
  expect([...read]).toEqual([]);
  await store.close();
});

test("tags and groups whose deletion the server didn't outlive leave their documents at the next start", async () => {
  const folder = await newFolder();
  await (await startTestServer(folder)).stop();
  const dying = await openStore(folder);
  const marks = (store: Store) => [store.forms.marksOf("tag").length, store.forms.marksOf("group").length];
  // If either count were 0 to begin with, the zeros at the end would prove nothing.
  expect(Math.min(...marks(dying))).toBeGreaterThan(0);
  await dying.transaction(() => {
    for (const { tagId } of dying.tags.all()) dying.tags.remove(tagId);
    for (const { formGroupId } of dying.formGroups.all()) dying.formGroups.remove(formGroupId);
  });
  await dying.close();

  await (await startTestServer(folder)).stop();
  const store = await openStore(folder);
  expect(marks(store)).toEqual([0, 0]);
  await store.close();
});

test("transactions take turns, and what follows one waits for its commit", async () => {
  const store = await openStore(await newFolder());
  const seen: unknown[] = [];
  const write = (userId: string, fails: boolean) =>
    store.transaction(async () => {
      store.passwords.put({ userId, hash: "" });
      // Reads the collection when it is called, not when it is registered, so it shows what has
      // been committed by then.
      store.afterCommit(() => seen.push(store.passwords.all().map((each) => each.userId)));
      // Lets the event loop turn in mid-transaction, which gives the other two the chance to cut
      // in.
      await new Promise(setImmediate);
      if (fails) throw new Error("Refused");
    });
  await Promise.allSettled([write("a", true), write("b", false), write("c", true)]);
  // The callbacks of a and c are dropped with their transactions, and the a that was put first is
  // undone by the time b commits.
  expect(seen).toEqual([["b"]]);
  expect(() => store.passwords.remove("b")).toThrow("store.transaction");
  await store.close();
});
