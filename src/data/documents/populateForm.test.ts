/*
 * Copies the content of one document into another with populateForm and compares the result entry
 * by entry. Most tests go through populate, which registers a source template "from" and a target
 * template "to", builds both documents and returns the target, the answer and the message shown to
 * the user. The last three need templates of their own and call populateForm directly. Templates
 * are registered globally, so they are reset after each test, and the login and file downloads are
 * replaced by mocks.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { DataEntry } from "../../base/entries/DataEntry";
import { loaded } from "../../base/records/records";
import { Const } from "../../base/reference/Const";
import type { AccessRestriction } from "../../base/templates/AccessRestriction";
import { Account } from "../../core/session/Account";
import { UI } from "../../ui/UI";
import { FileIO } from "../files/FileIO";
import type { FileRef } from "../files/FileRef";
import type { MergeTemplateData } from "../templates/MergeRelation";
import { Template } from "../templates/Template";
import { Templates } from "../templates/Templates";
import { Form } from "./Form";
import { hasConflicts } from "./hasConflicts";
import { populateForm } from "./populateForm";

/**
 * Conflicts and invalid mappings are told through this message. The mock is made once, so its
 * calls are cleared before each test; otherwise a message of an earlier test would be read as the
 * current one.
 */
const ghostMsg = vi.spyOn(UI, "ghostMsg").mockReturnValue();
/**
 * A chosen item takes up three keys, and these have to be copied, compared and kept together.
 */
const item = ["supplier", "supplier-display", "supplier-filter"];
/**
 * Keys whose values follow from others: "double" is the display of the calculation below. The
 * target keeps its own values for them.
 */
const derived = ["t-b-sum", "double"];
const keyMap = ["a", "id", "t.b", "photo", ...derived, ...item].map((key) => ({ key }));
/**
 * The target fills in "id" by itself, so an id from the source must neither replace it nor count
 * as a conflict.
 */
const pages = [{ xtype: "page", items: [{ xtype: "textfield", key: "id", autofill: "nanoid" }] }];
const calculations = [{ formula: "{a} * 2", display: "{double}" }];
const conflictRule = { operation: Const.MERGE_RULES_WRITE_CONFLICT };

beforeEach(() => {
  vi.spyOn(Account, "ensureLogin").mockResolvedValue(undefined as never);
  vi.spyOn(FileIO, "download").mockResolvedValue();
  ghostMsg.mockClear();
});
afterEach(() => Templates.reset());

/** One of several items that have the same value. */
const itemAt = (k: string, text: string, part: string): DataEntry[] => [
  { k, v: "1" },
  { k: `${k}-display`, v: text },
  { k: `${k}-filter`, v: part },
];

interface Content {
  data?: DataEntry[];
  files?: FileRef[];
  accessRestriction?: AccessRestriction;
  resultsAsOf?: string;
}

/**
 * The source and target contents come first, and the last parameter overrides parts of the target
 * template, such as its pages.
 */
async function populate(
  relation: Partial<MergeTemplateData>,
  source: Content,
  present: Content = {},
  template: object = {},
) {
  const action = Const.MERGE_ACTION_POPULATE;
  // Two relations lead to the same template, and the one that only copies comes first. The right
  // one can thus be found only by its action as well as its template; the relation under test is
  // merged into the second.
  Templates.add(
    new Template({
      templateId: "from",
      keyMap: ["maker", "maker-display", "maker-filter", "a"].map((key) => ({ key })) as never,
      mergeTemplates: [
        { targetId: "1", templateId: "to", action: Const.MERGE_ACTION_COPY },
        { targetId: "2", templateId: "to", action, ...relation },
      ],
    }),
    loaded(Template, { templateId: "to", keyMap, pages, calculations, ...template }),
  );
  const target = new Form({ templateId: "to", ...present });
  const answer = await populateForm(new Form({ templateId: "from", ...source }), target);
  // The first message, or undefined when none was shown.
  return { target, answer, message: ghostMsg.mock.calls[0]?.[0] };
}

test("values go where the relation sends them, in their rows, and count as edited", async () => {
  // The map sends "x.y" to "t.b" and keeps the row, so "x.2.y" arrives as "t.2.b". Since "t.b" is
  // filled that way, the source's own "t.0.b" stays behind. The empty supplier doesn't wipe out
  // "kept", and a key that the target's design doesn't know is dropped without a message.
  const { target, answer } = await populate(
    { map: [{ sourceKey: "x.y", targetKey: "t.b" }], mapAllKeys: true },
    {
      data: [
        { k: "x.2.y", v: "Y" },
        { k: "a", v: 5 },
        { k: "taken out", v: "of the design" },
        { k: "id", v: "theirs" },
        { k: "supplier", v: "" },
        { k: "t.0.b", v: "not copied" },
        { k: "t.0.$row", v: "t.0." },
        ...derived.map((k) => ({ k, v: 1 })),
      ],
    },
    {
      resultsAsOf: "1",
      data: [
        { k: "a", v: "5" },
        { k: "id", v: "own" },
        { k: "supplier", v: "kept" },
        ...derived.map((k) => ({ k, v: 2 })),
      ],
    },
  );
  expect(answer).toBe(target);
  // 5 and "5" count as equal, so there is no conflict, and the source's number takes the place of
  // the text.
  expect(target.data).toEqual([
    { k: "a", v: 5 },
    { k: "id", v: "own" },
    { k: "supplier", v: "kept" },
    ...derived.map((k) => ({ k, v: 2 })),
    { k: "t.2.b", v: "Y" },
  ]);
  // The new content no longer belongs to the day of the former results, so "1" is cleared, and the
  // document has to be validated again.
  expect([target.dirty, target.valid, target.resultsAsOf]).toEqual([true, false, ""]);
});

test("an answer is no other one because its button has got a new name", async () => {
  // Both documents hold "Open", the former name of a button now called "Undecided". The former
  // proposals link the two by the itemId "open", so the target ends up with the new name and no
  // conflict.
  const [v, formerName] = ["Undecided", "Open"];
  const buttons = [{ xtype: "radio", itemId: "open", keyName: v }];
  const renamed = {
    pages: [{ xtype: "page", items: [{ xtype: "radiogroup", key: "a", items: buttons }] }],
    formerProposals: [{ until: "2", fields: {}, answers: { open: formerName } }],
  };
  const stored = { data: [{ k: "a", v: formerName }] };
  const { target, message } = await populate({ mapAllKeys: true }, stored, stored, renamed);
  expect([target.data, message]).toEqual([[{ k: "a", v }], undefined]);
});

// Each case gives the expected message, the relation, the source and what the target has. Keys are
// escaped for HTML in the message, as "<z>" shows. Berlin and Boston share the value "1", so only
// their texts tell them apart, and the message names the texts. An image and a drawing on it
// conflict under the same key, whatever their property.
test.each<[string, Partial<MergeTemplateData>, Content, Content]>([
  [
    'Invalid mapping: "a" found in origin template without target key.',
    { map: [{ sourceKey: "a", targetKey: "" }] },
    { data: [{ k: "a", v: 1 }] },
    {},
  ],
  [
    'Invalid mapping: "&lt;z&gt;" not found in target template.',
    { map: [{ sourceKey: "a", targetKey: "<z>" }] },
    { data: [{ k: "a", v: 1 }] },
    {},
  ],
  [
    'Conflicting values "2" and "1" found for key "a"',
    { mapAllKeys: true },
    { data: [{ k: "a", v: 2 }] },
    { data: [{ k: "a", v: 1 }] },
  ],
  [
    'Conflicting values "Berlin" and "Boston" found for key "supplier"',
    { map: [{ sourceKey: "maker", targetKey: "supplier" }], mapAllKeys: true },
    { data: itemAt("maker", "Berlin", "DE") },
    { data: itemAt("supplier", "Boston", "US") },
  ],
  [
    'Conflicting files "2" and "1" found for key "photo"',
    { mapAllKeys: true },
    { files: [{ key: "photo", fileId: "2" }] },
    { files: [{ key: "photo", fileId: "1", property: "src" }] },
  ],
  [
    'Conflicting files "2" and "1" found for key "photo"',
    { mapAllKeys: true },
    { files: [{ key: "photo", fileId: "2", property: "canvasSrc" }] },
    { files: [{ key: "photo", fileId: "1", property: "src" }] },
  ],
])("%s", async (message, relation, source, present) => {
  const { target, answer, message: shown } = await populate(relation, source, present);
  expect([answer, shown]).toEqual([undefined, message]);
  // It is all or nothing: after a conflict or an invalid mapping the target is unchanged and not
  // even marked as edited.
  expect(target).toMatchObject({ data: present.data ?? [], files: present.files ?? [], dirty: false });
});

test.each([1, 2])(
  "what the user may not see there, or not change here, isn't copied (level %i)",
  async (type) => {
    // Restricts a single key and leaves the others open.
    const restricting = (key: string, level: number) => ({
      isBlacklist: true,
      keyRestrictions: [{ key, type: level }],
    });
    // The supplier is there twice because its own conflict is still undecided; the first value is
    // the one that holds and is copied.
    const source = [
      { k: "a", v: 2 },
      { k: "t.0.b", v: "secret" },
      { k: "supplier", v: "LOT" },
      { k: "supplier", v: "not chosen yet" },
    ];
    const { target, message } = await populate(
      { mapAllKeys: true },
      { data: source, accessRestriction: restricting("t.b", 2) },
      { data: [{ k: "a", v: 1 }], accessRestriction: restricting("a", type) },
    );
    // The closed "a" keeps its 1, and the 2 from the source isn't reported as a conflict, since it
    // was never a candidate.
    expect([target.data, message]).toEqual([[{ k: "a", v: 1 }, source[2]], undefined]);
  },
);

// The rules name "a" and "photo" only. In the table row, "new" replaces "old" without any rule and
// without a choice.
test("with a rule for it, the user decides later between two values", async () => {
  const { target } = await populate(
    {
      mapAllKeys: true,
      rules: [
        { ...conflictRule, operationKey: "a" },
        { ...conflictRule, operationKey: "photo" },
      ],
    },
    {
      data: [
        { k: "a", v: 2 },
        { k: "t.0.b", v: "new" },
      ],
      files: [
        { key: "photo", fileId: "2" },
        { key: "photo", fileId: "3", property: "canvasSrc", url: "https://x" },
      ],
    },
    { data: [{ k: "t.0.b", v: "old" }], files: [{ key: "photo", fileId: "1" }] },
  );
  // The target had no value for "a", so an empty one is put in front: keeping it empty is one of
  // the choices.
  expect(target.data).toEqual([
    { k: "t.0.b", v: "new" },
    { k: "a", v: "" },
    { k: "a", v: 2 },
  ]);
  // Option 0 is what the target had and option 1 what came. The image and the drawing from the
  // source share option 1, so they are chosen together. The url isn't taken along.
  expect(target.files).toEqual([
    { key: "photo", fileId: "1", option: 0 },
    { key: "photo", fileId: "2", option: 1 },
    { key: "photo", fileId: "3", property: "canvasSrc", option: 1 },
  ]);
  expect(hasConflicts(target)).toBe(true);
});

// In the first case the target has a text but no value, so nothing stands against the new item,
// and it replaces the leftover text. In the second, both items stay, one after the other, each
// with its three parts.
test.each([
  [
    "goes with it",
    [{ k: "supplier-display", v: "Nordvik" }],
    [
      { k: "supplier", v: "LOT" },
      { k: "supplier-display", v: "Lotus" },
    ],
  ],
  [
    "waits with it for the user's choice",
    [
      { k: "supplier", v: "NOR" },
      { k: "supplier-display", v: "Nordvik" },
      { k: "supplier-filter", v: "wool" },
    ],
    [
      { k: "supplier", v: "NOR" },
      { k: "supplier-display", v: "Nordvik" },
      { k: "supplier-filter", v: "wool" },
      { k: "supplier", v: "LOT" },
      { k: "supplier-display", v: "Lotus" },
      { k: "supplier-filter", v: null },
    ],
  ],
])("the text of a chosen item %s", async (_, present, expected) => {
  const source = {
    data: [
      { k: "maker", v: "LOT" },
      { k: "maker-display", v: "Lotus" },
    ],
  };
  const map = [{ sourceKey: "maker", targetKey: "supplier" }];
  // The rule names only one part of the item, by its key in the source, and still holds for the
  // whole item. The source has no filter, so null is added for it: choosing Lotus then clears
  // "wool" instead of leaving it behind.
  const rules = present.length > 1 ? [{ ...conflictRule, operationKey: "maker-display" }] : [];
  const { target } = await populate({ map, mapAllKeys: true, rules }, source, { data: present });
  expect(target.data).toEqual(expected);
});

test("what was measured keeps its meaning and is counted: a chart of lengths gets no deviations", async () => {
  const parts = [".sizes.name", ".sizes.spec", ".sizes.measurements._", "-defectiveCount", "-sampleCount"];
  const keys = parts.map((part) => ({ key: `chart${part}` }));
  const mergeTemplates = [{ templateId: "lengths", action: Const.MERGE_ACTION_POPULATE, mapAllKeys: true }];
  for (const templateId of ["deviations", "lengths"]) {
    const chart = { xtype: "measurementtable", key: "chart", absoluteValues: templateId === "lengths" };
    Templates.add(loaded(Template, { templateId, pages: [chart], keyMap: keys, mergeTemplates } as never));
  }
  const chart = (measured: number) => [
    { k: "chart.0.sizes.0.name", v: "M" },
    { k: "chart.0.sizes.0.spec", v: 10.1 },
    { k: "chart.0.sizes.0.measurements.0._", v: measured },
  ];
  // Counts are neither copied from the source (1 and 5) nor kept from the target (2 and 6): they
  // are worked out again from the measurements, here to 0 and 3.
  const counted = (defects: number, samples: number) => [
    { k: "chart-defectiveCount", v: defects },
    { k: "chart-sampleCount", v: samples },
  ];
  const target = new Form({ templateId: "lengths", data: counted(2, 6) });
  await populateForm(new Form({ templateId: "deviations", data: [...chart(0.2), ...counted(1, 5)] }), target);
  expect(target.data).toEqual([...chart(10.3), ...counted(0, 3)]);
});

// Row 0 is "Scrap", which the rule hides, so only "Shirt" is pasted, and it moves up from row 1 to
// row 0. The data has no grade: "Medium" is what the source's field proposes.
test("what is pasted is what the other document shows: no row that a rule hides, and what its template proposes", async () => {
  const columns = [{ xtype: "gridcol", key: "article" }];
  const grade = { xtype: "textfield", itemId: "_g", key: "grade", value: "Medium" };
  const from = new Template({
    templateId: "from",
    keyMap: ["lines.article", "grade"].map((key) => ({ key })) as never,
    pages: [{ xtype: "page", items: [{ xtype: "table", key: "lines", columns }, grade] }],
    conditionalStyles: [
      { rule: '{lines.article} == "Scrap"', fields: ["lines."], config: { hidden: true } },
    ] as never,
    mergeTemplates: [
      { targetId: "1", templateId: "to", action: Const.MERGE_ACTION_POPULATE, mapAllKeys: true },
    ],
  });
  // The target template has keys but no pages or rules, so both effects can come only from the
  // source's template.
  Templates.add(from, loaded(Template, { templateId: "to", keyMap: from.keyMap }));
  const data = ["Scrap", "Shirt"].map((v, row) => ({ k: `lines.${row}.article`, v }));
  const target = new Form({ templateId: "to" });
  await populateForm(new Form({ templateId: "from", data }), target);
  expect(target.data).toEqual([
    { k: "lines.0.article", v: "Shirt" },
    { k: "grade", v: "Medium" },
  ]);
});

// Lining is at place 1 in the target and at place 0 in the source. Matched by place, it would run
// into Shell; matched by name, 70 meets 70 and nothing conflicts. Print is new and gets place 2.
test("pasted results go to the samples of their names, new ones behind those that are there", async () => {
  const keyMap = ["t.parameter", "t.samples.name", "t.samples._"].map((key) => ({ key })) as never;
  const mergeTemplates = [
    { targetId: "1", templateId: "to", action: Const.MERGE_ACTION_POPULATE, mapAllKeys: true },
  ];
  Templates.add(
    new Template({ templateId: "from", keyMap, mergeTemplates }),
    loaded(Template, { templateId: "to", keyMap }),
  );
  // The order of the names in the object gives each sample its place in row 0.
  const report = (samples: Record<string, number>) =>
    Object.entries(samples).flatMap(([name, v], place) => [
      { k: `t.0.samples.${place}.name`, v: name },
      { k: `t.0.samples.${place}._`, v },
    ]);
  const target = new Form({ templateId: "to", data: report({ Shell: 1, Lining: 70 }) });
  await populateForm(new Form({ templateId: "from", data: report({ Lining: 70, Print: 9 }) }), target);
  // Only keys and values matter here, not the order in which the entries were added.
  const sorted = (data: readonly DataEntry[]) => data.map(({ k, v }) => `${k} ${v}`).sort();
  expect(sorted(target.data)).toEqual(sorted(report({ Shell: 1, Lining: 70, Print: 9 })));
});
