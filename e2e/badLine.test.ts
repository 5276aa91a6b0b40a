/*
 * Sends finished documents with photos from a device to the server while ordered faults spoil many
 * of the answers, and checks that each document arrives exactly once and complete. The documents
 * are written straight into the browser's storage, and the faults are ordered before the first
 * sending. Each round then closes the tab, opens a new one and submits what is left, until the
 * device keeps no document. At the end the server's content is compared with what was put on the
 * device.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { AnswerOrder } from "../server/routes/orderedAnswers.ts";
import { TestClient } from "../server/testing/TestClient.ts";
import { openVexo, signIn, type Vexo } from "./openVexo.ts";

const DOCUMENTS = 12;
const photos = ["overview", "findings.0.photo"];

/**
 * A lost answer is listed twice and so turns up twice as often as the others. It is the case that
 * tempts a sender into storing something a second time, as the server may have done its work
 * already.
 */
const faults: Omit<AnswerOrder, "path">[] = [
  { status: 200, body: "<html>Welcome to our hotel</html>" },
  { status: 200 },
  { status: 200, body: { accepted: true } },
  { status: 500 },
  { status: 503 },
  { status: 504 },
  { drop: "request" },
  { drop: "answer" },
  { drop: "answer" },
  { delay: 200 },
];

let vexo: Vexo;

beforeAll(async () => {
  vexo = await openVexo();
});
afterAll(() => vexo.end());

test("documents sent through a series of faults and closed tabs arrive once, with their photos", async () => {
  const server = await TestClient.signedIn(vexo.address);
  const device = await vexo.newDevice();
  let page = await signIn(device);
  await fillDevice(page, await inspectionId(server));
  await vexo.order(...seededFaults("file", 30), ...seededFaults("form", 20));

  // The loop has no limit of its own: it ends when nothing is left to send, or the test's time
  // runs out.
  for (let attempt = 1; ; attempt++) {
    await page.close();
    page = await device.newPage();
    await page.goto("/");
    if (!(await showUnsent(page))) break;
    await page.getByRole("checkbox", { name: "Select all" }).check();
    const firstAnswer = page.waitForResponse((response) => response.request().method() !== "GET");
    await page.getByRole("button", { name: "Submit" }).click();
    await firstAnswer;
    // Every third time, the tab is closed in the middle of it.
    if (attempt % 3) await page.getByRole("progressbar").first().waitFor({ state: "hidden" });
  }

  // The limit is far above the 12 expected, so that documents stored twice would show up in the
  // count.
  const { forms } = (await server.get("form/?search=Lot-*&limit=100")).json;
  expect(forms).toHaveLength(DOCUMENTS);
  const found = await Promise.all(forms.map(({ formId }: { formId: string }) => contentOf(server, formId)));
  const orders = Array.from({ length: DOCUMENTS }, (_, index) => `Lot-${index}`);
  // Documents arrive in no fixed order, so both sides are sorted. Within a document the order
  // counts: its number, then its photos as listed in `photos`.
  expect(found.sort()).toEqual(
    orders.map((order) => [order, ...photos.map((key) => `${order} ${key}`)]).sort(),
  );
}, 240_000);

/** Always the same series, in which every fault turns up. */
function seededFaults(path: string, count: number): AnswerOrder[] {
  // Steps of 7 through 10 faults take the indexes 0, 7, 4, 1, 8, 5, 2, 9, 6, 3 and then start
  // over, so 30 orders hold each entry three times and 20 hold it twice. This needs a list whose
  // length is no multiple of 7: with 14 entries, only 0 and 7 would turn up.
  return Array.from({ length: count }, (_, index) => ({
    method: "POST",
    path,
    ...faults[(index * 7) % faults.length],
  }));
}

async function inspectionId(server: TestClient): Promise<string> {
  return (await server.get("form/?search=FO-10231")).json.forms[0].templateId;
}

/** Puts finished documents on the device, as a day's work would. Each photo says where it belongs. */
async function fillDevice(page: Page, templateId: string): Promise<void> {
  const forms = Array.from({ length: DOCUMENTS }, (_, index) => ({
    id: `copy${index}`,
    formId: `local${index}`,
    creatorUUID: `local${index}_device`,
    templateId,
    title: `Lot-${index}`,
    phantom: true,
    dirty: true,
    data: [{ k: "order", v: `Lot-${index}` }],
    files: photos.map((key) => ({ key, property: "src", storeId: `Lot-${index} ${key}` })),
  }));
  await page.evaluate(async (forms) => {
    // Opened without a version, the database is taken as the application has made it. The
    // application must therefore have run on this device before, or there would be no "files"
    // store to write to.
    const opening = indexedDB.open("vexo");
    await new Promise((opened) => opening.addEventListener("success", opened));
    const writing = opening.result.transaction("files", "readwrite");
    for (const form of forms) {
      localStorage.setItem(`Forms-${form.id}`, JSON.stringify(form));
      for (const { storeId } of form.files)
        writing.objectStore("files").put(new Blob([storeId], { type: "image/jpeg" }), storeId);
    }
    // The tab is closed soon after this, so the photos have to be written completely first. The
    // entries in localStorage need no such wait.
    await new Promise((written) => writing.addEventListener("complete", written));
  }, forms);
}

/** False when none is left. The tab that was just closed may still finish the last one. */
function showUnsent(page: Page): Promise<boolean> {
  // A thrown error makes `vi.waitFor` try again, while false is a result and ends the waiting. The
  // short time limits matter when the last document vanishes between the count and the click: the
  // try fails soon, and the next one counts again.
  const show = async () => {
    if (!(await documentsOn(page))) return false;
    await page.getByRole("tab", { name: "In Progress" }).click({ timeout: 2000 });
    await page
      .getByRole("row", { name: /Lot-\d/ })
      .first()
      .waitFor({ timeout: 2000 });
    return true;
  };
  return vi.waitFor(show, 60_000);
}

function documentsOn(page: Page): Promise<number> {
  return page.evaluate(() => Object.keys(localStorage).filter((key) => key.startsWith("Forms-")).length);
}

async function contentOf(server: TestClient, formId: string): Promise<string[]> {
  const { data, files } = (await server.get(`form/${formId}`)).json;
  const photos = files.map(
    async ({ fileId }: { fileId: string }) => (await server.get(`file/${fileId}/`)).text,
  );
  return [data[0].v, ...(await Promise.all(photos))];
}
