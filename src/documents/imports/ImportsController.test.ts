/*
 * Drives the imports controller against a stubbed `fetch` and checks how it follows jobs, sends
 * uploads and puts its questions. The list of imports is answered at once, while later requests
 * are parked, so that a test decides when and how each one ends. Uploads and status requests share
 * one count, starting at 1 in the order of sending.
 */
import { afterEach, expect, test, vi } from "vitest";
import { ManualClock, setClock } from "../../base/dates/clock";
import { UI } from "../../ui/UI";
import { ImportsController } from "./ImportsController";

const ghost = vi.spyOn(UI, "ghostMsg").mockImplementation(() => undefined);
/**
 * The set `sessionId` makes a job count as running, so listing it leads to a status request.
 */
const job = { sessionId: "s", timestamp: "2026-01-01" };
afterEach(() => {
  setClock();
  vi.unstubAllGlobals();
});

/** Opens the window on a server that holds every further request until the test answers it. */
async function open(imports: object[]) {
  const held: ((answer: Response) => void)[] = [];
  const sent: string[] = [];
  vi.stubGlobal("fetch", async (url: string, { signal }: RequestInit) => {
    if (url.includes("import/info")) return Response.json(imports);
    return new Promise((resolve, reject) => {
      held.push(resolve);
      sent.push(url);
      // Rejects on abort as the real `fetch` does, so that the controller's time limit or its end
      // can settle a parked request.
      signal?.addEventListener("abort", reject);
    });
  });
  const window = new ImportsController(undefined);
  // The constructor starts loading without anyone awaiting it. Either an import gets chosen or,
  // with an empty list, the window ends.
  await vi.waitUntil(() => window.importId || window.ended.aborted);
  return { window, held, sent, request: (number: number) => vi.waitUntil(() => held[number - 1]) };
}

test("a running job is asked for again after a 504 and after 90 seconds, until it ends", async () => {
  const { window, request } = await open([{ importId: "a", logs: [job] }]);
  const clock = new ManualClock();
  const first = await request(1);
  // Request 1 has already set its timer on the previous clock. Only the timer of request 2 runs on
  // the manual one, where advancing by 90,000 ms reaches the limit exactly and brings about
  // request 3.
  setClock(clock);
  first(new Response("", { status: 504 }));
  await request(2);
  await clock.advance(90_000);
  (await request(3))(Response.json({ msg: "Done" }));
  await vi.waitUntil(() => !window.running.length);
  expect(window.jobs[0].msg).toBe("Done");
});

test("an upload belongs to the import that was chosen when it began; other files are refused", async () => {
  const { window, held, request } = await open([
    { importId: "b", name: "B" },
    { importId: "a", name: "A", logs: [{ timestamp: job.timestamp }] }, // left by an answer that got lost
  ]);
  await window.upload([new File([""], "a.pdf", { type: "application/pdf" })]);
  expect([ghost.mock.lastCall, held.length]).toEqual([["Invalid upload."], 0]);

  const uploaded = window.upload([new File([""], "a.csv", { type: "text/csv" })]);
  // Import "a" was chosen at first, since the list is sorted by name. `upload` took it before its
  // first await, so this switch does not redirect the file.
  window.importId = "b";
  (await request(1))(Response.json(job));
  await uploaded;
  // The chosen "b" has no jobs. "a" has one log and not two, because the uploaded job carries the
  // time stamp of the listed one and replaces it.
  expect([window.jobs.length, window.imports.find("a")?.logs.length]).toEqual([0, 1]);
  window.end();
});

test("whoever sends a file again says what becomes of unknown columns, and of the lines that are there already", async () => {
  const { window, sent, request } = await open([{ importId: "a" }]);
  const ask = vi.spyOn(UI, "messageBox").mockResolvedValue({ button: "no", text: "" });
  const confirm = vi.spyOn(UI, "confirm").mockResolvedValue(true);
  const uploaded = window.upload([new File([""], "a.csv", { type: "text/csv" })]);
  (await request(1))(Response.json(job));
  await uploaded;
  // Request 2 is the status request. Its question leads to the confirmation about columns, then to
  // the message box, where "no" stands for "Import All" and causes request 3.
  (await request(2))(Response.json({ msg: "", question: { known: 4, lines: 5, unknown: ["<i>"] } }));
  await request(3);
  expect(confirm.mock.lastCall?.[1]).toContain("&lt;i&gt;");
  expect(ask.mock.lastCall?.[0].message).toContain("4 of the 5 lines");
  expect(sent.at(-1)).toContain("repeated=import");
  window.end();
});

test("whoever sends lines that are alike says whether they are meant so", async () => {
  const { window, held, request } = await open([{ importId: "a" }]);
  const confirm = vi.spyOn(UI, "confirm").mockResolvedValue(false);
  const uploaded = window.upload([new File([""], "a.csv", { type: "text/csv" })]);
  (await request(1))(Response.json(job));
  await uploaded;
  (await request(2))(Response.json({ msg: "", question: { known: 0, lines: 2, alike: "Two <b>" } }));
  await vi.waitUntil(() => confirm.mock.lastCall?.[1].startsWith("Two &lt;b&gt;"));
  // Still just the upload and the status request: declining sends no file again.
  expect(held.length).toBe(2);
  window.end();
});

test("without imports the window closes", async () => {
  await open([]);
  expect(ghost).toHaveBeenCalledWith("No imports available.");
});
