/*
 * Checks one stored document, built with a control of every toolbox type, as it appears on the
 * screen, in a PDF and in a workbook. The set-up posts a list, a template and a document, and both
 * tests then read that document without changing it. The screen is the measure: its texts are
 * gathered page by page in a browser, stripped of blanks and looked up in the exports, and values
 * that it hides must be absent there too.
 */
import { readFile } from "node:fs/promises";
import type { Page } from "playwright-core";
import readExcelFile from "read-excel-file/node";
import { extractText } from "unpdf";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { TestClient } from "../server/testing/TestClient.ts";
import { rebuildDataSchema } from "../src/base/templates/rebuildDataSchema.ts";
import { walkPages } from "../src/base/templates/walkPages.ts";
import { toolboxGroups } from "../src/designer/catalog/toolbox.ts";
import { everyControl, fieldsWithGrades, grades, onScreenOnly, values } from "./everyControl.ts";
import { openDocument, openVexo, signIn, type Vexo } from "./openVexo.ts";

let vexo: Vexo;
let admin: TestClient;
let formId: string;

// The order matters: createDocument sends its requests through admin, and admin needs the address
// of the started program.
beforeAll(async () => {
  vexo = await openVexo();
  admin = await TestClient.signedIn(vexo.address);
  formId = await createDocument();
});
afterAll(() => vexo.end());

test("a PDF and a workbook hold every label and value that the screen shows, and none that it hides", async () => {
  const types = new Set(walkPages(everyControl.pages, ({ xtype }) => xtype));
  // A toolbox type without a place in everyControl would go uncompared, so it fails here by name.
  expect(
    Object.values(toolboxGroups)
      .flat()
      .filter((type) => !types.has(type)),
  ).toEqual([]);

  const shown = await readScreen();
  const { text } = await extractText(new Uint8Array(await exported("pdf", formId)), { mergePages: true });
  const printed = withoutBlanks(text);
  const wanted = shown.filter((each) => !onScreenOnly.includes(each));
  expect(wanted.filter((each) => !printed.includes(withoutBlanks(each)))).toEqual([]);

  const sheets = await readExcelFile(await exported("xls", formId));
  // JSON escapes quotation marks and line breaks, so a value containing either would not be found
  // in this text.
  const cells = withoutBlanks(JSON.stringify(sheets));
  const isShown = (value: string) =>
    shown.some((each) => withoutBlanks(each).includes(withoutBlanks(value))) || onScreenOnly.includes(value);
  // Keeps values that start with a capital A to Z and hold no digit: "Kept secret" stays, while
  // 500 or "FO-10231" drops out.
  const texts = Object.values(values)
    .map(String)
    .filter((value) => /^[A-Z]\D+$/.test(value));
  const [seen, hidden] = [texts.filter(isShown), texts.filter((value) => !isShown(value))];
  // Without these four, an empty list of hidden values would let the checks below pass while
  // proving nothing.
  expect(hidden).toEqual(
    expect.arrayContaining(["An old reason", "Kept secret", "An old remark", "A closed matter"]),
  );
  expect(seen.filter((value) => !cells.includes(withoutBlanks(value)))).toEqual([]);
  expect(hidden.filter((value) => cells.includes(withoutBlanks(value)))).toEqual([]);
  const unwanted = [...hidden, ...onScreenOnly];
  expect(unwanted.filter((value) => printed.includes(withoutBlanks(value)))).toEqual([]);
});

test("the history and searches know a list's items by the names that the document shows, not by later ones", async () => {
  const { json: history } = await admin.get(`form/${formId}/history`);
  const search = async (text: string) => (await admin.get(`form/?search=${text}`)).json.total;
  const names = [values["grade-display"], grades.items[0].t];
  expect(names.map((name) => JSON.stringify(history).includes(name))).toEqual([true, false]);
  // Promise.all keeps the order of names: the document's own name finds one document, the list's
  // present name none.
  expect(await Promise.all(names.map(search))).toEqual([1, 0]);
});

async function createDocument(): Promise<string> {
  const upload = async (name: string, type: string) => {
    const bytes = await readFile(new URL(`../server/seed/pictures/${name}`, import.meta.url));
    return (await admin.send("POST", "file", bytes, { "content-type": type })).json;
  };
  // The list goes first because its listId is written into the template, whose templateId the
  // document needs in turn.
  const { json: list } = await admin.post("list/", grades);
  const lists = fieldsWithGrades.map((key) => ({ key, listId: list.listId, type: "user" as const }));
  const schema = rebuildDataSchema({ ...everyControl, lists });
  const { json } = await admin.post("template/", { ...everyControl, ...schema, lists });
  const files = [
    { key: "photo", fileId: await upload("jacket.svg", "image/svg+xml") },
    { key: "film", fileId: await upload("zipper.mp4", "video/mp4") },
  ];
  const data = Object.entries(values).map(([k, v]) => ({ k, v }));
  const document = { templateId: json.templateId, title: values.name, files, data };
  return (await admin.post("form/", document)).json.formId;
}

async function exported(kind: string, formId: string): Promise<Buffer> {
  const { json: job } = await admin.post(`export/${kind}/`, { formIds: [formId] });
  const { link } = await vi.waitUntil(async () => {
    // Asks again with the same job until it is ready; a falsy result keeps waitUntil going, for at
    // most 100 seconds.
    const { json } = await admin.put("export/", job);
    return json.ready && json;
  }, 100_000);
  return Buffer.from(await (await admin.open(link.url, admin.identity)).arrayBuffer());
}

/** All that can be read on the pages of the document while nobody edits it. */
async function readScreen(): Promise<string[]> {
  const page = await signIn(await vexo.newDevice({ width: 1280, height: 3000 }));
  await openDocument(page, values.name);
  await page.getByLabel("Name", { exact: true }).waitFor();
  const texts = await textsOn(page);
  const next = page.getByRole("button", { name: "Next Page" });
  while (await next.isEnabled()) {
    await next.click();
    texts.push(...(await textsOn(page)));
    // The first tab is already open and was read with its page, so clicking starts at the second.
    for (const tab of (await page.getByRole("tab").all()).slice(1)) {
      await tab.click();
      texts.push(...(await textsOn(page)));
    }
  }
  return texts;
}

function textsOn(page: Page): Promise<string[]> {
  return page.evaluate(() => {
    // Runs inside the browser and can therefore use nothing declared outside this callback. Button
    // captions are left out, but those of tabs count.
    const isRead = (element: Element | null) =>
      element?.closest(".vexo-page") &&
      !element.closest("button:not([role=tab]), [aria-hidden=true]") &&
      element.checkVisibility({ visibilityProperty: true });
    const texts: string[] = [];
    const nodes = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
    while (nodes.nextNode())
      if (isRead(nodes.currentNode.parentElement)) texts.push(nodes.currentNode.textContent ?? "");
    // Typed text is no text node, so it is read from the fields; the value of a box or slider is
    // not displayed as text.
    const boxes = "[type=checkbox], [type=radio], [type=range]";
    for (const input of document.querySelectorAll<HTMLInputElement>(`input:not(${boxes}), textarea`))
      if (isRead(input)) texts.push(input.value);
    return texts.map((text) => text.trim()).filter(Boolean);
  });
}

/**
 * Line breaks in a PDF may fall inside a label, so "Open\nseam" and "Open seam" both become
 * "Openseam". Normalizing makes a composed letter equal to the same letter with a separate accent.
 */
function withoutBlanks(text: string): string {
  return text.normalize().replace(/\s/g, "");
}
