/*
 * Runs `FileIO` against a test server, whose list of requests shows what really went over the
 * line. Tests build a document with stored files, order a failing answer where they need one, then
 * look at which references are left and which have a `fileId`. The server and the loaded
 * collections are shared by all tests, so requests, mocks, clock and ordered answers are reset
 * around each of them.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { ManualClock, setClock } from "../../base/dates/clock";
import { hookAllRequests } from "../../core/requests/hookAllRequests";
import { Queue } from "../../core/requests/Queue";
import { UI } from "../../ui/UI";
import { Form } from "../documents/Form";
import { Forms } from "../documents/Forms";
import { Templates } from "../templates/Templates";
import { connectToServer } from "../testing/connectToServer";
import { FileIO } from "./FileIO";
import type { FileRef } from "./FileRef";
import { FileService } from "./FileService";

let server: Awaited<ReturnType<typeof connectToServer>>;

beforeAll(async () => {
  server = await connectToServer();
  await Promise.all([Forms.load(), Templates.load()]);
});
afterAll(() => server.end());

beforeEach(() => {
  // Emptied in place, as the tests go on reading this same array.
  server.requests.length = 0;
});
afterEach(async () => {
  vi.restoreAllMocks();
  setClock();
  await server.client.delete("test/answers");
});

/**
 * Stores one small file per argument, "file 0" under the key "photo0" and so on. The argument is
 * spread last, so it can replace the `storeId` or even unset it.
 */
async function documentWith(...files: Partial<FileRef>[]): Promise<Form> {
  const stored = files.map(async (file, index) => {
    const storeId = await FileService.save(null, new Blob([`file ${index}`], { type: "image/png" }));
    return { key: `photo${index}`, storeId, ...file };
  });
  return new Form({ files: await Promise.all(stored) });
}

const sent = (form: Form) => form.files.map(({ key, fileId }) => [key, Boolean(fileId)]);

test("what went up comes down again, once for all who ask for it", async () => {
  // Just the first needs sending: the second has a `fileId` already, and the third has neither
  // name and is dropped beforehand. Hence two files left and one POST.
  const form = await documentWith({}, { fileId: "known" }, { storeId: undefined });
  await FileIO.upload(form);
  const [{ fileId }] = form.files;
  expect([sent(form), server.requests]).toEqual([
    [
      ["photo0", true],
      ["photo1", true],
    ],
    ["POST file/"],
  ]);
  expect(fileId).toMatch(/^[0-9a-f]{24}\.png$/);

  const files: FileRef[] = [
    { key: "a", fileId },
    { key: "b", fileId },
  ];
  // The two calls overlap and share one running transfer by the file's name; the later call finds
  // the file on the device. So three downloads make one GET.
  await Promise.all([FileIO.download(files.slice(0, 1)), FileIO.download(files.slice(1))]);
  await FileIO.download([{ key: "c", fileId }]);
  expect(files.map(({ storeId }) => storeId)).toEqual([fileId, fileId]);
  expect(server.requests).toEqual(["POST file/", `GET file/${fileId}/`]);
  const file = await FileService.read(String(fileId));
  expect([await file.text(), file.type]).toEqual(["file 0", "image/png"]);
});

test("photos that another tab has sent and deleted meanwhile stay in the document", async () => {
  const form = await documentWith({}, {}, {}, {}, {});
  const uploading = FileIO.upload(form);
  // A transfer that has begun finds another `storeId` at its end, starts over and stops at the
  // `fileId`; one that still waits stops there at once. None may count as missing.
  for (const file of form.files) Object.assign(file, { fileId: "sent", storeId: undefined });
  await uploading;
  expect(form.files.map(({ fileId }) => fileId)).toEqual(Array(5).fill("sent"));
});

test("a file that the server refuses is left out, and the user hears how many", async () => {
  const alert = vi.spyOn(UI, "alert").mockResolvedValue();
  await server.client.order({ path: "file", status: 422 });
  const form = await documentWith({});
  await FileIO.upload(form);
  expect(sent(form)).toEqual([]);
  expect(alert).toHaveBeenCalledWith("Files Refused", "1 file was refused by the server and left out.");

  await server.client.order({ path: "file", status: 413 });
  const video = await documentWith({ property: "thumbSrc" });
  await FileIO.upload(video);
  // The thumbnail is dropped without a message, so the count of alerts stays at the 1 from the
  // photo above.
  expect([sent(video), alert.mock.calls.length]).toEqual([[], 1]);
});

// 415 speaks of the file, so the thumbnail goes. 429 is among the passing statuses, so it stays
// and the upload fails.
test.each([
  ["is refused", { status: 415 }, true],
  ["is missing on the device", undefined, true],
  ["meets a busy server", { status: 429 }, false],
])("a thumbnail that %s is dropped only when it can never be sent", async (_, answer, isDropped) => {
  const form = await documentWith({ property: "thumbSrc", ...(!answer && { storeId: "gone" }) });
  if (answer) await server.client.order({ path: "file", ...answer });
  await FileIO.upload(form).catch(() => undefined);
  expect(form.files).toHaveLength(isDropped ? 0 : 1);
});

test("a cancelled upload loses nothing: the next one sends the rest", async () => {
  const form = await documentWith({}, {}, {}, {}, { property: "thumbSrc" });
  // Answering "+" with true cancels. Such a failure has no reason, so it is neither a refusal nor
  // a missing file, and even the thumbnail stays.
  await expect(FileIO.upload(form, (report) => report === "+")).rejects.toBeUndefined();
  const unsent = sent(form).filter(([, isSent]) => !isSent);
  expect(unsent.length).toBeGreaterThan(0);
  server.requests.length = 0;
  await FileIO.upload(form);
  expect(sent(form).every(([, isSent]) => isSent)).toBe(true);
  // As many requests as files were unsent: what went up before the cancelling kept its `fileId`.
  expect(server.requests).toHaveLength(unsent.length);
});

test("a photo that is replaced while it is sent goes up, too", async () => {
  const form = await documentWith({});
  const storeId = await FileService.save(null, new Blob(["new"], { type: "image/png" }));
  // The server's note of the request serves as the moment to swap the picture, while the first one
  // is on its way. `sendFile` then sees that the `storeId` has changed and sends again.
  vi.spyOn(server.requests, "push").mockImplementationOnce(() => {
    form.files[0].storeId = storeId;
    return 0;
  });
  await FileIO.upload(form);
  // Asks the server and not the device, so the bytes prove which picture the final `fileId` stands
  // for.
  const { responseBytes } = await FileIO.getFile(form.files[0]);
  expect(new TextDecoder().decode(responseBytes)).toBe("new");
});

test("a lost connection is waited for; a thumbnail that failed keeps the document here", async () => {
  const clock = new ManualClock();
  setClock(clock);
  await server.client.order([
    { path: "file", drop: "request" },
    { path: "file", status: 500 },
  ]);
  const form = await documentWith({ property: "thumbSrc" });
  // The dropped request is tried again and meets the 500. That is outside 400 to 499, so even a
  // thumbnail isn't given up, and the upload fails with it.
  await expect(FileIO.upload(form)).rejects.toMatchObject({ response: { status: 500 } });
  expect(sent(form)).toEqual([["photo0", false]]);
  // Two minutes pass on the manual clock before the limit is read.
  await clock.advance(120_000);
  expect(Queue.connectionLimit).toBe(4);
});

test("a file at an address of its own is fetched there, without a word about the user", async () => {
  // Hooked before the download, so that the empty headers below are checked with the hooks in
  // place.
  hookAllRequests();
  const fetched = vi.fn(
    async (_url: string, _options: RequestInit) =>
      new Response("bytes", { headers: { "content-type": "image/gif" } }),
  );
  vi.stubGlobal("fetch", fetched);
  const file: FileRef = { key: "a", fileId: "far.gif", url: "https://files.example/far.gif?sign=1" };
  await FileIO.download([file]);
  const [address, { credentials, headers }] = fetched.mock.calls[0];
  expect([address, credentials, [...(headers as Headers)]]).toEqual([
    "https://files.example/far.gif?sign=1",
    "omit",
    [],
  ]);
  // The `url` is gone once the file is stored, and the `fileId` has become its name on the device.
  expect(file).toEqual({ key: "a", fileId: "far.gif", storeId: "far.gif" });
});
