import { strToU8, zipSync } from "fflate";
import { readSheet } from "read-excel-file/node";
import { afterAll, beforeAll, expect, test } from "vitest";
import writeExcelFile from "write-excel-file/node";
import { type Examples, signInExamples } from "../testing/signInExamples.ts";
import type { TestClient } from "../testing/TestClient.ts";

let examples: Examples;
let importId: string;

beforeAll(async () => {
  examples = await signInExamples();
  ({ importId } = (await examples.admin.get("import/info/")).json[0]);
});
afterAll(() => examples.server.end());

function upload(
  content: string | Buffer,
  client: TestClient = examples.admin,
  headers = {},
): Promise<Response> {
  const body = new FormData();
  body.append("file", new Blob([typeof content === "string" ? content : new Uint8Array(content)]), "file");
  return fetch(`${client.address}/api/import/${importId}/job/`, {
    method: "POST",
    headers: { ...client.identity, ...headers },
    body,
  });
}

async function imported(content: string | Buffer): Promise<string[]> {
  const { sessionId } = await (await upload(content)).json();
  return (await examples.admin.get(`import/job/${sessionId}`)).json.msg.split("\n");
}

async function valuesOf(order: string): Promise<object> {
  const [{ formId }] = (await examples.admin.get(`form/?search=${order}`)).json.forms;
  const { data } = (await examples.admin.get(`form/${formId}`)).json;
  return Object.fromEntries(data.map(({ k, v }: { k: string; v: unknown }) => [k, v]));
}

test("each line of a CSV file becomes a document, and wrong ones are named", async () => {
  const lines = [
    "Order No.;supplier;lot;date;Nonsense",
    "IM-1é;lot;1,200;1.3.2026;x",
    "",
    "IM-2;Nobody",
    "IM-3;;1,5",
    "IM-4;;;2026-02-30",
  ];
  expect(await imported(Buffer.from(lines.join("\r\n"), "latin1"))).toEqual([
    "1 document created.",
    "Unknown columns were left out: Nonsense",
    expect.stringMatching(/^Line 4 .*"Nobody"/),
    expect.stringMatching(/^Line 5 .*"1,5"/),
    expect.stringMatching(/^Line 6 .*"2026-02-30"/),
  ]);
  expect(await valuesOf("IM-1")).toEqual({
    order: "IM-1é",
    supplier: "LOT",
    "supplier-display": "Lotus Garment Works",
    "supplier-city": "Da Nang",
    "supplier-contact": "Lan Pham",
    lot: 1200,
    date: "2026-03-01",
  });
});

test("what a field refuses is named with the reason, and left out", async () => {
  const lines = ["order;lot;place", "IM-9;1.250", "IM-9;1", "IM-9;;nowhere"];
  expect(await imported(lines.join("\n"))).toEqual([
    "0 documents created.",
    expect.stringMatching(/^Line 2 .*"1.250" doesn't fit "LotSize": Whole numbers only/),
    expect.stringMatching(/^Line 3 .*: At least 2/),
    expect.stringMatching(/^Line 4 .*"nowhere"/),
  ]);
});

test("the starter file can be filled in and uploaded", async () => {
  const { url } = (await examples.admin.get(`import/${importId}/excelstarter/`)).json;
  const starter = await examples.admin.open(url, examples.admin.identity);
  const [header] = await readSheet(Buffer.from(await starter.arrayBuffer()));
  const filled = await writeExcelFile([header.map(String), ["IM-5"]]).toBuffer();
  expect(await imported(filled)).toEqual(["1 document created."]);
  expect(await valuesOf("IM-5")).toEqual({ order: "IM-5" });
});

test.each([
  ["without a field", "a,b\n1,2", /names no field/],
  ["that is broken", "PK\x03\x04 broken", /can't be read/],
  ["with two cells in opposite corners", workbookWith("A1", "XFD1048576"), /too large/],
  ["of line breaks", "\n".repeat(1_000_000), /too large/],
  ["of columns", "order,".repeat(1_000_000), /too large/],
])("a file %s ends its job with the reason", async (_case, content, reason) => {
  expect(await imported(content)).toEqual(["0 documents created.", expect.stringMatching(reason)]);
});

function workbookWith(...cells: string[]): Buffer {
  const rows = cells.map((cell) => `<row r="${cell.replace(/\D/g, "")}"><c r="${cell}"><v>1</v></c></row>`);
  const sheet = strToU8(`<worksheet><sheetData>${rows.join("")}</sheetData></worksheet>`);
  return Buffer.from(zipSync({ "xl/worksheets/sheet1.xml": sheet }));
}

test("a cancel ends the held request, and the log keeps how far the job came", async () => {
  const { admin } = examples;
  const { sessionId } = await (await upload(`order\n${"IM-6\n".repeat(50_000)}`)).json();
  const held = admin.get(`import/job/${sessionId}`);
  expect((await admin.get("import/info/")).json[0].logs[0]).toMatchObject({ sessionId });
  expect((await admin.post(`import/${importId}/job/${sessionId}/cancel`)).json.isCancelled).toBe(true);
  const { msg } = (await held).json;
  expect(msg).toBe(`Cancelled.\n${(await admin.get("form/?search=IM-6")).json.total} documents created.`);
  expect((await admin.get("import/info/")).json[0].logs[0]).toEqual((await held).json);
});

test("an upload that comes again is the same job", async () => {
  const send = async () =>
    (await upload("order\nIM-8", examples.admin, { "Idempotency-Key": "once" })).json();
  expect(await send()).toEqual(await send());
});

test("importing takes the role", async () => {
  expect((await upload("order\nIM-7", examples.inspector)).status).toBe(403);
  expect((await upload("order\nIM-7", examples.partner)).status).toBe(404);
});
