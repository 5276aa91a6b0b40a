/*
 * Checks data views over HTTP, from their definition and queries to access rights and deletion.
 * The setup creates one view over an example document, and the query helper asks that view unless
 * a test names another. The tests share one server and its documents and depend on their order:
 * the one that edits the shared document puts it back, and the shared view is deleted only in the
 * last test.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Examples, signInExamples } from "../testing/signInExamples.ts";

let examples: Examples;
let inspection: { formId: string; templateId: string };
let definition: object;
let dataViewId: string;

beforeAll(async () => {
  examples = await signInExamples();
  [inspection] = (await examples.admin.get("form/?search=open seam")).json.forms;
  // Names in the view stand on the left, keys of the form on the right. Answers use the names in
  // lower case, and a dot in a name opens a nested list. Pieces and Items.Pieces read the same
  // key, once as a single list for the document and once line by line.
  const keys = {
    Order: "order",
    Lot: "lot",
    Day: "date",
    Accepted: "accepted",
    Photo: "overview",
    Pieces: "findings.pieces",
    "Items.Pieces": "findings.pieces",
    "Items.Steps.Text": "findings.actions.action",
  };
  const projection = { templateProjections: [{ templateId: inspection.templateId, keys }] };
  definition = { name: "Mine", isTql: true, tqlQuery: "SELECT 1", projection };
  dataViewId = (await examples.admin.post("dataviews/", definition)).json.dataViewId;
});
afterAll(() => examples.server.end());

/**
 * The body is spread last, so a dataViewId in it takes the place of the shared one. Tests with
 * views of their own rely on this.
 */
const query = async (body: object) =>
  (await examples.admin.post("dataviews/query", { dataViewId, ...body })).json;
const rows = async (body: object): Promise<Record<string, unknown>[]> => (await query(body)).projection.data;

test("a view lays documents out as flat or nested rows, under its own names", async () => {
  const formIds = [inspection.formId];
  const { projection } = await query({ formIds, format: "flat" });
  // The field is announced once, without a place, although the flat rows number their lines from
  // 0, as in items.1.pieces.
  expect(projection.fields).toContainEqual({ name: "items.pieces", type: "number" });
  expect(projection.data).toMatchObject([
    {
      _id: inspection.formId,
      order: "FO-10231",
      photo: expect.stringContaining("signature="),
      pieces: [7, 2],
      "items.1.pieces": 2,
      "items.0.steps.1.text": "Check all jackets of the lot",
    },
  ]);
  // An empty object matches any step here, so only the second step's text is checked. The lengths
  // of the lists still have to agree.
  expect(await rows({ formIds, format: "nested" })).toMatchObject([
    {
      _formIds: formIds,
      items: [{ pieces: 7, steps: [{}, { text: "Check all jackets of the lot" }] }, { pieces: 2 }],
    },
  ]);
});

test("without documents of its own, a view holds those that a search finds", async () => {
  const formQuery = { search: "FO-10231" };
  // Rows are reduced to their distinct orders, so the checks hold however many rows share one.
  const orders = async (body: object) => new Set((await rows(body)).map(({ order }) => order));
  // An empty formIds counts as no choice of documents, which lets formQuery decide. With neither,
  // the view holds more than one order.
  expect(await orders({ formIds: [], formQuery })).toEqual(new Set(["FO-10231"]));
  expect((await orders({ formIds: [] })).size).toBeGreaterThan(1);
});

test("the server sorts, filters and pages", async () => {
  const all = await rows({ sorting: [{ field: "order", order: "descending" }] });
  const orders = all.map(({ order }) => String(order));
  expect(orders).toEqual([...orders].sort().reverse());
  // Pages count from 1, so page 2 of size 2 holds the rows at places 2 and 3. The total still
  // covers all rows.
  expect(
    await query({ sorting: [{ field: "order", order: "descending" }], page: 2, pageSize: 2 }),
  ).toMatchObject({
    total: all.length,
    projection: { data: all.slice(2, 4) },
  });
  // Numbers represent integers exactly only up to 2 ** 53 - 1. A page beyond that has to be
  // refused rather than rounded.
  const tooFar = { dataViewId, page: 2 ** 54, pageSize: 2 };
  expect((await examples.admin.post("dataviews/query", tooFar)).status).toBe(400);

  const { day } = all.find(({ _id }) => _id === inspection.formId) ?? {};
  // Each case pairs a filter with the same condition in plain code, applied to the unfiltered
  // rows. Wrapping pieces in a list and flattening it covers a single number, a list and a missing
  // value alike. The lower-case "o-1023" has to find FO-10231, so Like ignores case and matches
  // inside the text. A missing accepted counts as false for ==, while Ne null keeps only rows that
  // have a value.
  const cases: [
    field: string,
    op: string,
    value: unknown,
    holds: (row: Record<string, unknown>) => unknown,
  ][] = [
    ["pieces", "Eq", 2, ({ pieces }) => [pieces].flat().includes(2)],
    ["order", "Like", "o-1023", ({ order }) => String(order).includes("1023")],
    ["order", "In", ["FO-10231", "none"], ({ order }) => order === "FO-10231"],
    ["items.pieces", "Eq", 2, ({ _id }) => _id === inspection.formId],
    ["items.pieces", "Lt", 2, ({ pieces }) => [pieces].flat().includes(1)],
    ["day", "Gt", day, (row) => String(row.day) > String(day)],
    ["accepted", "==", false, ({ accepted }) => !accepted],
    ["accepted", "Ne", null, ({ accepted }) => accepted !== undefined],
  ];
  for (const [field, op, value, holds] of cases) {
    const expected = all.filter(holds).map(({ _id }) => _id);
    // The remainder is 0 both when no row is expected and when all are. Either would let a filter
    // pass that finds nothing or does nothing. Of 5 rows, 0 and 5 fail here, while 2 passes.
    expect(expected.length % all.length, `${op} tells rows apart`).not.toBe(0);
    const found = await rows({ filters: [{ field, op, value }] });
    // Both sides are sorted, because these queries ask for no order.
    expect(found.map(({ _id }) => _id).sort(), op).toEqual(expected.sort());
  }

  const { admin } = examples;
  const filters = [{ field: "order", op: "Eq", value: "FO-1" }];
  // Nothing may match yet. Otherwise the find after the edit wouldn't show that the view follows
  // changes to a document.
  expect(await rows({ filters })).toEqual([]);
  const path = `form/${inspection.formId}`;
  const form = (await admin.get(path)).json;
  const changed = form.data.map((entry: { k: string }) =>
    entry.k === "order" ? { k: "order", v: "FO-1" } : entry,
  );
  await admin.put(path, { ...form, data: changed });
  expect(await rows({ filters })).toMatchObject([{ _id: inspection.formId, order: "FO-1" }]);
  // Puts the original data back for the tests that follow. It takes the current lastChange, since
  // the one in form dates from before the first put.
  await admin.put(path, { ...form, lastChange: (await admin.get(path)).json.lastChange });
});

test("sorted or filtered by what lists hold, their lines come one by one", async () => {
  // Joins the lines of all rows into one list, in the order in which the server sends them.
  const piecesIn = async (body: object) =>
    (await rows({ format: "nested", ...body })).flatMap(({ items }) =>
      (items as { pieces?: number }[]).map(({ pieces }) => pieces),
    );
  const sorting = [{ field: "items.pieces", order: "descending" }];
  // Lines without a number are set aside, as they have no place in the numeric comparison.
  const all = (await piecesIn({ sorting })).filter((pieces) => pieces !== undefined);
  expect(all).toEqual([...all].sort((one, other) => other - one));
  expect(all.length).toBeGreaterThan(3);
  const filters = [{ field: "items.pieces", op: "Gt", value: 2 }];
  // The filter applies to lines, not to whole documents: of the inspection's pieces 7 and 2, only
  // the 7 may remain.
  expect(await piecesIn({ sorting, filters })).toEqual(all.filter((pieces) => pieces > 2));
  // Here start counts lines from 0. The filter only cuts the tail of a descending list, so the
  // second line is the same with and without it.
  expect(await piecesIn({ sorting, filters, start: 1, pageSize: 1 })).toEqual([all[1]]);
});

test("a view loses no value of a deeper list, and shows none that the form hides", async () => {
  const { admin } = examples;
  const columns = ["pieces", "price"].map((key) => ({ xtype: "numbercol", key }));
  const items = [
    { xtype: "repeatpanel", key: "boxes", items: [{ xtype: "table", key: "lines", columns }] },
    { xtype: "textfield", key: "margin" },
  ];
  const keyRestrictions = ["boxes.lines.price", "margin"].map((key) => ({ key, type: "2" }));
  const template = {
    name: "Offer",
    published: true,
    pages: [{ xtype: "page", itemId: "_offer", items }],
    titleTpl: "{margin}",
  };
  const stored = (await admin.post("template/", template)).json;
  const { templateId } = stored;
  // The first box gets two lines and the second box one, with pieces numbered 1, 2 and 3 across
  // them. A value that is lost or overwritten therefore shows up as a gap.
  const data = ["0.lines.0", "0.lines.1", "1.lines.0"].flatMap((row, place) => [
    { k: `boxes.${row}.pieces`, v: place + 1 },
    { k: `boxes.${row}.price`, v: 987 },
  ]);
  await admin.post("form/", { templateId, data: [...data, { k: "margin", v: "secret" }] });
  const keys = { Margin: "margin", "Lines.Pieces": "boxes.lines.pieces", "Lines.Price": "boxes.lines.price" };
  const projection = { templateProjections: [{ templateId, keys }] };
  const { dataViewId } = (await admin.post("dataviews/", { name: "Offers", projection })).json;
  expect(await rows({ dataViewId, format: "nested" })).toMatchObject([
    { margin: "secret", lines: [1, 2, 3].map((pieces) => ({ pieces, price: 987 })) },
  ]);

  // Set only after the view has shown margin and price. The document isn't saved again, so the
  // restriction has to take effect on what is already stored.
  const accessRestriction = { isBlacklist: true, keyRestrictions };
  await admin.put(`template/${templateId}/settings/accessrestrictions`, accessRestriction);
  const [{ margin, lines }] = await rows({ dataViewId, format: "nested" });
  // Compared with toEqual, because toMatchObject would overlook a price that is still there.
  expect([margin, lines]).toEqual([undefined, [{ pieces: 1 }, { pieces: 2 }, { pieces: 3 }]]);
});

test("a name by which fields look up or store what they offer stays", async () => {
  const { admin } = examples;
  const { templateId } = (await admin.post("template/", { name: "Stock", keyMap: [{ key: "part" }] })).json;
  // All names lead to the same key, so a refusal below can only be due to the names.
  const namedAs = (...names: string[]) => {
    const keys = Object.fromEntries(names.map((name) => [name, "part"]));
    return { name: "Parts", projection: { templateProjections: [{ templateId, keys }] } };
  };
  const { dataViewId } = (await admin.post("dataviews/", namedAs("Part", "Town", "Spare"))).json;
  // The second template depends on two names of the view: Part through dataListT, and Town through
  // the key part-town. Nothing in it mentions Spare.
  const items = [{ xtype: "combo", itemId: "_part", key: "part", dataListT: "part" }];
  const lists = [{ key: "_part", listId: dataViewId, type: "dataview" }];
  const keyMap = [{ key: "part", listReference: lists[0] }, { key: "part-town" }, { key: "part-display" }];
  await admin.post("template/", { name: "Repair", pages: [{ xtype: "page", items }], lists, keyMap });
  // The rounds drop Town, drop Part, and change only the case of Part. Each must be refused with
  // the name of the template that would suffer. The list left is part of the comparison so that a
  // failure shows its round.
  for (const left of [["Part"], ["Town"], ["PART", "Town"]]) {
    const renamed = await admin.put(`dataviews/${dataViewId}`, namedAs(...left, "Component"));
    expect([left, renamed.status, renamed.text]).toEqual([left, 409, expect.stringContaining("Repair")]);
  }
  // Only Spare gives way to Component here, which proves that the refusals above weren't caused by
  // that change.
  const kept = await admin.put(`dataviews/${dataViewId}`, namedAs("Part", "Town", "Component"));
  expect(kept.status).toBe(200);
});

test("a view leaves out what a rule hides in a document, and shows the rest as people read it", async () => {
  const { admin } = examples;
  const field = (key: string, settings = {}) => ({ xtype: "textfield", key, ...settings });
  const columns = ["article", "pieces"].map((key) => ({ xtype: "gridcol", key }));
  const findings = { xtype: "dynamicpanel", key: "findings", items: [field("defect")] };
  const items = [
    field("verdict"),
    field("reason"),
    field("code", { hidden: true }),
    { xtype: "container", itemId: "_box", items: [field("boxed"), { xtype: "photofield", key: "photo" }] },
    { xtype: "table", key: "lines", columns },
    { xtype: "flextable", key: "free" },
    findings,
  ];
  const rule = (text: string, fields: string[]) => ({
    ...{ rule: text, fields, style: {} },
    config: { hidden: true },
  });
  // The first rule names a single field and a container, the latter by its itemId, so boxed and
  // photo have to vanish along with it. The other two rules look at the lines of a list and must
  // decide for each line separately.
  const template = {
    name: "Ruled",
    published: true,
    pages: [{ xtype: "page", itemId: "_page", items }],
    keyMap: ["verdict", "lines.article", "findings.defect"].map((key) => ({ key, type: "string" })),
    conditionalStyles: [
      rule('{verdict} == "pass"', ["reason", "_box"]),
      rule('{lines.article} == "Scrap"', ["lines.article"]),
      rule('{findings.defect} == "Settled"', ["findings."]),
    ],
  };
  const { templateId } = (await admin.post("template/", template)).json;
  const values = {
    ...{ reason: "Old", code: "C1", boxed: "Old, too", free: '[["Washing","4-5"]]' },
    ...{ "lines.0.article": "Scrap", "lines.0.pieces": "1", "lines.1.pieces": "2" },
    ...{ "findings.0.defect": "Hole", "findings.1.defect": "Settled" },
  };
  const fileId = (await admin.send("POST", "file", Buffer.from("photo"), { "content-type": "image/png" }))
    .json;
  // The two documents differ only in their verdict, so any other difference between their rows
  // comes from the first rule.
  for (const verdict of ["pass", "fail"]) {
    const data = Object.entries({ ...values, verdict }).map(([k, v]) => ({ k, v }));
    await admin.post("form/", { templateId, data, files: [{ key: "photo", fileId }] });
  }
  const names = ["verdict", "reason", "code", "boxed", "photo", "free", "lines.pieces", "findings.defect"];
  // Without the dot, linespieces and findingsdefect are plain columns instead of nested lists.
  const keys = Object.fromEntries(names.map((name) => [name.replace(".", ""), name]));
  const projection = { templateProjections: [{ templateId, keys }] };
  const { dataViewId } = (await admin.post("dataviews/", { name: "R", isTql: true, projection })).json;
  const sorting = [{ field: "verdict", order: "ascending" }];
  // Ascending order puts "fail" before "pass", which fixes which row is which.
  const [failed, passed] = await rows({ dataViewId, sorting });
  // These hold for either verdict. The code appears although its field is set to hidden, since no
  // rule hides it. The cells of the free table are joined by a bar. The pieces "1" of the scrapped
  // line and the settled defect are gone.
  const always = { code: "C1", free: "Washing | 4-5", linespieces: "2", findingsdefect: "Hole" };
  expect(failed).toMatchObject({ ...always, reason: "Old", boxed: "Old, too", photo: expect.any(String) });
  expect(passed).toMatchObject(always);
  // The five are verdict, code, free, linespieces and findingsdefect. The hidden fields must be
  // missing altogether, not merely empty. Names with a leading underscore, such as _id, come from
  // the view itself.
  expect(Object.keys(passed).filter((name) => !name.startsWith("_"))).toHaveLength(5);
  // Both documents store "Old" as their reason, but a filter must not find the one in which it is
  // hidden.
  const filters = [{ field: "reason", op: "Eq", value: "Old" }];
  expect(await rows({ dataViewId, filters })).toMatchObject([{ verdict: "fail" }]);
});

test("only administrators define views, and only of templates that they have", async () => {
  const { admin, inspector, partner } = examples;
  expect((await inspector.get("dataviews/")).status).toBe(403);
  expect((await inspector.put(`dataviews/${dataViewId}`, definition)).status).toBe(403);
  // To the partner the view doesn't exist, hence 404, whereas the inspector is told that the right
  // is missing.
  expect((await partner.post("dataviews/query", { dataViewId })).status).toBe(404);

  const kept = (await admin.get("dataviews/")).json;
  expect(kept).toContainEqual(expect.objectContaining(definition));
  // Borrows a projection over templates that the partner doesn't have, so the refusal is about the
  // templates and not the partner's role.
  const audits = kept.find(({ name }: { name: string }) => name === "Audited Suppliers");
  expect((await partner.post("dataviews/", { name: "Theirs", projection: audits.projection })).status).toBe(
    403,
  );
});

test("a view is offered for its templates until it is deleted", async () => {
  const { admin, inspector } = examples;
  // Looks for the id anywhere in the answer, so the check doesn't depend on its structure.
  const offered = async (templateId: string) =>
    (await inspector.post("dataviews/info", { templateIds: [templateId] })).text.includes(dataViewId);
  expect([await offered(inspection.templateId), await offered("other")]).toEqual([true, false]);

  // With isGlobal the view is offered even for a template that it doesn't name.
  await admin.put(`dataviews/${dataViewId}`, { ...definition, isGlobal: true, isTql: false });
  expect(await offered("other")).toBe(true);
  // With isTql off, paging no longer applies: a page size of 1 still brings more than one row.
  expect((await rows({ page: 1, pageSize: 1 })).length).toBeGreaterThan(1);

  // Has to stay at the end, since the earlier tests query this view.
  await admin.delete(`dataviews/${dataViewId}`);
  expect(await offered(inspection.templateId)).toBe(false);
});
