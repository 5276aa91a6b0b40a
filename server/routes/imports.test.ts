/*
 * Runs spreadsheet imports against a live example server over HTTP: a CSV text or a workbook is
 * uploaded as a job, the message the job ends with is split into lines, and the stored documents
 * are fetched by a search for their order number. The tests share this one server and what earlier
 * tests stored on it, so order numbers are picked to keep a test's documents apart. Many tests use
 * the import that is there from the start; where other fields are needed, addImport posts a
 * template and a mapping first. A message usually opens with the count of created documents, and
 * notes on columns, known lines, left-out lines and rounding follow.
 */
import { strFromU8, strToU8, unzipSync, zipSync } from "fflate";
import { readSheet } from "read-excel-file/node";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import writeExcelFile from "write-excel-file/node";
import { ManualClock, setClock } from "../../src/base/dates/clock.ts";
import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import type { ListBinding } from "../../src/base/templates/KeyMapRow.ts";
import type { PageComponent } from "../../src/base/templates/PageComponent.ts";
import { rebuildDataSchema } from "../../src/base/templates/rebuildDataSchema.ts";
import { enteredTexts } from "../../src/base/testing/enteredTexts.ts";
import { type Examples, signInExamples } from "../testing/signInExamples.ts";
import { TestClient } from "../testing/TestClient.ts";

let examples: Examples;
let importId: string;

beforeAll(async () => {
  examples = await signInExamples();
  // Read before a test adds further imports. Later tests take the first entry of this list again
  // and expect the same import, so it has to stay in front.
  ({ importId } = (await examples.admin.get("import/info/")).json[0]);
});
afterAll(() => examples.server.end());

/**
 * Returns the bare response, so that a test can look at the status or take the session id itself.
 * The default client is looked up at each call, which matters because examples is empty until
 * beforeAll has run.
 */
function upload(
  content: string | Buffer,
  client: TestClient = examples.admin,
  headers = {},
  path = `${importId}/job/`,
): Promise<Response> {
  const body = new FormData();
  // A Blob writes a string as UTF-8. A test about another encoding must therefore pass a Buffer,
  // whose bytes go out unchanged.
  body.append("file", new Blob([typeof content === "string" ? content : new Uint8Array(content)]), "file");
  // No content type is given here: fetch derives it from the form data, together with the boundary
  // between its parts.
  return fetch(`${client.address}/api/import/${path}`, {
    method: "POST",
    headers: { ...client.identity, ...headers },
    body,
  });
}

/**
 * Two requests: the upload answers with a session id while the job may still run, and the request
 * for that job is held until it has ended. What comes back is the job's last state, with msg and,
 * where the import asks something, question. The query sets how repeated lines are treated.
 */
async function endOf(content: string | Buffer, id: string, query = "") {
  const { sessionId } = await (await upload(content, examples.admin, {}, `${id}/job/${query}`)).json();
  return (await examples.admin.get(`import/job/${sessionId}`)).json;
}

/**
 * The first line is normally the count, so notes[1] is the first remark. A message without remarks
 * gives an array of one.
 */
async function imported(content: string | Buffer, id = importId, query = ""): Promise<string[]> {
  return (await endOf(content, id, query)).msg.split("\n");
}

/**
 * Takes the first document the search finds. Without a hit the destructuring throws, so a test
 * fails here and not in a later comparison.
 */
async function dataOf(order: string): Promise<DataEntry[]> {
  const [{ formId }] = (await examples.admin.get(`form/?search=${order}`)).json.forms;
  return (await examples.admin.get(`form/${formId}`)).json.data;
}

/**
 * Turns the entries into an object, which hides their order and lets the last of two entries with
 * one key win. Where that matters, tests compare dataOf instead.
 */
async function valuesOf(order: string): Promise<object> {
  return Object.fromEntries((await dataOf(order)).map(({ k, v }) => [k, v]));
}

test("each line of a CSV file becomes a document, and wrong ones are named", async () => {
  const lines = [
    "Order No.;supplier;lot;date;Nonsense;inspector;sample",
    "IM-1001;lot;1,200;1.3.2026;x;René;5",
    "",
    "IM-1002;Nobody",
    "IM-1003;;12 pcs",
    "IM-1004;;;2026-02-30",
    "IM-1020;;10;1.3.2026;;Ann;;",
    "IM-1021;;;1.3.2026;;Ann;5;000",
  ];
  // In latin1 the é is a single byte that is not valid UTF-8 at this place, so the import has to
  // recognise the older encoding by itself.
  expect(await imported(Buffer.from(lines.join("\r\n"), "latin1"))).toEqual([
    "2 documents created.",
    "Columns without a field of their own: Nonsense, sample",
    expect.stringMatching(/^Line 4 .*"Nobody"/),
    expect.stringMatching(/^Line 5 .*"12 pcs"/),
    expect.stringMatching(/^Line 6 .*"2026-02-30"/),
    expect.stringMatching(/^Line 8 .* more cells/),
  ]);
  // The cell says "lot" in small letters, yet the list's own value is stored, with the name, city
  // and contact that belong to it. 1,200 became 1200 and 1.3.2026 the first of March.
  expect(await valuesOf("IM-1001")).toEqual({
    order: "IM-1001",
    supplier: "LOT",
    "supplier-display": "Lotus Garment Works",
    "supplier-city": "Da Nang",
    "supplier-contact": "Lan Pham",
    lot: 1200,
    date: "2026-03-01",
    inspector: "René",
    // What its formulas make of that, as when somebody types it.
    ...{ critical: 0, major: 0, minor: 0, proposal: "Accepted", shipped: 0 },
  });
});

// The second string of a row holds one character per byte, and latin1 turns it into exactly these
// bytes. They are what the Windows code pages for Central European, Turkish and Cyrillic text, and
// GBK for Chinese, make of the name.
test.each([
  ["Łukasz Dąbrowski", "\xa3ukasz D\xb9browski"],
  ["Yıldız", "Y\xfdld\xfdz"],
  ["Иванов", "\xc8\xe2\xe0\xed\xee\xe2"],
  ["检验", "\xbc\xec\xd1\xe9"],
])("%s is refused as a spreadsheet program of that country writes it", async (_name, written) => {
  const notes = await imported(Buffer.from(`order\n${written}`, "latin1"));
  // Read in the wrong code page the names would be stored garbled, so no document is made and the
  // note says which format to save in.
  expect(notes).toEqual(["0 documents created.", expect.stringContaining("CSV UTF-8")]);
});

test("letters that other countries write otherwise are shown as they were read", async () => {
  // Byte 80 is the euro sign in Windows-1252 but a control character in strict latin1. Expecting
  // "€" below pins down which of the two the import reads. The note quotes a word with such a
  // letter, so that a person can judge the guess.
  const notes = await imported(Buffer.from("order;inspector\nIM-1022;S\xf8ren \x80", "latin1"));
  expect(notes).toEqual(["1 document created.", expect.stringContaining('as in "Søren".')]);
  expect(await valuesOf("IM-1022")).toMatchObject({ inspector: "Søren €" });
});

test("of two columns for one field the first counts, and a button without a name is chosen by its label", async () => {
  // The buttons have a key and no keyName. Choosing one is therefore stored as true under the
  // button's own key, and nothing is stored under "verdict".
  const items = ["Good", "Bad"].map((boxLabel) => ({
    xtype: "radio",
    key: boxLabel.toLowerCase(),
    boxLabel,
  }));
  const id = await addImport([
    { xtype: "textfield", key: "order" },
    { xtype: "radiogroup", key: "verdict", shallow: true, items },
  ]);
  // Three headers differ only in case. The exact "order" takes the field, and the other two are
  // reported with their contents unused. The column "good" names the button itself, so it is not
  // among the unknown ones.
  const lines = ["order;verdict;Order;ORDER;good", "IM-1011;good;IM-1012;IM-1013;yes"];
  expect(await imported(lines.join("\n"), id)).toEqual([
    "1 document created.",
    "Columns without a field of their own: Order, ORDER",
  ]);
  // Compared as raw entries, because two columns speak for the same button here and a second entry
  // for "good" would vanish in valuesOf.
  expect(await dataOf("IM-1011")).toEqual([
    { k: "order", v: "IM-1011" },
    { k: "good", v: true },
  ]);
});

test("the map shows imported documents where their field says", async () => {
  // One of the two lines gets through: a place needs coordinates, and a town's name is none. The
  // comma inside the cell doesn't split it, as the file is separated by semicolons.
  expect(await imported("order;place\nIM-1301;60.3913, 5.3221\nIM-1302;Bergen")).toContain(
    "1 document created.",
  );
  const [{ location }] = (await examples.admin.get("form/?search=IM-1301")).json.forms;
  // People write latitude first, while the stored coordinates have the longitude first, as in
  // GeoJSON.
  expect(location).toEqual({ coordinates: [[5.3221, 60.3913]] });
});

test("what a field refuses is named with the reason, and left out", async () => {
  // All three lines can share one order number, since none of them becomes a document.
  const lines = ["order;lot;place", "IM-1009;1.25", "IM-1009;1", "IM-1009;;nowhere"];
  expect(await imported(lines.join("\n"))).toEqual([
    "0 documents created.",
    expect.stringMatching(/^Line 2 .*"1.25" doesn't fit "lot": Whole numbers only/),
    expect.stringMatching(/^Line 3 .*: At least 2/),
    expect.stringMatching(/^Line 4 .*"nowhere"/),
  ]);
});

test.each([
  ["order;lot;mass\nNU-1;10.000;12,5", { lot: 10_000, mass: 12.5 }],
  ['order,lot,mass\nNU-2,"10,000",1.234', { lot: 10_000, mass: 1.234 }],
  ["order;lot\nNU-3;1.250", { lot: 1250 }],
  ["order;lot\nNU-6;1.000\n;1.500", { lot: 1000 }],
  ["order;lot\nNU-4;10.000", '"10.000" can mean 10 or 10000.'],
  ["order;mass\nNU-5;1.234\n;12.5\n;12,5", '"1.234" can mean 1.234 or 1234.'],
])("the numbers of %j are read as they were meant, or refused", async (file, expected) => {
  const id = await addImport([
    { xtype: "textfield", key: "order" },
    { xtype: "numberfield", key: "lot", decimalPrecision: 0 },
    { xtype: "numberfield", key: "mass", decimalPrecision: 3 },
  ]);
  const notes = await imported(file, id);
  // A string as expectation means a refusal, which follows the count as the second line of the
  // message. Otherwise the order number is cut from the file itself, "NU-" and one digit, so a
  // longer number would not be found.
  if (typeof expected === "string") expect(notes[1]).toContain(`Line 2 was left out: ${expected}`);
  else
    expect(await valuesOf(file.slice(file.indexOf("NU-"), file.indexOf("NU-") + 4))).toMatchObject(expected);
});

test("however many lines are wrong, each is named: a whole file sent again would make the others twice", async () => {
  const isWrong = (line: number) => line % 2 === 0 || line > 3000;
  const lines = Array.from({ length: 3099 }, (_, index) => `IM-1010;${isWrong(index + 2) ? "1" : "2"}`);
  const notes = await imported(["order;lot", ...lines].join("\n"), importId, "?repeated=import");
  expect([notes.length, notes[20]]).toEqual([22, expect.stringMatching(/^Line 40 /)]);
  // Of the 1580 others the first thousand are listed by number, from 42 to 42 + 2 * 999 = 2040.
  const even = Array.from({ length: 1000 }, (_, index) => 42 + 2 * index);
  expect(notes[21]).toBe(`1580 more lines were left out: ${even.join(", ")}, and more after line 2040.`);
  expect((await imported(`order;lot\n${"IM-1099;1\n".repeat(25)}`)).at(-1)).toBe(
    "5 more lines were left out: 22-26.",
  );
});

/**
 * The names are built to collide. "Béta" is the second item's own name and also a translation of
 * the first, and the third differs from it only in case. The "The First" of the first item
 * contains a no-break space, and "Others" is a group with an item below it.
 */
const greek = [
  { id: "1", t: "Alpha", v: "A", tr: { en: "The\u00a0First", de: "Béta", fr: "Premier" } },
  { id: "2", t: "Béta", v: "B" },
  { id: "3", t: "BÉTA", v: "C" },
  { id: "4", t: "Others", items: [{ id: "5", t: "Délta" }] },
];
/**
 * With forceSelection a text must name an item of the list, and the item's v is stored. Without it
 * a combo keeps an unknown text as it is, as the row with "Omega" shows.
 */
const choice = { xtype: "combo", forceSelection: true };
/**
 * The label has markup that a person never types, so "not passed" has to match without it. The
 * button's keyName is accepted as well and is what gets stored, under the key of the group.
 */
const verdict = {
  xtype: "radiogroup",
  shallow: true,
  items: [{ xtype: "radio", keyName: "no", boxLabel: "<b>Not</b> passed" }],
};
/** What a field makes of a text, or why it is refused. */
const typed: [settings: PageComponent, text: string, stored: unknown, reason?: string][] = [
  [{ xtype: "datefield", maxValue: "0" }, "2026-03-02", undefined, ": Not after 2026-03-01"],
  [{ xtype: "datefield", maxValue: "0" }, "2026-03-01", "2026-03-01"],
  [{ xtype: "datefield", minValue: -1 }, "2026-02-27", undefined, ": Not before 2026-02-28"],
  [{ xtype: "timefield", minValue: "8:00" }, "7:59", undefined, ": Not before 08:00"],
  [{ xtype: "textfield", regex: "^[A-Z]+$" }, "ab", undefined, ": The text doesn't have the expected form."],
  [{ xtype: "textfield", regex: "^[A-Z]+$" }, "AB", "AB"],
  [{ xtype: "timefield" }, "08:30:00", "08:30"],
  [{ xtype: "datefield" }, "01 Mar 2026", "2026-03-01"],
  [{ xtype: "datefield" }, "2026-03-01 00:00:00", "2026-03-01"],
  [{ xtype: "numberfield" }, "1e3", 1000],
  [{ xtype: "numberfield" }, "#DIV/0!", undefined, "."],
  [choice, "alpha", "A"],
  [choice, "the  first", "A"],
  [choice, "premier", "A"],
  [choice, "Béta", "B"],
  [choice, "BÉTA", "C"],
  [choice, "beta", undefined, "."],
  [{ xtype: "combo" }, "Omega", "Omega"],
  [{ xtype: "vexo-treecombo", forceSelection: true }, "Others", undefined, "."],
  [verdict, "not passed", "no"],
  [verdict, "no", "no"],
  [verdict, "perhaps", undefined, "."],
];

test("an import stores what a field takes when it is typed, and names the rest", async () => {
  const { listId } = (await examples.admin.post("list/", { name: "Greek", valueField: true, items: greek }))
    .json;
  // Each row gets a field of its own, numbered by its position. The key names the column and the
  // stored value, while the itemId is what a list is bound to.
  const fields = typed.map(([settings], at) => ({ ...settings, key: `f${at}`, itemId: `_f${at}` }));
  const lists = fields
    .filter(({ xtype }) => xtype.endsWith("combo"))
    .map(({ itemId }): ListBinding => ({ key: itemId, listId, type: "user" }));
  const id = await addImport([{ xtype: "textfield", key: "order" }, ...fields], lists);

  // Puts the text under its own field and leaves the other cells empty. For at = 2 that is
  // "TY-12;;;" and the text, the fourth column, which is f2. Counting from 10 gives all numbers
  // two digits, so that no order number is the beginning of another.
  const lines = typed.map(([, text], at) => `TY-${10 + at}${";".repeat(at + 1)}${text}`);
  const header = ["order", ...fields.map(({ key }) => key)].join(";");
  // Registered before the clock is changed, so it also runs when an expectation fails and later
  // tests are not left with this date.
  onTestFinished(() => setClock());
  // Limits such as "0" and -1 count in days from today. With this clock they mean 2026-03-01 and
  // 2026-02-28, the dates in the expected reasons.
  setClock(new ManualClock(Date.parse("2026-03-01T12:00:00Z")));
  const notes = await imported([header, ...lines].join("\n"), id);
  // A row without a stored value is a refusal. Its reason brings its own punctuation, either ": "
  // with a text or just ".", and is appended unchanged. With more than 20 refused rows the message
  // would sum up the rest and no longer equal this list.
  const refused = typed.flatMap(([, text, stored, reason], at) =>
    stored === undefined ? `Line ${at + 2} was left out: "${text}" doesn't fit "f${at}"${reason}` : [],
  );
  expect(notes).toEqual([`${typed.length - refused.length} documents created.`, ...refused]);
  for (const [at, [, , stored]] of typed.entries())
    if (stored !== undefined) expect(await valuesOf(`TY-${10 + at}`)).toMatchObject({ [`f${at}`]: stored });
});

test.each([".", ","])("a file with the decimal mark %s gives fields what typing gives them", async (mark) => {
  const name = `MK-${mark === "." ? 1 : 2}`;
  const fields = enteredTexts.map(([field], at) => ({ ...field, key: `f${at}` }));
  const id = await addImport([{ xtype: "textfield", key: "order" }, ...fields]);
  // Just the number fields get the other decimal mark. A dot in a date or a text belongs to the
  // value and must stay.
  const texts = enteredTexts.map(([{ xtype }, text]) =>
    xtype === "numberfield" ? text.replace(".", mark) : text,
  );
  // A typed number is rounded in sight of its user; nobody would see that here.
  const rounded = enteredTexts.findIndex(([{ decimalPrecision }]) => decimalPrecision === 0);
  // The field for whole numbers gets a line to itself, because a refused cell costs the whole
  // line. The first data line has everything else and must succeed; the second has nothing but the
  // order and that number. The shared examples must contain such a field, or findIndex gives -1
  // and the wrong cell is emptied.
  const lines = [
    ["order", ...fields.map(({ key }) => key)],
    [name, ...texts.with(rounded, "")],
    [name, ...texts.map((text, at) => (at === rounded ? text : ""))],
  ];
  expect(await imported(lines.map((cells) => cells.join(";")).join("\n"), id)).toEqual([
    "1 document created.",
    `Line 3 was left out: "${texts[rounded]}" doesn't fit "f${rounded}": Whole numbers only`,
  ]);
  const stored = enteredTexts.flatMap(([, , value], at) => (at === rounded ? [] : [[`f${at}`, value]]));
  expect(await valuesOf(name)).toEqual({ order: name, ...Object.fromEntries(stored) });
});

test("where a rule narrows a list, a name stands for what the field offers in that document", async () => {
  // Both items have the same name and the same value and differ in f alone, so neither "Other" nor
  // "2" tells which was meant.
  const items = ["US", "DE"].map((f) => ({ id: f, t: "Other", v: "2", f }));
  const { listId } = (await examples.admin.post("list/", { name: "Towns", valueField: true, items })).json;
  const fields = ["order", "land"].map((key) => ({ xtype: "textfield", key }));
  const lists: ListBinding[] = [{ key: "_town", listId, type: "user" }];
  const conditionalStyles = [{ rule: "{land}", fields: ["town"], config: { filterValue: null } }];
  const id = await addImport([...fields, { ...choice, key: "town", itemId: "_town" }], lists, {
    conditionalStyles,
  });
  expect(await imported("town;order;land\nOther;NR-1;DE\nother;NR-2;\nOther;NR-3;FR", id)).toEqual([
    "2 documents created.",
    'Line 4 was left out: "Other" doesn\'t fit "town".',
  ]);
  // The stored filter is the proof of the choice, as the value is "2" either way. Without a land
  // the first item of that name counts, here the one for US.
  expect(await valuesOf("NR-1")).toMatchObject({ town: "2", "town-filter": "DE" });
  expect(await valuesOf("NR-2")).toMatchObject({ town: "2", "town-filter": "US" });
});

test("a field whose list is a data view takes the value of the row that is named", async () => {
  const { admin } = examples;
  // These two documents become the rows of the data view. They share the inspector on purpose, so
  // the value to be stored can't identify a row; the order, which the field shows, must do it.
  await imported("order;inspector\nIM-2001;Zoë\nIM-2002;Zoë");
  const [{ defaultTemplateId: templateId }] = (await admin.get("import/info/")).json;
  const projection = { templateProjections: [{ templateId, keys: { name: "inspector", order: "order" } }] };
  const { dataViewId: listId } = (await admin.post("dataviews/", { name: "Inspectors", projection })).json;
  // The field shows a row's order and stores its name. A cell is compared with what is shown,
  // whatever its case.
  const settings = { ...choice, dataListT: "order", dataListV: "name" };
  const lists: ListBinding[] = [{ key: "_who", listId, type: "dataview" }];
  const id = await addImport(
    [
      { ...settings, key: "who", itemId: "_who" },
      { xtype: "textfield", key: "order" },
    ],
    lists,
  );
  expect(await imported("order;who\nDV-1;im-2001\nDV-2;im-2002\nDV-3;IM-2009", id)).toEqual([
    "2 documents created.",
    'Line 4 was left out: "IM-2009" doesn\'t fit "who".',
  ]);
  // Both documents store the same inspector, and the display tells which row was found.
  for (const [order, named] of Object.entries({ "DV-1": "IM-2001", "DV-2": "IM-2002" }))
    expect(await valuesOf(order)).toEqual({ order, who: "Zoë", "who-display": named });
});

test("a pattern that takes ages ends the import, not the server", async () => {
  // This pattern can divide 40 letters into groups in 2 to the power of 39 ways, and the "!" at
  // the end makes a backtracking engine try them all. The expected result is a job that ends with
  // a reason, not a line that is left out.
  const id = await addImport([{ xtype: "textfield", key: "code", regex: "^(a+)+$" }]);
  const notes = await imported(`code\n${"a".repeat(40)}!`, id);
  expect(notes).toEqual(["0 documents created.", "The pattern of a field takes too long to check."]);
});

/** A mapping for a template of one page. */
async function addImport(
  items: PageComponent[],
  lists: ListBinding[] = [],
  others = {},
  map: object[] = [],
): Promise<string> {
  const pages = [{ xtype: "page", items }];
  // The other settings come last, so a test can replace the title or add rules and translations.
  // The data schema is computed from the pages and lists alone.
  const template = {
    name: "Typed",
    titleTpl: "{order}+",
    pages,
    lists,
    ...rebuildDataSchema({ pages, lists }),
    ...others,
  };
  // The mapping refers to the template, which therefore has to be stored first. With an empty map,
  // columns find their fields by name.
  const { templateId } = (await examples.admin.post("template/", template)).json;
  return (await examples.admin.post("import/mappings/", { name: "Typed", templateId, map })).json.importId;
}

test("the starter file can be filled in and uploaded, whatever the fields' names and keys are", async () => {
  const items = ["Seams, open", "Colour", "Size"].map((t) => ({ id: t, t }));
  const { listId } = (await examples.admin.post("list/", { name: "Areas", items })).json;
  // The names are meant to clash: two fields are called "Mass", and the field x has no name while
  // another is called "X". The starter file must still give every column a header that leads back
  // to one field.
  const numbers = Object.entries({ v: "Mass", w: "Mass", "lot-size": "Lot", x: undefined, y: "X" });
  const fields = numbers.map(([key, keyName]) => ({
    ...{ xtype: "numberfield", key, keyName },
    fieldLabel: `Number ${key}`,
  }));
  const areas = ["a1", "a2"].map((key) => ({ xtype: "vexo-tagfield", key, keyName: key, itemId: key }));
  const lists = areas.map(({ itemId }): ListBinding => ({ key: itemId, listId, type: "user" }));
  const table = { xtype: "flextable", key: "notes" }; // no text makes its cells
  const id = await addImport([{ xtype: "textfield", key: "order" }, ...fields, ...areas, table], lists);
  const { url } = (await examples.admin.get(`import/${id}/excelstarter/`)).json;
  const starter = await examples.admin.open(url, examples.admin.identity);
  const [header] = await readSheet(Buffer.from(await starter.arrayBuffer()));
  // A field whose name is taken falls back to its label: the second "Mass" is "Number w", and the
  // nameless x is "Number x". The table has no column.
  expect(header).toEqual(["order", "Mass", "Number w", "Lot", "Number x", "X", "a1", "a2"]);
  // The numbers all differ, so a mix-up of columns shows. "Seams, open" is one item in spite of
  // its comma, while "size, Colour" is two, stored in the order of the cell with the list's
  // spelling.
  const line = ["IM-1005", 5, 7, 9, 11, 13, "Seams, open", "size, Colour"];
  const filled = await writeExcelFile([header.map(String), line]).toBuffer();
  expect(await imported(filled, id)).toEqual(["1 document created."]);
  expect(await valuesOf("IM-1005")).toEqual({
    ...{ order: "IM-1005", v: 5, w: 7, "lot-size": 9, x: 11, y: 13 },
    ...{ "a1.0._": "Seams, open", "a2.0._": "Size", "a2.1._": "Colour" },
  });
});

test.each(["Order;PO", "PO;Order"])(
  "of the columns %s the mapping's counts, not the field's name",
  async (heads) => {
    const map = [{ sourceKey: "PO", targetKey: "order" }];
    const id = await addImport([{ xtype: "textfield", key: "order" }], [], {}, map);
    // The row repeats the headers with PO replaced, so the cell under "Order" holds the word
    // "Order". Had that column counted, the document would have this as its order number.
    expect(await imported(`${heads}\n${heads.replace("PO", "IM-1014")}`, id)).toEqual([
      "1 document created.",
      "Columns without a field of their own: Order",
    ]);
    expect(await valuesOf("IM-1014")).toEqual({ order: "IM-1014" });
  },
);

test("a workbook may leave out where its rows and cells stand", async () => {
  const parts = unzipSync(await writeExcelFile([["order", "lot"], ["IM-1018", 12], ["IM-1019"]]).toBuffer());
  const sheet = "xl/worksheets/sheet1.xml";
  // Takes the r attribute from rows and cells. The format allows that, and a position then follows
  // from the order in the sheet.
  const bare = strFromU8(parts[sheet]).replace(/(<(?:row|c)) r="\w+"/g, "$1");
  expect(await imported(Buffer.from(zipSync({ ...parts, [sheet]: strToU8(bare) })))).toEqual([
    "2 documents created.",
  ]);
  expect(await valuesOf("IM-1018")).toMatchObject({ order: "IM-1018", lot: 12 });
});

test("a workbook's times keep their minute, and its errors are named; its days can count from 1904, and its first sheet be hidden", async () => {
  const id = await addImport([
    { xtype: "textfield", key: "order" },
    { xtype: "datefield", key: "day" },
    { xtype: "timefield", key: "start" },
    { xtype: "numberfield", key: "mass", label: "Mass, kg" },
    { xtype: "textfield", key: "sleeve", label: 'Sleeve 5"' },
    { xtype: "textfield", key: "collar", label: 'Collar 6"' },
  ]);
  // A comma inside quotes belongs to the header, and so does a quotation mark at the end of an
  // unquoted cell, as in a size in inches. Neither may swallow the cells that follow.
  for (const csv of ['"Mass, kg";order\n1.5;IM-1014', 'Sleeve 5";Collar 6"\na;b'])
    expect(await imported(csv, id), csv).toEqual(["1 document created."]);
  const dated = (date: string) => ({ value: new Date(date), type: Date, format: "yyyy-mm-dd hh:mm" });
  // With days counted from 1904 the same serial number means a date 1462 days later, so 2022-03-01
  // is read as 2026-03-02. 08:07 is 487/1440 of a day, which a floating-point number can't hold
  // exactly; cutting instead of rounding could give 08:06.
  const moment = dated("2022-03-01T08:07Z");
  // The last row holds a time without a day, since it lies within day zero of the calendar. A date
  // field can't take that, and the message shows it as "08:30".
  const rows = [
    ["order", "day", "start", "mass"],
    ["IM-1012", moment, moment, 1.5],
    ["IM-1013", moment, moment, "#DIV/0!"],
    ["IM-1015", dated("1899-12-30T08:30Z")],
  ];
  const parts = unzipSync(await writeExcelFile(rows).toBuffer());
  const change = (name: string, pattern: RegExp, text: string) => {
    parts[name] = strToU8(strFromU8(parts[name]).replace(pattern, text));
  };
  // Replaces the workbook's properties, or inserts them before the sheets if there are none. The
  // second alternative matches a position and takes no text away.
  change("xl/workbook.xml", /<workbookPr[^<>]*>|(?=<sheets)/, '<workbookPr date1904="true"/>');
  // The hidden sheet is put in front and refers to no existing part, so trying to read it instead
  // of the visible one would fail.
  change("xl/workbook.xml", /(?<=<sheets>)/, '<sheet name="Old" sheetId="9" state="hidden" r:id="none"/>');
  // Makes the text in D3 a real error cell. The stored number was an index into the shared texts
  // and has to give way to the error's name.
  change("xl/worksheets/sheet1.xml", /(<c r="D3"[^<>]*) t="s"([^<>]*>)<v>\d+/, '$1 t="e"$2<v>#DIV/0!');
  expect(await imported(Buffer.from(zipSync(parts)), id)).toEqual([
    "1 document created.",
    'Line 3 was left out: "#DIV/0!" doesn\'t fit "mass".',
    'Line 4 was left out: "08:30" doesn\'t fit "day".',
  ]);
  expect((await examples.admin.get("form/?search=IM-1012")).json.forms[0].title).toBe("IM-1012");
  expect(await valuesOf("IM-1012")).toEqual({
    order: "IM-1012",
    day: "2026-03-02",
    start: "08:07",
    mass: 1.5,
  });
});

// The table is evaluated while the module loads, before workbookWith is reached; that works
// because function declarations are hoisted. A1 and XFD1048576 are the corners of the largest
// possible sheet, so two cells span some 17 billion. The broken file starts like a zip archive and
// is therefore taken for a workbook. In all cases the upload is accepted and the job reports the
// reason.
test.each([
  ["without a field", "a,b\n1,2", /names no field/],
  ["that is broken", "PK\x03\x04 broken", /can't be read/],
  ["with two cells in opposite corners", workbookWith("A1", "XFD1048576"), /too large/],
  ["of line breaks", "\n".repeat(1_000_000), /too large/],
  ["of columns", "order,".repeat(1_000_000), /too large/],
])("a file %s ends its job with the reason", async (_case, content, reason) => {
  expect(await imported(content)).toEqual(["0 documents created.", expect.stringMatching(reason)]);
});

/**
 * Builds a workbook of a single part, with one row per cell. The row number is what remains of the
 * reference without its letters: 1048576 from XFD1048576.
 */
function workbookWith(...cells: string[]): Buffer {
  const rows = cells.map((cell) => `<row r="${cell.replace(/\D/g, "")}"><c r="${cell}"><v>1</v></c></row>`);
  const sheet = strToU8(`<worksheet><sheetData>${rows.join("")}</sheetData></worksheet>`);
  return Buffer.from(zipSync({ "xl/worksheets/sheet1.xml": sheet }));
}

test("a cancel ends the held request, and the log keeps how far the job came", async () => {
  const { admin } = examples;
  // Long enough that the job is still running when the cancel arrives.
  const { sessionId } = await (await upload(`order\n${"IM-1006\n".repeat(50_000)}`)).json();
  // Not awaited yet: this request has to be waiting when the cancel is sent, because its answer is
  // what is tested.
  const held = admin.get(`import/job/${sessionId}`);
  expect((await admin.get("import/info/")).json[0].logs[0]).toMatchObject({ sessionId });
  expect((await admin.post(`import/${importId}/job/${sessionId}/cancel`)).json.isCancelled).toBe(true);
  const { msg } = (await held).json;
  const { total } = (await admin.get("form/?search=IM-1006")).json;
  expect(msg).toBe(`Cancelled${total ? ` after line ${1 + total}` : ""}.\n${total} documents created.`);
  expect((await admin.get("import/info/")).json[0].logs[0]).toEqual((await held).json);
});

test("a running import follows its template, and ends when its user may no longer import", async () => {
  const { admin, server } = examples;
  const id = await addImport([{ xtype: "textfield", key: "order" }], [], { titleTpl: "Old {order}" });
  const { defaultTemplateId: templateId } = (await admin.get("import/info/")).json.find(
    (each: { importId: string }) => each.importId === id,
  );
  const { userId, roles } = (await admin.get("users/")).json.find(
    (user: { email: string }) => user.email === "inspector@vexo.example",
  );
  // The rights are given before the sign-in and the upload, so that the job starts as one that is
  // allowed.
  await admin.put(`users/${userId}`, { roles: ["ImportAdmin"], create: "All" });
  const importer = await TestClient.signedIn(server.address, "inspector@vexo.example");
  const started = await upload(`order\n${"IM-1030\n".repeat(20_000)}`, importer, {}, `${id}/job/`);
  const { sessionId } = await started.json();
  // Gives undefined as long as there is no document, and the poll simply tries again.
  const latest = async () => (await admin.get(`form/?template=${templateId}&limit=1`)).json.forms[0]?.title;
  await expect.poll(latest, { timeout: 20_000 }).toBe("Old IM-1030");

  const template = (await admin.get(`template/${templateId}`)).json;
  // Changed while the job runs. Documents made from then on must get the new title, so the job
  // can't keep using the template it started with.
  await admin.put(`template/${templateId}`, { ...template, titleTpl: "New {order}" });
  await expect.poll(latest, { timeout: 20_000 }).toBe("New IM-1030");

  // Sets the account back to the roles it had, which takes the right to import away in the middle
  // of the job. The next request returns once the job has noticed and stopped.
  await admin.put(`users/${userId}`, { roles, create: "" });
  const [ending, created, reason] = (await admin.get(`import/job/${sessionId}`)).json.msg.split("\n");
  const { total } = (await admin.get(`form/?template=${templateId}&limit=1`)).json;
  expect([ending, created]).toEqual([`Interrupted after line ${1 + total}.`, `${total} documents created.`]);
  expect(reason).toMatch(/no right to import/);
});

test("an upload that comes again is the same job, unless that was cancelled", async () => {
  // The job must not finish between the uploads, or this would test a finished one, which follows
  // other rules.
  const lines = `order\n${"IM-8\n".repeat(50_000)}`;
  const send = async () => (await upload(lines, examples.admin, { "Idempotency-Key": "once" })).json();
  const first = await send();
  expect(await send()).toEqual(first);
  await examples.admin.post(`import/${importId}/job/${first.sessionId}/cancel`);
  const second = await send();
  // After the cancel the same key starts a new job, and from then on the key stands for that one.
  expect([second.sessionId === first.sessionId, await send()]).toEqual([false, second]);
  // Ends the second job too, so that it doesn't go on creating documents during the tests that
  // follow.
  await examples.admin.post(`import/${importId}/job/${second.sessionId}/cancel`);
});

test.each([
  ["is not repeated where it made documents", "order\nIM-1999", true],
  ["begins anew where it made none", "order;supplier\nIM-1999;Nobody", false],
])("a finished upload that comes again %s", async (_, lines, isSame) => {
  // The key is "true" or "false" and thus differs between the two cases, which would otherwise
  // meet each other's job.
  const send = async () => (await upload(lines, examples.admin, { "Idempotency-Key": `${isSame}` })).json();
  const { sessionId } = await send();
  // Waits for the end of the job. Whether it made documents is known only then, and that decides
  // what the second upload does.
  await examples.admin.get(`import/job/${sessionId}`);
  expect((await send()).sessionId === sessionId).toBe(isSame);
});

test("lines whose documents are there already come again only for whoever says so", async () => {
  const { admin } = examples;
  const id = await addImport([
    { xtype: "textfield", key: "order" },
    { xtype: "datefield", key: "due" },
    { xtype: "numberfield", key: "lot" },
  ]);
  const first = ["order;due;lot", "AG-1;1.3.2026;1,5", "AG-1;1.3.2026;1,5", "AG-2;;x"];
  expect((await imported(first.join("\n"), id))[0]).toBe("2 documents created.");

  // Corrected in a spreadsheet program, with its columns in another order.
  const day = { value: new Date("2026-03-01"), type: Date, format: "yyyy-mm-dd" };
  // Three equal lines meet two stored documents. Each document accounts for one line, so two are
  // known and the third is new, along with AG-2, which was refused the first time. That gives 2 of
  // 4, although the columns moved and the values are now real numbers and dates.
  const same = [1.5, "AG-1", day];
  const rows = [["lot", "order", "due"], same, same, same, [2, "AG-2"]];
  const corrected = await writeExcelFile(rows).toBuffer();
  expect(await endOf(corrected, id, "?repeated=ask")).toMatchObject({
    msg: "Nothing was imported.\n2 of 4 lines are there already.",
    question: { known: 2, lines: 4 },
  });
  const leftOut = "2 of 4 lines are there already, and left out.";
  expect(await imported(corrected, id)).toEqual(["2 documents created.", leftOut]);
  expect(await imported(corrected, id, "?repeated=import")).toEqual(["4 documents created."]);

  const { forms } = (await admin.get("form/?search=AG-2")).json;
  // The id identifies the document, so the line is known although its lot is now 3.
  const exported = `Document Id;Document;order;lot\n${forms[0].formId};AG-2;AG-2;3`;
  expect((await endOf(exported, id, "?repeated=ask")).question).toMatchObject({ known: 1, lines: 1 });
  // With both documents gone the id leads nowhere and the line counts as new. That leaves an AG-2
  // with a lot of 3, which doesn't match the 2 in the workbook, so afterwards the three AG-1 lines
  // are known and AG-2 is not.
  for (const { formId } of forms) await admin.delete(`form/${formId}`);
  expect(await imported(exported, id)).toEqual(["1 document created."]);
  expect((await endOf(corrected, id, "?repeated=ask")).question).toMatchObject({ known: 3, lines: 4 });
});

test("a line is there already where a document has what identifies it, whatever else was corrected since", async () => {
  const fields = ["order", "lot"].map((key) => ({ xtype: "textfield", key, fieldLabel: `The ${key}` }));
  const due = { xtype: "datefield", key: "due" };
  const id = await addImport([...fields, due], [], { primaryKeyStringTemplates: ["{order}"] });
  // Two deliveries of one order are two documents, in the first list and in later ones. They can be a mistake, too.
  const first = ["The  Order;lot;due", "PK-1;a", "PK-2;a", "PK-2;b", "PK-3;a", "PK-3;;never"];
  const alike = (line: number) => `1 new line has the same "The Order" as another line (line ${line}).`;
  expect((await endOf(first.join("\n"), id, "?repeated=ask")).question).toMatchObject({
    ...{ known: 0, alike: alike(4) },
  });
  expect(await imported(first.join("\n"), id)).toEqual([
    "4 documents created.",
    alike(4),
    'Line 6 was left out: "never" doesn\'t fit "due".',
  ]);
  const known = [first[0], "PK-1;changed", "PK-2;a", "PK-2;b", "PK-3;a;never"];
  const later = [...known, "PK-3;b", "PK-10;a"].join("\n");
  const differing = '2 of them differ from the document with the same "The Order" (lines 2, 5).';
  expect((await endOf(later, id, "?repeated=ask")).question).toMatchObject({ known: 4, lines: 6, differing });
  expect(await imported(later, id)).toEqual([
    "2 documents created.",
    "4 of 6 lines are there already, and left out.",
    differing,
    alike(6),
  ]);

  const many = (lot: string) => {
    const lines = Array.from({ length: 44 }, (_, at) => `PK-${100 + at};${at % 2 ? "a" : lot}`);
    return ["order;lot", ...lines].join("\n");
  };
  await imported(many("a"), id);
  const { question } = await endOf(many("b"), id, "?repeated=ask");
  expect(question.differing, "short enough for a question").toMatch(/ 38, 40, and more after line 40\)\.$/);
});

test.each([
  ["CO", ["{order}"], "order"],
  ["CI", [], "Document Id"],
])(
  "in an exported file, a copied line is new, and an edited one is named: %s",
  async (name, primaryKeyStringTemplates, column) => {
    const { admin } = examples;
    const fields = ["order", "lot", "hidden"].map((key) => ({ xtype: "textfield", key }));
    // A lot hides the third field. The documents have a value there that the file lacks, and this
    // must not count as a difference.
    const conditionalStyles = [{ rule: "{lot}", fields: ["hidden"], config: { hidden: true } }];
    const id = await addImport(fields, [], { primaryKeyStringTemplates, conditionalStyles });
    const infos: { importId: string; defaultTemplateId: string }[] = (await admin.get("import/info/")).json;
    const templateId = infos.find(({ importId }) => importId === id)?.defaultTemplateId;
    const enter = async (order: string) => {
      const data = Object.entries({ order, lot: "a", hidden: "x" }).map(([k, v]) => ({ k, v }));
      return (await admin.post("form/", { templateId, data })).json.formId;
    };
    const [first, second] = [await enter(`${name}-1`), await enter(`${name}-2`)];
    const unchanged = ["Document Id;order;lot;hidden", `${first};${name}-1;a`, `${second};${name}-2;a`];
    const { question } = await endOf(unchanged.join("\n"), id, "?repeated=ask");
    expect(question).toEqual({ known: 2, lines: 2, unknown: [] });

    // The copy with a new order number stands before the line it was copied from, and both have
    // the same id. The document must go to the line that matches it fully, not to the first one
    // that names it.
    const edited = [unchanged[0], `${first};${name}-3;a`, unchanged[1], `${second};${name}-2;b`];
    const notes = await imported(edited.join("\n"), id);
    expect(notes.slice(0, 3)).toEqual([
      "1 document created.",
      "2 of 3 lines are there already, and left out.",
      `1 of them differs from the document with the same "${column}" (line 4).`,
    ]);
    expect(await valuesOf(`${name}-3`)).toEqual({ order: `${name}-3`, lot: "a" });
  },
);

test("of known lines with a list item's former name, those are named that were changed besides", async () => {
  const { admin } = examples;
  const list = { name: "Vendors", valueField: true, items: [{ id: "1", t: "Lotus", v: "LOT" }] };
  const { listId } = (await admin.post("list/", list)).json;
  const fields = [
    { xtype: "textfield", key: "order" },
    { xtype: "numberfield", key: "lot" },
  ];
  const vendor = { ...choice, key: "vendor", itemId: "_vendor" };
  const id = await addImport([...fields, vendor], [{ key: "_vendor", listId, type: "user" }], {
    primaryKeyStringTemplates: ["{order}"],
  });
  await imported("order;vendor;lot\nFN-1;Lotus;5\nFN-2;Lotus;5", id);
  await admin.put(`list/${listId}`, { ...list, items: [{ id: "1", t: "Lotus Ltd.", v: "LOT" }] });
  expect(await imported("order;vendor;lot\nFN-1;Lotus;5\nFN-2;Lotus;6", id)).toEqual([
    "0 documents created.",
    "2 of 2 lines are there already, and left out.",
    '1 of them differs from the document with the same "order" (line 3).',
  ]);
});

test("whoever wants to be asked is shown unknown columns before there are documents", async () => {
  const lines = "order;Nonsense\nIM-1041;x";
  // An unknown column is reason enough to ask, even with no known line. Without the query the same
  // file is imported at once.
  expect(await endOf(lines, importId, "?repeated=ask")).toMatchObject({
    msg: "Nothing was imported.\nColumns without a field of their own: Nonsense",
    question: { known: 0, lines: 1, unknown: ["Nonsense"] },
  });
  expect((await imported(lines))[0]).toBe("1 document created.");
});

test("a workbook reads as people see it: cells can be merged, headers broken or translated", async () => {
  const fields = [
    { xtype: "textfield", key: "order" },
    { xtype: "textfield", key: "vendor", fieldLabel: "Vendor Name" },
    { xtype: "numberfield", key: "price", fieldLabel: "Unit Price" },
  ];
  const translations = { de: [{ k: "price", tr: { fieldLabel: "Stückpreis" } }] };
  const id = await addImport(fields, [], { translations });
  // The merged cell reaches one row further than the orders do. ME-2 gets its vendor from it,
  // while the empty row below must not become a document just because the merge covers it.
  const vendor = { value: "Lotus", rowSpan: 3 };
  const data = [["order", "Vendor\n Name", "Stückpreis"], ["ME-1", vendor, 12.35], ["ME-2"], []];
  // The third sheet is empty and so isn't mentioned as unread. The "&" is escaped within the
  // workbook and has to appear plainly in the note.
  const sheets = ["R & D", "2017", "Empty"].map((sheet, index) => ({ sheet, data: index < 2 ? data : [] }));
  const parts = unzipSync(await writeExcelFile(sheets).toBuffer());
  // An empty, merely formatted cell in the last possible row. It must neither make the sheet too
  // large nor add a line.
  const [first, stray] = ["xl/worksheets/sheet1.xml", '<row r="1048576"><c r="A1048576" s="0"/></row>'];
  parts[first] = strToU8(strFromU8(parts[first]).replace("</sheetData>", `${stray}</sheetData>`));
  expect(await imported(Buffer.from(zipSync(parts)), id)).toEqual([
    "2 documents created.",
    'Only the first sheet, "R & D", was read. To import another one, move it to the front: "2017"',
  ]);
  expect(await valuesOf("ME-1")).toEqual({ order: "ME-1", vendor: "Lotus", price: 12.35 });
  expect(await valuesOf("ME-2")).toEqual({ order: "ME-2", vendor: "Lotus" });
});

test("a workbook's numbers are only rounded to what the sheet shows, and the import says so", async () => {
  const id = await addImport([
    { xtype: "textfield", key: "order" },
    { xtype: "numberfield", key: "pieces", decimalPrecision: 0 },
    { xtype: "numberfield", key: "price" },
    { xtype: "numberfield", key: "mass", decimalPrecision: 4 },
  ]);
  const shown = (value: number, format?: string) => ({ value, format });
  // The first number is the column, and a missing third value means a refusal. Rounding needs a
  // format that shows no more decimals than the field takes: "0.00" gives 12.35 for the price,
  // while "0.000" is refused there and so is "0.00" for whole pieces. The mass takes four
  // decimals, so 0.0345 stays as it is although the sheet shows 0.03. Without a format, remnants
  // of arithmetic such as 0.1 + 0.2 and 10 / 3 still fit the price.
  const cells: [number, object | number, stored?: unknown][] = [
    [1, 0.4],
    [2, 0.4, 0.4],
    [2, 0.0345],
    [2, 0.1 + 0.2, 0.3],
    [2, shown(12.345678, "0.00"), 12.35],
    [2, shown(0.0345, '_-* #,##0.00 "€"_-;[Red]-#,##0.00 "€"'), 0.03],
    [2, shown(12.345678, "0.000")],
    [1, shown(12.345678, "0.00")],
    [1, shown(36.9996, "#,##0"), 37],
    [2, shown(0.125, "0.0%")],
    [3, shown(0.0345, "0.00"), 0.0345],
    [2, 10 / 3, 3.33],
    [1, 10 / 3],
  ];
  const lines = cells.map(([column, cell], at) =>
    [`SH-${10 + at}`, null, null, null].with(column, cell as never),
  );
  const notes = await imported(
    await writeExcelFile([["order", "pieces", "price", "mass"], ...lines]).toBuffer(),
    id,
  );
  // Seven of the 13 lines pass. The last note gives one example per field and leaves out the 0.1 +
  // 0.2 and the mass, where nothing visible was changed.
  expect(notes).toEqual([
    "7 documents created.",
    'Line 2 was left out: "0.4" doesn\'t fit "pieces": Whole numbers only',
    'Line 4 was left out: "0.0345" doesn\'t fit "price": At most 2 decimals',
    'Line 8 was left out: "12.345678" doesn\'t fit "price": At most 2 decimals',
    'Line 9 was left out: "12.345678" doesn\'t fit "pieces": Whole numbers only',
    'Line 11 was left out: "0.125" doesn\'t fit "price": At most 2 decimals',
    'Line 14 was left out: "3.33333333333333" doesn\'t fit "pieces": Whole numbers only',
    'Rounded as the sheet shows them: "price" (0.0345 is 0.03), "pieces" (36.9996 is 37)',
  ]);
  // Comparing all values shows that a document has nothing but its order and this one number.
  for (const [at, [column, , stored]] of cells.entries())
    if (stored !== undefined)
      expect(Object.values(await valuesOf(`SH-${10 + at}`)), `${column}`).toEqual([`SH-${10 + at}`, stored]);
});

test("a workbook's codes keep their zeros, and a file for spreadsheet programs says nothing of how it is written", async () => {
  const id = await addImport([
    { xtype: "textfield", key: "order" },
    { xtype: "textfield", key: "code" },
    { xtype: "numberfield", key: "lot" },
  ]);
  // The same cell serves a text field and a number field: the text is what the sheet shows,
  // "00040", and the number is the value behind it, 40.
  const code = { value: 40, format: "00000" };
  await imported(
    await writeExcelFile([
      ["order", "code", "lot"],
      ["ZE-1", code, code],
    ]).toBuffer(),
    id,
  );
  expect(await valuesOf("ZE-1")).toMatchObject({ code: "00040", lot: 40 });
  // The first line tells a spreadsheet program the separator and is not the header. The form
  // ="00040" protects the zeros from such a program, and neither the sign nor the quotes may reach
  // the document.
  await imported('sep=;\r\norder;code;lot\r\nZE-2;="00040";1,5', id);
  expect(await valuesOf("ZE-2")).toMatchObject({ code: "00040", lot: 1.5 });
});

test("importing takes the role", async () => {
  // The two accounts are refused differently: one is told that it may not, the other gets the
  // answer for something that doesn't exist.
  expect((await upload("order\nIM-7", examples.inspector)).status).toBe(403);
  expect((await upload("order\nIM-7", examples.partner)).status).toBe(404);
});
