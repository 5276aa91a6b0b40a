/*
 * Measures whether fifty users still get quick answers while an administrator has large files
 * exported and a workbook imported. The photos are stored directly in the data folder before the
 * server starts, and the documents that use them are created through the server afterwards. Each
 * round runs the heavy work first, with the users' requests beside it, and then the same requests
 * beside a mere wait of the same length. The 99th percentiles of the two sets give the printed
 * ratio.
 */
import { randomBytes } from "node:crypto";
import { rm } from "node:fs/promises";
import { join } from "node:path";
import { strToU8, zipSync } from "fflate";
import { afterAll, beforeAll, expect, test } from "vitest";
import { openFileStore } from "../../server/http/openFileStore.ts";
import { openStore } from "../../server/store/openStore.ts";
import { spawnServer } from "../../server/testing/spawnServer.ts";
import { TestClient } from "../../server/testing/TestClient.ts";
import { wait } from "../../src/base/dates/clock.ts";
import { folderWith } from "./folderWith.ts";

const DOCUMENTS = 2000;
const ENTRIES = 43;
const ROUNDS = 2;
const OTHERS = 50;
/** Milliseconds between two requests of one of them. */
const PAUSE = 500;
const PHOTOS = 11;
/**
 * 95 MiB each, so that 11 of them make 1,045 MiB, just over a gigabyte.
 */
const PHOTO_BYTES = 95 * 2 ** 20;

let folder: string;
let server: Awaited<ReturnType<typeof spawnServer>>;
let admin: TestClient;
let others: { client: TestClient; document: { formId: string } }[];
let photos: string;
let endlessWord: string;

beforeAll(async () => {
  folder = await folderWith(DOCUMENTS, ENTRIES);
  // Has to come before the server starts: it opens the store in the same folder itself and closes
  // it again.
  const fileIds = await storePhotos();
  server = await spawnServer(folder);
  admin = await TestClient.signedIn(server.address);
  const { forms } = (await admin.get(`form/?limit=${OTHERS}&search=zipper`)).json;
  others = [];
  for (const { formId } of forms) {
    const client = await TestClient.signedIn(server.address, "inspector@vexo.example");
    // The users share one account but each has a document of their own, so their PUTs do not
    // overwrite each other.
    others.push({ client, document: (await client.get(`form/${formId}`)).json });
  }
  const { templateId } = forms[0];
  const create = async (content: object) =>
    (await admin.post("form/", { templateId, title: "Large", ...content })).json.formId;
  // One row of findings for each photo, so that a single export has to take in all of them.
  photos = await create({
    files: fileIds.map((fileId, row) => ({ key: `findings.${row}.photo`, property: "src", fileId })),
  });
  // A single word without a space, so there is no ordinary place to break the line.
  endlessWord = await create({ data: [{ k: "order", v: "m".repeat(30_000) }] });
});

afterAll(async () => {
  await server.end();
  await rm(folder, { recursive: true });
});

test("fifty users go on while another one's files are made and read", async () => {
  // A server that has just started is slower, and loads what makes files with the first of them.
  await responseTimes(exported("pdf", others[0].document.formId));
  const quiet: number[] = [];
  const busy: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    // The busy part comes first, as only its end tells how long the quiet part has to last.
    const start = performance.now();
    busy.push(...(await responseTimes(handleLargeFiles())));
    quiet.push(...(await responseTimes(wait(performance.now() - start))));
  }
  const [baseline, slowest] = [quiet, busy].map(percentile99);
  console.log(
    [
      "The 99th percentile beside a gigabyte of photos, a word of 30,000 letters and a hostile workbook (below 3)",
      `  ${slowest.toFixed(1)} ms, ${(slowest / baseline).toFixed(1)} times that of a quiet server`,
    ].join("\n"),
  );
}, 600_000);

async function handleLargeFiles(): Promise<void> {
  await Promise.all([exported("file", photos), exported("pdf", endlessWord), importHostile()]);
}

/**
 * The POST creates a job, and the same job is then sent again until the answer says it is ready. A
 * failed request ends the loop through the status check.
 */
async function exported(kind: string, formId: string): Promise<void> {
  const { json: job } = await admin.post(`export/${kind}/`, { formIds: [formId] });
  for (;;) {
    const { status, json } = await admin.put("export/", job);
    expect(status).toBe(200);
    if (json.ready) return;
    await wait(PAUSE);
  }
}

/** A workbook of a few hundred bytes, with cells in opposite corners of its sheet. */
async function importHostile(): Promise<void> {
  const [{ importId }] = (await admin.get("import/info/")).json;
  // A1 and XFD1048576 span the largest sheet that Excel allows: 1,048,576 rows by 16,384 columns,
  // about 17 billion cells. A reader that made room for the whole range would need memory for all
  // of them, though just two are there.
  const rows = `<row r="1"><c r="A1"/></row><row r="1048576"><c r="XFD1048576"/></row>`;
  const sheet = strToU8(`<worksheet><sheetData>${rows}</sheetData></worksheet>`);
  const body = new FormData();
  body.append("file", new Blob([new Uint8Array(zipSync({ "xl/worksheets/sheet1.xml": sheet }))]), "file");
  // Only the identity is given as headers: fetch sets the content type itself, as it has to name
  // the boundary between the parts of the form.
  const answer = await fetch(`${server.address}/api/import/${importId}/job/`, {
    method: "POST",
    headers: admin.identity,
    body,
  });
  const { sessionId } = await answer.json();
  // The refusal is the expected result, so the import counts as done once this message is there.
  expect((await admin.get(`import/job/${sessionId}`)).json.msg).toMatch(/too large/);
}

/** A gigabyte of them, the administrator's own. */
async function storePhotos(): Promise<string[]> {
  const store = await openStore(folder);
  const files = openFileStore(join(folder, "files"), store);
  const owner = store.users.find(({ email }) => email === "admin@vexo.example")!;
  // Random bytes hardly shrink when compressed, so the full size has to be handled. The same bytes
  // are added each time.
  const bytes = randomBytes(PHOTO_BYTES);
  const fileIds: string[] = [];
  for (let number = 0; number < PHOTOS; number++)
    fileIds.push((await files.add(bytes, "image/jpeg", owner)).fileId);
  // The server opens this folder next, so the store must be closed by then.
  await store.close();
  return fileIds;
}

/** How long the others wait for each answer until the work is done: they look at lists and documents, and store some. */
async function responseTimes(work: Promise<void>): Promise<number[]> {
  let isDone = false;
  // The flag is set on failure too, so the users stop in either case, and the failure comes out
  // through Promise.all.
  const done = work.finally(() => {
    isDone = true;
  });
  const times: number[] = [];
  const goOn = async (user: (typeof others)[number], index: number) => {
    const { client, document } = user;
    const path = `form/${document.formId}`;
    // Spreads the fifty starts over one pause, 10 ms apart: the first user begins at 0 ms, the
    // last at 490 ms.
    await wait((index / OTHERS) * PAUSE);
    // Starting from the index puts the users at different points of the cycle. Of ten counts in a
    // row, two store the document (0 and 5), four read it (1, 3, 7 and 9) and four get the list
    // (2, 4, 6 and 8).
    for (let count = index; !isDone; count++) {
      const start = performance.now();
      const isStoring = count % 5 === 0;
      const { status, json } = isStoring
        ? await client.put(path, user.document)
        : await client.get(count % 2 ? path : "form/?limit=20");
      times.push(performance.now() - start);
      expect(status).toBe(200);
      // The next PUT sends what the server returned for this one, not the outdated document.
      if (isStoring) user.document = json;
      await wait(PAUSE);
    }
  };
  // Also waits for the request that each user has under way when the work ends, so its time is
  // included.
  await Promise.all([done, ...others.map(goOn)]);
  return times;
}

function percentile99(times: readonly number[]): number {
  // Of 200 times it takes index 198, the second longest; with 100 or fewer it is the longest. The
  // copy leaves the caller's order alone.
  return [...times].sort((a, b) => a - b)[Math.floor(times.length * 0.99)];
}
