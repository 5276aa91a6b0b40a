/*
 * Times the first PDFs of a fresh server against a bare Node process that just loads the PDF
 * library. Each round starts a new server on the same folder, so the first PDF always meets one
 * that has not made any yet, and the later measurements of the round build on that. The medians
 * over the rounds are printed as ratios to the first entry, the bare process.
 */
import { execFile } from "node:child_process";
import { rm } from "node:fs/promises";
import { promisify } from "node:util";
import { expect, test } from "vitest";
import { spawnServer } from "../../server/testing/spawnServer.ts";
import { TestClient } from "../../server/testing/TestClient.ts";
import { wait } from "../../src/base/dates/clock.ts";
import { median } from "../compare.ts";
import { folderWith } from "./folderWith.ts";

const ROUNDS = 3;

test("PDFs of a server that has just started", async () => {
  const folder = await folderWith(20, 43);
  const times = new Map<string, number[]>();
  // Adds one time per call under its name, the mean when the work runs several times. The Map
  // keeps the order of first use, so what is measured first becomes the baseline.
  const measure = async (what: string, work: () => Promise<unknown>, count = 1) => {
    const start = performance.now();
    for (let number = 0; number < count; number++) await work();
    times.set(what, [...(times.get(what) ?? []), (performance.now() - start) / count]);
  };
  for (let round = 0; round < ROUNDS; round++) {
    // A new process each time, so the library is loaded from scratch, as in a server that has just
    // started.
    await measure("Node with the library alone", () =>
      promisify(execFile)(process.execPath, ["-e", "import('pdfkit')"]),
    );
    const server = await spawnServer(folder);
    // Signing in and finding the documents stay outside the measured times.
    const admin = await TestClient.signedIn(server.address);
    const { forms } = (await admin.get("form/?limit=9&search=zipper")).json;
    const formIds: string[] = forms.map(({ formId }: { formId: string }) => formId);
    const print = () => exported(admin, formIds[0]);
    await measure("the first PDF (below 15)", print);
    await measure("the mean of ten more (below 4)", print, 10);
    // Ends with the answer to the one request; there is no job to poll here.
    await measure("a mail with nine (below 20)", async () => {
      const { status } = await admin.post("export/emailpdf/", { formIds, email: { to: ["a@x.example"] } });
      expect(status).toBe(200);
    });
    await server.end();
  }
  const medians = Array.from(times, ([what, each]): [string, number] => [what, median(each)]);
  const [[, baseline]] = medians;
  for (const [what, time] of medians)
    console.log(`${what}\n  ${time.toFixed(0)} ms, ${(time / baseline).toFixed(1)} times the baseline`);
  await rm(folder, { recursive: true });
}, 600_000);

async function exported(client: TestClient, formId: string): Promise<void> {
  const { json: job } = await client.post("export/pdf/", { formIds: [formId] });
  // A short pause, because it adds up to 10 ms to each measured time.
  while (!(await client.put("export/", job)).json.ready) await wait(10);
}
