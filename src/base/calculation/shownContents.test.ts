/*
 * Feeds small templates and stored entries through `shownContents` and compares what a new
 * document would take over. The first two tests wrap templates in `withFormerSettings`, so that a
 * value can mean one thing by the old settings and another by the present ones; the later ones
 * build origin and target directly and vary `mapKey`, `isMadeOfAll`, `keepsHidden` or the number
 * of sources. Results keep the origin's keys: `mapKey` tells which of them go along and where to,
 * so some tests filter or rename by it before they compare.
 */
import { expect, test } from "vitest";
import type { DataEntry } from "../entries/DataEntry";
import type { RowNames } from "../entries/rowNames";
import { withFormerSettings } from "../templates/formerSettings";
import type { PageComponent } from "../templates/PageComponent";
import { rebuildDataSchema } from "../templates/rebuildDataSchema";
import { type Making, shownContents } from "./shownContents";

/**
 * `lastChange` is "1" or "2" here, the same marks that the documents in the first test carry in
 * `begunWith`.
 */
type Template = Making["origin"] & { lastChange: string };

interface Form {
  content: {
    begunWith?: string;
    data: DataEntry[];
    files: { key: string; fileId?: string }[];
    rowNames?: RowNames;
  };
  attachments: [];
}

type Settings = Record<string, unknown> & { picture?: string };

/** A template with one field, "a", by itself or in the rows of "items". */
function templateOf(lastChange: string, { picture, ...settings }: Settings, isInRows?: boolean): Template {
  // Settings are spread last, so they can replace even the `xtype`: `deviations` turns the text
  // field into a size chart that still has the key "a".
  const field: PageComponent = { xtype: "textfield", itemId: "_a", key: "a", ...settings };
  // In rows, the same field stores its values under keys such as "items.1.a" instead of "a".
  const items = isInRows ? [{ xtype: "dynamicpanel", itemId: "_i", key: "items", items: [field] }] : [field];
  const pages = [{ xtype: "page", items }];
  const { keyMap } = rebuildDataSchema({ pages });
  // The picture belongs to the template's files, by the component's `itemId` "_a", while the
  // expected result has it by the data key "a".
  const files = picture ? [{ key: "_a", fileId: picture }] : [];
  return { lastChange, pages, keyMap, files } as unknown as Template;
}

/**
 * Without `absoluteValues` a measurement is the distance from the nominal value, with it the
 * length itself: at a spec of 10.1, 0.2 and 10.3 say the same.
 */
const deviations = { xtype: "measurementtable" };
const lengths = { ...deviations, absoluteValues: true };
/**
 * Without a spec the entry stays, with the value undefined. `toEqual` takes such a property as
 * absent, so both sides still match.
 */
const measured = (v: number, spec?: number) => ({
  "a.0.sizes.0.spec": spec,
  "a.0.sizes.0.measurements.0._": v,
});
const plan = (picture?: string) => ({ xtype: "canvas", picture });
const buttons = (checked: boolean) => ({
  xtype: "radiogroup",
  items: [{ xtype: "radio", itemId: "_b", key: "b", keyName: "yes", checked }],
});
const drawn = { "a-notes": "[]" };

// `before` holds the settings by which the document was begun, `after` those of the template now.
// A proposal is expected in `shown` where the two differ, since the new document wouldn't make it
// by itself; where they agree, nothing is added.
test.each<[string, before: Settings, after: Settings, stored: object, shown: object, isInRows?: true]>([
  ["how far a measure is off", deviations, lengths, measured(0.2, 10.1), measured(10.3, 10.1)],
  ["a measured length", lengths, deviations, measured(10.3, 10.1), measured(0.2, 10.1)],
  ["a measure without a nominal one", deviations, lengths, measured(0.2), measured(0.2)],
  ["the picture below a note", plan("old"), plan("new"), drawn, { ...drawn, a: "old" }],
  ["the picture that is still there", plan("old"), plan("old"), drawn, drawn],
  ["no picture without a note", plan("old"), plan("new"), {}, {}],
  ["a proposal", { value: "old" }, { value: "new" }, {}, { a: "old" }],
  ["a proposal that is still made", { value: "old" }, { value: "old" }, {}, {}],
  ["that a proposal was emptied", { value: "old" }, { value: "new" }, { a: "" }, { a: "" }],
  ["a proposed tick", { xtype: "checkbox", checked: true }, { xtype: "checkbox" }, {}, { a: true }],
  ["a proposed button", buttons(true), buttons(false), {}, { a: "yes" }],
  [
    "proposed choices",
    { xtype: "vexo-tagfield", value: ["x"] },
    { xtype: "vexo-tagfield" },
    {},
    { "a.0._": "x" },
  ],
  [
    "a proposal in each row",
    { value: "old" },
    {},
    { "items.1.b": 1 },
    { "items.1.b": 1, "items.1.a": "old" },
    true,
  ],
  [
    "one choice, where there can be several now",
    {},
    { xtype: "vexo-tagfield" },
    { a: "x" },
    { "a.0._": "x" },
  ],
])("what is made of a document takes along %s", (_what, before, after, stored, shown, isInRows) => {
  // The present template comes first and the former one second; swapped, each case would run
  // backwards.
  const template = withFormerSettings(templateOf("2", after, isInRows), templateOf("1", before, isInRows));
  const data = Object.entries(stored).map(([k, v]) => ({ k, v }));
  const form = { content: { begunWith: "1", data, files: [] }, attachments: [] } as unknown as Form;
  // Origin and target are one template, so that differences come from `begunWith` alone: "1" for
  // the source, "2" for the new document.
  const making = { origin: template, target: template, mapKey: (key: string) => key };
  const [content] = shownContents([form], making, { begunWith: "2" });
  const files = content.files.map(({ key, fileId }) => [key, fileId]);
  // Data and files end up in one object, which is why a picture's file id can be expected under
  // "a" like a value.
  expect(Object.fromEntries([...content.data.map(({ k, v }) => [k, v]), ...files])).toEqual(shown);
});

// `here` is the button's name in the origin and `there` its name in the target. Both were called
// "Rejected" before, which links them: in the last case "Refused" has to become "Failed" although
// neither template knows the other's name.
test.each([
  ["the target's", "Rejected", "Refused"],
  ["the origin's", "Refused", "Rejected"],
  ["both", "Refused", "Failed"],
])("an answer goes to the button that had its name, also after %s got another one", (_, here, there) => {
  const templateCalling = (name: string) => {
    const button = (keyName: string) => ({ xtype: "radio", itemId: `_${keyName}`, key: keyName, keyName });
    // The second button keeps its `itemId` and `key` and changes its `keyName` alone, so it can
    // still be recognised as the same button.
    const items = [button("Passed"), { ...button("Rejected"), keyName: name }];
    return templateOf(name === "Rejected" ? "1" : "2", { xtype: "radiogroup", items });
  };
  const [origin, target] = [here, there].map((name) =>
    withFormerSettings(templateCalling(name), templateCalling("Rejected")),
  );
  const form = { content: { data: [{ k: "rows.3.a", v: here }], files: [] }, attachments: [] } as Form;
  // The new document is made from a row.
  const pages = [{ xtype: "dynamicpanel", key: "rows", items: [...(origin.pages ?? [])] }];
  // Takes over one value, out of the row to the top level. The entry is nevertheless expected
  // under "rows.3.a", as translating changes the answer and not its key.
  const mapKey = (key: string) => (key === "rows.3.a" ? "a" : undefined);
  const [content] = shownContents(
    [form],
    { origin: { ...origin, pages }, target, mapKey },
    { begunWith: "2" },
  );
  expect(content.data).toEqual([{ k: "rows.3.a", v: there }]);
});

test("a name that is mapped to a field of its own is the value, where the list has no short ones", () => {
  const keyMap = ["fibre", "fibre-display", "order", "again"].map((key) => ({ key }));
  const template = { keyMap, repeaters: [{ from: "order", to: ["again"] }] } as unknown as Template;
  const data = [
    { k: "fibre", v: "Linen" },
    { k: "order", v: "FO-1" },
  ];
  // Gives undefined for "fibre" and "order" themselves, so what they hold can go along only
  // through "fibre-display" and "again".
  const mapKey = (key: string) => ({ "fibre-display": "note", again: "number" })[key];
  // Without repeaters the target wouldn't fill "again" by itself, so "FO-1" must come from the
  // origin.
  const target = { ...template, templateId: "2", repeaters: [] };
  const source: Form = { content: { data, files: [] }, attachments: [] };
  const [content] = shownContents([source], { origin: template, target, mapKey }, {});
  expect(content.data.filter(({ k }) => mapKey(k))).toEqual([
    { k: "again", v: "FO-1" },
    { k: "fibre-display", v: "Linen" },
  ]);
});

// The total isn't stored: 2.5 + 4 has to give 6.5 under "lines-qty-sum". "M" is merely proposed
// for "size", so "again" must stay without it and "b" is missing from the result.
test("a total is taken as its table adds it up by now, and a proposal where it stands, not where it would be repeated", () => {
  const columns = [{ xtype: "numbercol", key: "qty", summaryType: "sum" }];
  const items = [
    { xtype: "textfield", key: "size", value: "M" },
    { xtype: "textfield", key: "again" },
    { xtype: "table", key: "lines", columns },
  ];
  const pages = [{ xtype: "page", items }];
  const repeaters = [{ from: "size", to: ["again"] }];
  const origin = { pages, ...rebuildDataSchema({ pages, repeaters }, () => []) } as unknown as Template;
  const data = [2.5, 4].map((v, row) => ({ k: `lines.${row}.qty`, v }));
  const mapKey = (key: string) => ({ size: "a", again: "b", "lines-qty-sum": "c" })[key];
  const making = { origin, target: { keyMap: [] }, mapKey };
  const [content] = shownContents([{ content: { data, files: [] }, attachments: [] }], making, {});
  const taken = content.data.flatMap(({ k, v }) => (mapKey(k) ? [[mapKey(k), v]] : []));
  expect(Object.fromEntries(taken)).toEqual({ a: "M", c: 6.5 });
});

test("what somebody has entered in one document counts before what another only proposes, and a sum counts both", () => {
  const [origin, target] = [{ value: "usual" }, {}].map((settings) => templateOf("1", settings));
  // The first document has entered nothing, so it shows the proposal "usual"; the second holds
  // "special".
  const contents = ["", "special"].map((v) => ({ data: v ? [{ k: "a", v }] : [], files: [] }));
  const sources = contents.map((content) => ({ content, attachments: [] })) as unknown as Form[];
  // `isSum` makes every key count as a sum, for which proposals are kept beside entered values.
  const valuesAmong = (all: Form[], there = target, isSum = false) => {
    const making = { origin, target: there, mapKey: (key: string) => key, isMadeOfAll: () => isSum };
    return shownContents(all, making, {}).flatMap(({ data }) => data.map(({ v }) => v));
  };
  // The entered "special" drops the proposal of the other document. Alone, the first one has
  // nothing to give way to, and its "usual" goes along.
  expect([valuesAmong(sources), valuesAmong(sources.slice(0, 1))]).toEqual([["special"], ["usual"]]);
  expect(valuesAmong(sources, target, true)).toEqual(["usual", "special"]);
  expect(valuesAmong(sources, origin, true), "also where the new one proposes the same").toEqual([
    "usual",
    "special",
  ]);
});

test("what only the origin's rules hide stays there, unless the document gives way", () => {
  const fields = ["verdict", "penalty"].map((key) => ({
    xtype: "textfield",
    itemId: key,
    key,
    value: "none",
  }));
  const table = {
    xtype: "table",
    itemId: "t",
    key: "lines",
    columns: [{ xtype: "gridcol", key: "article" }],
  };
  const pages = [{ xtype: "page", items: [...fields, table] }];
  // Rules that hide one field, or with "lines." what lies in a row of the table, judged for each
  // row by its own article.
  const hides = (rule: string, field: string) => ({ rule, fields: [field], config: { hidden: true } });
  const conditionalStyles = [
    hides('{verdict} == "pass"', "penalty"),
    hides('{lines.article} == "Scrap"', "lines."),
  ];
  const { keyMap } = rebuildDataSchema({ pages });
  const origin = { templateId: "1", pages, keyMap, conditionalStyles } as unknown as Template;
  const data = [
    { k: "verdict", v: "pass" },
    { k: "penalty", v: 500 },
    { k: "lines.0.article", v: "Scrap" },
    { k: "lines.1.article", v: "Shirt" },
  ];
  const form = { content: { data, files: [], rowNames: { lines: ["x", "y"] } }, attachments: [] };
  const untouched = { content: { data: [], files: [] }, attachments: [] };
  const taken = (target: Template, keepsHidden = false, forms: object[] = [form]) => {
    const making = { origin, target, mapKey: (key: string) => key, keepsHidden };
    return shownContents(forms as Form[], making, {})[0];
  };
  // Another template with neither rules nor pages, so it hides nothing and proposes nothing by
  // itself.
  const other = { ...origin, templateId: "2", conditionalStyles: [], pages: [] };
  // The penalty of 500 goes because the verdict is "pass". Row 0 is emptied with "Scrap", so
  // "Shirt" moves up from row 1 to row 0, and the row names must lose "x" along with it.
  expect(taken(other)).toMatchObject({
    data: [data[0], { k: "lines.0.article", v: "Shirt" }],
    rowNames: { lines: ["y"] },
  });
  // Everything goes along when hidden values are asked for, and also into a copy by the same
  // template, whose own rules hide the same again.
  expect([taken(other, true), taken(origin)].map((content) => content.data)).toEqual([data, data]);
  const failed = { content: { data: [{ k: "verdict", v: "fail" }], files: [] }, attachments: [] };
  expect(taken(origin, false, [form, failed]).data, "several of its kind hide other things").toEqual([
    data[0],
    { k: "lines.0.article", v: "Shirt" },
  ]);
  // The penalty of 500 is hidden in the second document, so it doesn't count as entered and can't
  // displace the first one's proposal "none". The proposed verdict does give way, to "pass".
  const shown = taken(other, false, [untouched, form]).data;
  expect(shown, "a hidden value is nothing beside what another shows").toEqual([{ k: "penalty", v: "none" }]);
});
