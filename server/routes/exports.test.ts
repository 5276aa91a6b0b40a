/*
 * Orders exports from a running test server over HTTP, waits for the files and reads them back
 * with independent libraries, to compare their content with what was entered. Most tests go
 * through `exported`, which places an order and leaves the waiting and fetching to `fetchReady`.
 * The template and form made in `beforeAll`, the example inspection and the signed-in clients are
 * shared by the tests, so a test that changes one of them has to put it back. `restart` replaces
 * the server while keeping its data folder, and lets a test alter the store in between.
 */
import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { unzipSync } from "fflate";
import readExcelFile from "read-excel-file/node";
import sharp from "sharp";
import { extractText } from "unpdf";
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { ManualClock, setClock } from "../../src/base/dates/clock.ts";
import { formatDate } from "../../src/base/dates/formatDate.ts";
import { clockTime } from "../../src/base/dates/timeZone.ts";
import { rebuildDataSchema } from "../../src/base/templates/rebuildDataSchema.ts";
import { openStore, type Store } from "../store/openStore.ts";
import { type Examples, signInExamples } from "../testing/signInExamples.ts";
import { startTestServer, TestClient } from "../testing/TestClient.ts";

/**
 * `restart` puts a new server in here, so the server has to be read from this object at the time
 * of use, not kept in a variable.
 */
let examples: Examples;
let admin: TestClient;
let templateId: string;
let formId: string;
let inspection: { formId: string; templateId: string };

/**
 * The name is the key in capitals, so that an expected heading such as NAME shows that the name
 * was used and not the key. What `more` holds wins over the first three properties.
 */
const field = (xtype: string, key: string, more = {}) => ({
  xtype,
  key,
  keyName: key.toUpperCase(),
  ...more,
});
/**
 * Holds one field of each sort that the restriction in `beforeAll` has to tell apart: plain fields
 * that stay, a column hidden inside a table that stays, and a page hidden as a whole.
 */
const pages = [
  {
    xtype: "page",
    itemId: "_open",
    caption: "Open",
    items: [
      field("textfield", "name"),
      field("datefield", "day"),
      field("table", "lines", { columns: [field("numbercol", "pieces"), field("numbercol", "price")] }),
    ],
  },
  { xtype: "page", itemId: "_closed", caption: "Closed", items: [field("textfield", "margin")] },
];
/**
 * The name starts with an equals sign, which a spreadsheet could take for a formula, and has a
 * letter outside Latin-1 and something like markup. It has to come out unchanged. The number in
 * `lines.0.pieces` is the row, counted from 0.
 */
const values = {
  name: "=Hồng <b>",
  day: "2026-03-01",
  "lines.0.pieces": 5,
  "lines.0.price": 987,
  margin: "secret",
};

beforeAll(async () => {
  examples = await signInExamples();
  ({ admin } = examples);
  // With `isBlacklist`, the keys listed are the ones hidden: a page by its `itemId`, which takes
  // `margin` with it, and one column by table and key. The price 987 and the margin may therefore
  // not turn up in any expected sheet.
  const keyRestrictions = ["_closed", "lines.price"].map((key) => ({ key, type: "2" }));
  const accessRestriction = { isBlacklist: true, keyRestrictions };
  // The file name is made from the day and the hidden margin. The mail test at the end relies on
  // this: its print is named after the day alone.
  const offer = { name: "Offer", fileTpl: "{day} {margin}", published: true, pages, accessRestriction };
  ({ templateId } = (await admin.post("template/", offer)).json);
  const data = Object.entries(values).map(([k, v]) => ({ k, v }));
  ({ formId } = (await admin.post("form/", { templateId, title: "Hồng/Böhm", data })).json);
  const { forms } = (await admin.get("form/")).json;
  // The thumbnail matters: the archive test needs a form that has at least one picture.
  inspection = forms.find(
    (form: { thumbnail?: string; templateName: string }) =>
      form.thumbnail && /Inspection/.test(form.templateName),
  );
});
afterAll(() => examples.server.end());

/**
 * Asks again with the same job until the answer says ready. The callback returns the answer itself
 * instead of true, because `waitUntil` hands on the first truthy value and the link is taken from
 * it. The link is opened with the client's identity, since a file belongs to whoever ordered it.
 */
async function fetchReady(job: object, client = admin): Promise<Buffer> {
  const { link } = await vi.waitUntil(async () => {
    const { json } = await client.put("export/", job);
    return json.ready && json;
  }, 100_000);
  return Buffer.from(await (await client.open(link.url, client.identity)).arrayBuffer());
}

/**
 * The answer to an order is the job, which is sent back as it is to ask for the file. A refused
 * order fails here at the status, not after a long wait.
 */
async function exported(kind: string, order: object, client = admin): Promise<Buffer> {
  const { json, status } = await client.post(`export/${kind}/`, order);
  expect(status).toBe(200);
  return fetchReady(json, client);
}

// The order of the columns is that of the fields in the template. `LINES.PRICE` and `MARGIN` are
// missing as headings too, not just as values.
test("a spreadsheet holds typed values and repeated parts, without what a restriction hides", async () => {
  const document = [formId, "Hồng/Böhm"];
  const top = [
    ["Document Id", "Document", "NAME", "DAY"],
    [...document, "=Hồng <b>", new Date("2026-03-01")],
  ];
  // Row numbers are text and count from 1, so `lines.0` is row "1", while the pieces stay a
  // number.
  const lines = [
    ["Document Id", "Document", "Row", "LINES.PIECES"],
    [...document, "1", 5],
  ];
  expect(await readExcelFile(await exported("xls", { formQuery: null, formIds: [formId] }))).toEqual([
    { sheet: "Offer", data: top },
    { sheet: "LINES", data: lines },
  ]);
  // A deleted form among others is passed over, but an order with nothing else left is answered
  // with 404. `flat` leaves out the sheet for the repeated part.
  const gone = (await admin.post("form/", { templateId })).json.formId;
  await admin.delete(`form/${gone}`);
  expect(await readExcelFile(await exported("xls", { formIds: [gone, formId], flat: true }))).toEqual([
    { sheet: "Offer", data: top },
  ]);
  expect((await admin.post("export/xls/", { formIds: [gone] })).status).toBe(404);
  // With no ids, the query chooses the documents. It finds a single form because the other one of
  // this template was deleted above; a further form left behind would add a row.
  const searched = await exported("xls", { formQuery: { template: [templateId] }, formIds: [], flat: true });
  expect(await readExcelFile(searched)).toEqual([{ sheet: "Offer", data: top }]);
});

test("a result keeps all its digits in a spreadsheet, and reads as on the screen", async () => {
  const columns = [field("numbercol", "price", { summaryType: "sum" }), field("numbercol", "weight")];
  // `price` has a sum and no precision of its own, `rate` has three decimals, and `weight` has
  // neither, so the two number formats expected below can be told apart.
  const items = [field("table", "lines", { columns }), field("numberfield", "rate", { decimalPrecision: 3 })];
  const pages = [{ xtype: "page", items }];
  const template = { name: "Repairs", pages, ...rebuildDataSchema({ pages }) };
  const { templateId } = (await admin.post("template/", template)).json;
  const data = Object.entries({ "lines.0.price": 12.4375, "lines.0.weight": 2.5, rate: 2.4886666666666666 });
  const { json } = await admin.post("form/", { templateId, data: data.map(([k, v]) => ({ k, v })) });
  const file = await exported("xls", { formIds: [json.formId] });
  const sheets = await readExcelFile(file);
  // The first two cells, id and title, are cut off. The first sheet has the sum of the prices,
  // which equals the single price of 12.4375, and the rate; the second has the row number and both
  // columns.
  expect(sheets.map(({ data: [, row] }) => row.slice(2))).toEqual([
    [12.4375, 2.4886666666666666],
    ["1", 12.4375, 2.5],
  ]);
  // A workbook is a zip archive that keeps its number formats in this part. The formats round only
  // what is shown: 12.4375 appears as 12.44 and the rate as 2.489, while the cells hold the full
  // values checked above.
  const styles = new TextDecoder().decode(unzipSync(file)["xl/styles.xml"]);
  expect(Array.from(styles.matchAll(/formatCode="(.*?)"/g), ([, format]) => format)).toEqual([
    "0.00",
    "0.000",
  ]);
});

test("what was measured stands beside its point and size, and fields without a name have their labels", async () => {
  const pages = [
    {
      xtype: "page",
      items: [
        { xtype: "textfield", key: "f1", fieldLabel: "Order No." },
        { xtype: "measurementtable", key: "f2", title: "Chart (No. 2)" },
      ],
    },
  ];
  const template = { name: "Sizes", pages, ...rebuildDataSchema({ pages }) };
  const { templateId } = (await admin.post("template/", template)).json;
  // A measured value lies three levels deep: point 0, size 0, measurement 1. Each index goes up by
  // one in the row number, which makes "1.1.2" below.
  const stored = {
    f1: "A-1",
    "f2.0.mp": "Chest",
    "f2.0.sizes.0.name": "XL",
    "f2.0.sizes.0.measurements.1._": 0.5,
  };
  const data = Object.entries(stored).map(([k, v]) => ({ k, v }));
  const { formId } = (await admin.post("form/", { templateId, title: "T", data })).json;
  const sheets = await readExcelFile(await exported("xls", { formIds: [formId] }));
  expect(sheets[0].data[0]).toEqual(["Document Id", "Document", "Order No."]);
  // The sheet's name joins the title and the nested levels with dots, and one row repeats the
  // point and the size beside the value, so that it can be read without the other sheets.
  expect(sheets.at(-1)).toEqual({
    sheet: "Chart (No. 2).Sizes.Measurement",
    data: [
      [
        "Document Id",
        "Document",
        "Row",
        ...["MeasurementPoint", "Sizes.Name", "Sizes.Measurements.Value"].map(
          (name) => `Chart (No. 2).${name}`,
        ),
      ],
      [formId, "T", "1.1.2", "Chest", "XL", 0.5],
    ],
  });
});

test("results read in files as on the screen of who has ordered them", async () => {
  const items = [
    field("numberfield", "ratio"),
    field("numberfield", "code"),
    field("datefield", "founded"),
    field("table", "lines", { columns: [field("numbercol", "mass", { decimalPrecision: 3 })] }),
    field("flextable", "fastness"),
    field("chemicaltesttable", "tests"),
    field("matrixtable", "plan"),
    field("measurementtable", "chart"), // has its sizes from the plan, and what was measured by itself
  ];
  // Each value would look different if it were merely copied: a long fraction, a number of 13
  // digits that must not be grouped, a day before the first one that Excel's calendar counts, a
  // grid kept as JSON, and 0.375 in an imperial chart.
  const stored = {
    ratio: 2 / 3,
    code: 7071234567898,
    founded: "1899-12-31",
    "lines.0.mass": 25.412,
    fastness: JSON.stringify([
      ["", "Lining"],
      ["Washing", "4-5"],
    ]),
    "tests.0.samples.0.name": "Lining",
    "tests.0.samples.0._": -1,
    "chart-format": "imperial",
    "chart.0.lowTol": 0.375,
    "plan.0.label": "Red",
  };
  const pages = [{ xtype: "page", items }];
  const schema = rebuildDataSchema({ pages, repeaters: [{ from: "plan", to: ["chart"] }] }, () => []);
  const report = { name: "Report", published: true, pages, ...schema };
  const { templateId } = (await admin.post("template/", report)).json;
  const data = Object.entries(stored).map(([k, v]) => ({ k, v }));
  const { formId } = (await admin.post("form/", { templateId, title: "Report", data })).json;

  // This user's numbers have a decimal comma, which shows that the PDF follows the person who
  // orders and not the server.
  const analyst = await TestClient.signedIn(examples.server.address, "analyst@vexo.example");
  const pdf = await exported("pdf", { formIds: [formId] }, analyst);
  const { text } = await extractText(new Uint8Array(pdf), { mergePages: true });
  // The `s` flag lets the dots run across line breaks, so the values must appear in this order,
  // whatever stands between them. 0.375 reads as 3/8 because the chart is imperial.
  expect(text).toMatch(/ratio 0,67\s.*code 7071234567898\s.*25,412\s.*≤\s.*ND\s.*3\/8/is);
  const sheets = await readExcelFile(await exported("xls", { formIds: [formId] }, analyst));
  // Numbers stay numbers here: 2/3 and 0.375 are neither rounded nor turned into fractions. The
  // day from 1899 is kept as text. The grid becomes one cell with bars between columns and a line
  // for each row. Only the first data row of each sheet is collected, and other cells may be there
  // too.
  expect(sheets.flatMap(({ data: [, row] }) => row)).toEqual(
    expect.arrayContaining([2 / 3, "1899-12-31", "| Lining\nWashing | 4-5", "≤", "ND", 0.375]),
  );
});

// The moment 10:30 UTC on 1 March is 00:30 on 2 March in Kiritimati, 14 hours ahead, and 23:30 on
// 28 February in Pago Pago, 11 hours behind. The two zones thus give different days, and neither
// is the day in UTC.
test.each([
  ["Pacific/Kiritimati", "02 Mar 2026"],
  ["Pacific/Pago_Pago", "28 Feb 2026"],
])("a PDF has the days of its reader, who is in %s", async (timeZone, day) => {
  const pages = [{ xtype: "page", items: [field("datefield", "day")] }];
  const { templateId } = (await admin.post("template/", { name: "Day", published: true, pages })).json;
  const data = [{ k: "day", v: "2026-03-01T10:30:00Z" }];
  const { json } = await admin.post("form/", { templateId, title: "Moment", data });
  // A client of its own, so that the change of time zone doesn't reach the shared `admin`.
  const reader = await TestClient.signedIn(examples.server.address);
  reader.travelTo(timeZone);
  const pdf = await exported("pdf", { formIds: [json.formId] }, reader);
  const { text } = await extractText(new Uint8Array(pdf), { mergePages: true });
  // The PDF also prints when the form was last changed. That day depends on when the test runs, so
  // it is worked out in the same zone, and the text must have exactly these two dates in this
  // order.
  const changedOn = formatDate(clockTime(Date.parse(json.lastChange), timeZone), "d M Y");
  expect(text.match(/\d\d \w{3} \d{4}/g)).toEqual([changedOn, day]);
});

test("a PDF has the items of lists in its reader's language", async () => {
  const pdf = await exported("pdf", { formIds: [inspection.formId], language: "no" });
  const { text } = await extractText(new Uint8Array(pdf), { mergePages: true });
  expect(text).toMatch(/Manglende merkelapp|Hoppende sting/);
});

test("of two items with one name, a PDF has the translation of the chosen one", async () => {
  // The names are equal, so only the value can decide: the form stores "weight", which belongs to
  // the second item. A lookup by the stored display text "Light" would meet the first item and
  // print "Hell".
  const items = [
    { id: "1", t: "Light", v: "colour", tr: { de: "Hell" } },
    { id: "2", t: "Light", v: "weight", tr: { de: "Leicht" } },
  ];
  const { listId } = (await admin.post("list/", { name: "Qualities", valueField: true, items })).json;
  const pages = [{ xtype: "page", items: [field("combo", "quality", { itemId: "_quality" })] }];
  const lists = [{ key: "_quality", listId, type: "user" as const }];
  const template = { name: "Quality", pages, lists, ...rebuildDataSchema({ pages, lists }) };
  const { templateId } = (await admin.post("template/", template)).json;
  const data = Object.entries({ quality: "weight", "quality-display": "Light" }).map(([k, v]) => ({ k, v }));
  const { formId } = (await admin.post("form/", { templateId, title: "Sample", data })).json;
  const pdf = await exported("pdf", { formIds: [formId], language: "de" });
  expect((await extractText(new Uint8Array(pdf), { mergePages: true })).text).toContain("Leicht");
});

test("an Excel template and a data view give their own columns", async () => {
  const listed = (await admin.get(`export/excel/templates/${inspection.templateId}`)).json;
  const { fileName, fileNameWithoutExtension } = listed[1];
  const order = {
    formIds: [inspection.formId],
    templateId: inspection.templateId,
    excelTemplateName: fileName,
  };
  // Of the laid-out sheet, only its name and the fourth cell of the first row are checked. The
  // order is then repeated with a form of another template, which this layout can't take, hence
  // the 400.
  const [laidOut] = await readExcelFile(await exported("excel/forms", order));
  expect(laidOut).toMatchObject({ sheet: fileNameWithoutExtension, data: { 0: { 3: "Defect" } } });
  expect((await admin.post("export/excel/forms/", { ...order, formIds: [formId] })).status).toBe(400);

  const views: { name: string; dataViewId: string }[] = (await admin.get("dataviews/lists")).json;
  const [{ data }] = await readExcelFile(
    await exported("excel/exportcolumnsdataview", {
      dataViewId: views.find(({ name }) => name === "All Findings")?.dataViewId,
      columns: [{ dataIndex: "findings.pieces", name: "Pieces" }],
      sort: { key: "findings.pieces", order: "desc" },
    }),
  );
  // The order has one column, so flattening the rows gives the heading followed by the values.
  const [head, ...pieces] = data.flat();
  expect(head).toBe("Pieces");
  // Equal values would be in order whatever the server did, so there must be at least two
  // different ones.
  expect(new Set(pieces).size).toBeGreaterThan(1);
  expect(pieces).toEqual([...pieces].sort((a, b) => Number(b) - Number(a)));
});

test("a data view's spreadsheet leaves out what a restriction hides, inside repeated parts too", async () => {
  // Two of the three keys are hidden by the restriction made in `beforeAll`. The columns were
  // asked for by name, so they keep their places and come out as null, unlike in the plain
  // spreadsheet, where they are missing altogether.
  const keys = { margin: "margin", "lines.pieces": "lines.pieces", "lines.price": "lines.price" };
  const gridView = { columns: [{ dataIndex: "lines.pieces", inline: true }] };
  const view = { name: "Offers", gridView, projection: { templateProjections: [{ templateId, keys }] } };
  const { dataViewId } = (await admin.post("dataviews/", view)).json;
  const columns = Object.keys(keys).map((dataIndex) => ({ dataIndex, name: dataIndex }));
  const [{ data }] = await readExcelFile(
    await exported("excel/exportcolumnsdataview", { dataViewId, columns }),
  );
  expect(data[1]).toEqual([null, 5, null]);
});

test("a data view's spreadsheet holds the lines that its filters leave, also those for tags and gathered values", async () => {
  const { tagId } = (await admin.post("tag/", { name: "Late" })).json;
  const gridView = { columns: [{ dataIndex: "lines.all", inline: true }] };
  // Both names read the same key. `lines.pieces` is filtered line by line, while `lines.all`
  // gathers the values of all lines, which is why the two differ in the cases below.
  const keys = { "lines.pieces": "lines.pieces", "lines.all": "lines.pieces" };
  const view = { name: "Lines", gridView, projection: { templateProjections: [{ templateId, keys }] } };
  const { dataViewId } = (await admin.post("dataviews/", view)).json;
  const data = [1, 2].map((pieces, row) => ({ k: `lines.${row}.pieces`, v: pieces }));
  const { formId } = (await admin.post("form/", { templateId, data, tags: [tagId] })).json;
  const order = { dataViewId, formIds: [formId], columns: [{ dataIndex: "lines.pieces", name: "Pieces" }] };
  // The lines have 1 and 2 pieces. "Less than 2" on the single values leaves the first line.
  // "Equal to 2" on the gathered values is met by the document as a whole, so both lines stay. A
  // tag also belongs to the whole document: it keeps both lines or none.
  const cases: [field: string, op: string, value: unknown, left: number[]][] = [
    ["lines.pieces", "Lt", 2, [1]],
    ["lines.all", "Eq", 2, [1, 2]],
    ["_formTags", "In", [tagId], [1, 2]],
    ["_formTags", "In", ["none"], []],
  ];
  for (const [field, op, value, left] of cases) {
    const filters = [{ field, op, value }];
    const [sheet] = await readExcelFile(await exported("excel/exportcolumnsdataview", { ...order, filters }));
    // The heading is cut off, and the field's name is given as the message, so that a failure
    // tells which case it was.
    expect(sheet.data.flat().slice(1), field).toEqual(left);
  }
  const formQuery = { form: [formId] };
  const searched = await exported("excel/exportcolumnsdataview", { ...order, formIds: [], formQuery });
  expect((await readExcelFile(searched))[0].data.flat().slice(1)).toEqual([1, 2]);
  // The form was made from the shared template, so if it stayed, a search for that template's
  // forms would find it as well.
  await admin.delete(`form/${formId}`);
});

test("several values in a cell of a data view's spreadsheet read as on the screen", async () => {
  const entries = {
    "rows.0.day": "2026-05-06",
    "rows.1.day": "2026-12-24",
    "rows.0.kg": 2.5,
    "rows.1.kg": 1000.25,
  };
  // The formats stand in the view. The order below passes on just index and name, so formatted
  // cells prove that the view's own columns were consulted.
  const columns = [
    { dataIndex: "day", name: "Day", format: "d.m.Y" },
    { dataIndex: "kg", name: "Mass", format: "0,000.00" },
  ];
  const keyMap = [
    { key: "rows.day", type: "date" },
    { key: "rows.kg", type: "number" },
  ];
  const { templateId: weights } = (await admin.post("template/", { name: "Weights", pages: [], keyMap }))
    .json;
  const data = Object.entries(entries).map(([k, v]) => ({ k, v }));
  await admin.post("form/", { templateId: weights, data });
  const keys = { day: "rows.day", kg: "rows.kg" };
  const projection = { templateProjections: [{ templateId: weights, keys }] };
  const view = { name: "Weights", gridView: { columns }, projection };
  const { dataViewId } = (await admin.post("dataviews/", view)).json;
  const order = { dataViewId, columns: columns.map(({ dataIndex, name }) => ({ dataIndex, name })) };
  const [sheet] = await readExcelFile(await exported("excel/exportcolumnsdataview", order));
  // Days are joined with a comma, numbers with a semicolon, since a comma can be part of a number,
  // as in 1,000.25.
  expect(sheet.data[1]).toEqual(["06.05.2026, 24.12.2026", "2.50; 1,000.25"]);
});

test("files show the notes on a drawing as people read them", async () => {
  const sketch = {
    name: "Sketch",
    published: true,
    pages: [{ xtype: "page", items: [field("canvas", "crack")] }],
    keyMap: [
      { key: "crack", type: "file" },
      { key: "crack-notes", type: "string" },
    ],
  };
  const { templateId } = (await admin.post("template/", sketch)).json;
  // The second note has no text and must leave no trace, not even its number. The first becomes
  // its number, a dot and its text.
  const notes = [
    { title: 2, value: "Seam", x: 0.5, y: 0.5, h: 20, w: 90 },
    { title: 3, value: "", x: 0, y: 0, h: 0, w: 0 },
  ];
  const data = [{ k: "crack-notes", v: JSON.stringify(notes) }];
  const form = (await admin.post("form/", { templateId, data })).json;
  const [sheet] = await readExcelFile(await exported("xls", { formQuery: null, formIds: [form.formId] }));
  expect(sheet.data[1].at(-1)).toBe("2. Seam");
});

test("a workbook holds the fields that were ticked for it, also those for files only, as far as the rules show them", async () => {
  const ticked = { export: true };
  // `remark` isn't ticked and so gets no column. `code` is ticked but lies in a hidden container,
  // and still comes: being hidden by layout doesn't keep a field out of the file, being hidden by
  // a rule does.
  const items = [
    field("textfield", "order", ticked),
    field("vexo-tagfield", "marks", ticked),
    field("textfield", "remark"),
    { xtype: "container", hidden: true, items: [field("textfield", "code", ticked)] },
    field("textfield", "reason", ticked),
    field("textfield", "order-no", ticked),
    field("displayfield", "hint", { ...ticked, value: "<b>Seen</b> twice" }),
    field("textfield", "oil-filter", ticked),
  ];
  // `order` has a value, so both rules apply. The first hides `reason` and `order-no`, which lose
  // their columns. The second only colours `code`, which therefore stays.
  const conditionalStyles = [
    { rule: "{order}", fields: ["reason", "order-no"], style: {}, config: { hidden: true } },
    { rule: "{order}", fields: ["code"], style: { color: "red" }, config: {} },
  ];
  const keys = ["order", "reason", "marks._", "marks._-display", "oil-filter"];
  const keyMap = keys.map((key) => ({ key, type: "string" }));
  const report = {
    name: "Ticked",
    published: true,
    pages: [{ xtype: "page", items }],
    conditionalStyles,
    keyMap,
  };
  const { templateId } = (await admin.post("template/", report)).json;
  // Each value is its own key, so a cell shows at once which entry it came from.
  const data = ["order", "marks.0._", "remark", "code", "reason", "order-no", "oil-filter"].map((k) => ({
    k,
    v: k,
  }));
  const { formId } = (await admin.post("form/", { templateId, title: "T", data })).json;
  const [sheet] = await readExcelFile(await exported("xls", { formIds: [formId] }));
  expect(sheet.data).toEqual([
    ["Document Id", "Document", "ORDER", "MARKS", "CODE", "HINT", "OIL-FILTER"],
    [formId, "T", "order", "marks.0._", "code", "Seen twice", "oil-filter"],
  ]);
});

test("photos come in an archive, with what is drawn on them, and a document without any is refused at once", async () => {
  // The names start with a running number, followed by a name and an ending.
  const names = Object.keys(unzipSync(await exported("file", { formIds: [inspection.formId] })));
  expect(names[0]).toMatch(/^1 .+\.\w+$/);
  // The refusal comes with the order itself; no job is made that would have to be asked about
  // first.
  expect((await admin.post("export/file/", { formIds: [formId] })).status).toBe(404);

  // Uploads a square PNG of one colour and gives the id of the stored file, so that a colour found
  // in the archive tells which picture it came from.
  const picture = async (background: string, size = 8) => {
    const create = { width: size, height: size, channels: 4, background } as const;
    const bytes = await sharp({ create }).png().toBuffer();
    return (await admin.send("POST", "file", bytes, { "content-type": "image/png" })).json;
  };
  const pages = [
    { xtype: "page", items: ["photo", "noted", "signature"].map((key) => field("canvas", key)) },
  ];
  const { templateId } = (await admin.post("template/", { name: "Drawn", published: true, pages })).json;
  // `photo` has a red picture and a blue drawing of the same size, so blue must cover red. `noted`
  // has a picture with a note but no drawing. `signature` has a drawing without a picture, and it
  // is transparent, which a JPEG can't be.
  const files = [
    { key: "photo", fileId: await picture("red") },
    { key: "photo", property: "canvasSrc", fileId: await picture("blue") },
    { key: "noted", fileId: await picture("blue", 280) },
    { key: "signature", property: "canvasSrc", fileId: await picture("transparent") },
  ];
  const data = [{ k: "noted-notes", v: JSON.stringify([{ title: 1, value: "Open seam", x: 0.5, y: 0.5 }]) }];
  const drawn = (await admin.post("form/", { templateId, title: "D", data, files })).json;
  const entries = unzipSync(await exported("file", { formIds: [drawn.formId] }));
  expect(Object.keys(entries)).toEqual(["1 photo.jpg", "2 noted.jpg", "3 signature.jpg"]);
  // Gives the letters of the channels above 128 in a square of 8 pixels: blue is "b", white is all
  // three. The square is written to a buffer first because sharp takes its statistics from the
  // input and would otherwise look at the whole picture.
  const colorOf = async (name: string, left: number, top: number) => {
    const part = await sharp(entries[name]).extract({ left, top, width: 8, height: 8 }).toBuffer();
    const { r, g, b } = (await sharp(part).stats()).dominant;
    return Object.entries({ r, g, b }).flatMap(([name, share]) => (share > 128 ? name : []));
  };
  expect(await colorOf("1 photo.jpg", 0, 0)).toEqual(["b"]);
  expect(await colorOf("2 noted.jpg", 0, 0)).toEqual(["b"]);
  expect(await colorOf("2 noted.jpg", 146, 141)).toEqual(["r"]); // the pin
  // The picture is 280 pixels high, so row 282 lies below it, in the space added for the text of
  // the notes.
  expect(await colorOf("2 noted.jpg", 0, 282)).toEqual(["r", "g", "b"]); // beside the text
  expect(await colorOf("3 signature.jpg", 0, 0)).toEqual(["r", "g", "b"]);
});

test("the file that somebody waits for comes before those that were ordered earlier", async () => {
  const jobs: object[] = [];
  // Ordered one after the other, so that their sequence is certain.
  while (jobs.length < 6)
    jobs.push((await admin.post("export/pdf/", { formIds: [inspection.formId], language: null })).json);
  // Asking for the last job is what moves it forward. If the files were made in the order they
  // came, the fifth would be ready by now as well.
  await fetchReady(jobs[5]);
  expect((await admin.put("export/", jobs[4])).json.ready).toBe(false);
}, 100_000);

test("what waits is neither made nor sent for somebody who has lost the right to see it", async () => {
  const { inspector } = examples;
  const formIds = [inspection.formId];
  const jobs: object[] = [];
  while (jobs.length < 4) jobs.push((await inspector.post("export/pdf/", { formIds })).json);
  // Not awaited here, as the answer has to come after the right is withdrawn. The promise is
  // checked further down.
  const mail = inspector.post("export/emailpdf/", { formIds, email: { to: ["late@x.example"] } });
  const user = (await admin.get("users/")).json.find(
    ({ email }: { email: string }) => email === "inspector@vexo.example",
  );
  await admin.put(`users/${user.userId}`, { ...user, userRoleIds: [] });
  // Waiting ends with a refusal or with a finished file. A file that was wrongly made thus fails
  // at the comparison below and doesn't just run out of time.
  const answer = await vi.waitUntil(async () => {
    const { status, json } = await inspector.put("export/", jobs[3]);
    return (status !== 200 || json.ready) && { status, json };
  }, 60_000);
  expect(answer).toMatchObject({ status: 404, json: { message: expect.stringMatching(/couldn't be made/) } });
  expect((await mail).status).toBe(404);
  // Gives the inspector the roles back. Later tests expect 404 for this user because the job is
  // somebody else's, which would prove nothing if the user had no rights at all.
  await admin.put(`users/${user.userId}`, user);
}, 100_000);

test("a file that was fetched makes room soon, and one that wasn't stays", async () => {
  // Time moves only when the test advances it, so hours pass without waiting. The real clock is
  // put back even if the test fails, since the clock is shared by the tests in this file.
  const time = new ManualClock(Date.now());
  setClock(time);
  onTestFinished(() => setClock());
  const order = async () => (await admin.post("export/pdf/", { formIds: [formId] })).json;
  const storedFiles = () => readdir(join(examples.server.dataFolder, "files"));
  // Files from earlier tests are in the same folder, so only names that are new since this moment
  // count as made here.
  const known = await storedFiles();
  const [job, next] = [await order(), await order()];
  await vi.waitUntil(async () => (await admin.put("export/", next)).json.ready, 60_000);
  const made = (await storedFiles()).filter((name) => !known.includes(name));
  await fetchReady(job);
  // Having been fetched doesn't remove the file at once: the job can still be asked for. An hour
  // later the other file, which nobody had fetched so far, must still be there.
  expect((await admin.put("export/", job)).status).toBe(200);
  await time.advance(3600_000);
  await fetchReady(next);
  // Each round lets another hour pass and places a new order, then looks whether one of the files
  // made above has gone.
  await vi.waitUntil(async () => {
    await time.advance(3600_000);
    await order();
    const left = await storedFiles();
    return made.some((name) => !left.includes(name));
  });
}, 100_000);

test("jobs outlast a restart, and are nobody else's", async () => {
  const order = { formIds: [inspection.formId], language: null };
  // The restart follows directly on these eight orders, before any of them is fetched, and the
  // last must still lead to a file afterwards.
  const answers = await Promise.all(Array.from({ length: 8 }, () => admin.post("export/pdf/", order)));
  const job = answers[7].json;
  await restart();

  // Latin-1 turns each byte into one character, so a binary file can be searched as text. Start
  // and end marks show that it is complete, and the font's name that it was embedded or at least
  // referred to.
  expect((await fetchReady(job)).toString("latin1")).toMatch(/^%PDF.*DejaVuSans.*%%EOF/s);
  // The inspector knows the job and its id, but gets the same 404 as for something that doesn't
  // exist, both when asking and when downloading. The partner can't even order a print of the
  // form.
  expect((await examples.inspector.put("export/", job)).status).toBe(404);
  expect((await examples.inspector.get(`export/files/${job.exportId}`)).status).toBe(404);
  expect((await examples.partner.post("export/pdf/", { formIds: [formId] })).status).toBe(404);
}, 120_000);

test("a user's oldest files give way when they take too much room", async () => {
  const order = async () => (await admin.post("export/pdf/", { formIds: [formId] })).json;
  // Ordered in turn, so that `large` is the oldest.
  const [large, small] = [await order(), await order()];
  await Promise.all([fetchReady(large), fetchReady(small)]);
  await restart(async (store) => {
    const stored = store.exports.get(large.exportId)!;
    // Only the recorded size is changed, to 5 GiB, so no such file has to be written. The next
    // file that is made then finds the user's room used up.
    await store.transaction(() => store.exports.change(stored, { size: 5 * 1024 ** 3 }));
  });
  await fetchReady(await order());
  expect((await admin.put("export/", large)).status).toBe(404);
}, 100_000);

test("an order that has ended the server isn't begun again", async () => {
  const { json: job } = await admin.post("export/pdf/", { formIds: [inspection.formId] });
  await restart(async (store) => {
    const stored = store.exports.get(job.exportId)!;
    // Leaves the job as a server would that stopped in the middle: begun, but without a file.
    // After the restart it has to be given up, because trying again could end the server again.
    await store.transaction(() => store.exports.change(stored, { isBegun: true, fileId: undefined }));
  });
  const answer = await vi.waitUntil(async () => {
    const { status, json } = await admin.put("export/", job);
    return status === 404 && json;
  }, 20_000);
  expect(answer.message).toMatch(/couldn't be made/);
}, 60_000);

/**
 * The server must have stopped before the store is opened here, and the store must be closed
 * before the new server opens the same folder. The new server may listen at another address, so
 * the shared clients are pointed to it; a client that a test signed in for itself is not.
 */
async function restart(meanwhile?: (store: Store) => Promise<void>): Promise<void> {
  await examples.server.stop();
  const store = await openStore(examples.server.dataFolder);
  await meanwhile?.(store);
  await store.close();
  examples.server = await startTestServer(examples.server.dataFolder);
  for (const client of [admin, examples.inspector, examples.partner])
    client.address = examples.server.address;
}

test("a mail goes out once, in the caller's name, with its print, and takes no foreign attachment", async () => {
  const email = {
    from: "boss@x.example",
    to: ["a@x.example"],
    bcc: ["b@x.example"],
    subject: "Hi\nTo: c@x.example",
  };
  // All calls have the same key. The two refused ones don't use it up: the first valid call still
  // sends the mail, and the second gets 200 without sending another.
  const send = (changes = {}) =>
    admin.send(
      "POST",
      "export/emailpdf/",
      { formIds: [formId], email: { ...email, ...changes } },
      { "Idempotency-Key": "once" },
    );
  expect((await send({ to: ["nobody"] })).status).toBe(400);
  expect((await send({ attachmentIds: ["1"] })).status).toBe(404);
  expect([(await send()).status, (await send()).status]).toEqual([200, 200]);

  const outbox = join(examples.server.dataFolder, "outbox");
  // One valid mail leaves two files, the print and the message, and sorting puts the print first.
  // Anything in `more` would be a second mail or a remnant of a refused one.
  const [print, mail, ...more] = (await readdir(outbox)).sort();
  expect(more).toEqual([]);
  expect(print).toMatch(/-1 2026-03-01\.pdf$/);
  // The sender is the signed-in user, whatever `from` says. The line break in the subject has
  // become a space, so the text after it stays part of the subject and adds no recipient.
  expect((await readFile(join(outbox, mail), "utf8")).split("\n").slice(0, 4)).toEqual([
    "From: admin@vexo.example",
    "To: a@x.example",
    "Bcc: b@x.example",
    "Subject: Hi To: c@x.example",
  ]);

  // Many file systems allow 255 bytes for a name, and this title alone has 300.
  const titled = (await admin.post("form/", { templateId: inspection.templateId, title: "x".repeat(300) }))
    .json;
  const answer = await admin.post("export/emailpdf/", { formIds: [titled.formId], email });
  expect(answer.status, "its print fits into a folder").toBe(200);
});
