/*
 * Follows conflicts from a form's data to what a commit writes: which fields are asked about, how
 * their options read, what stays in the form and which files are released. A test builds a form
 * and a template, creates the controller, chooses options by their places and awaits the commit
 * before it looks at the form. The file service is replaced by spies, and the number separators
 * are changed for all tests here, as both are shared.
 */
import { afterAll, afterEach, expect, test, vi } from "vitest";
import { separators } from "../../base/numbers/numberFormat";
import { Form } from "../../data/documents/Form";
import { hasConflicts } from "../../data/documents/hasConflicts";
import { closedIn } from "../../data/documents/hiddenIn";
import type { FileRef } from "../../data/files/FileRef";
import { FileService } from "../../data/files/FileService";
import { Template } from "../../data/templates/Template";
import { ConflictResolutionController } from "./ConflictResolutionController";

const remove = vi.spyOn(FileService, "remove").mockResolvedValue();
// One name fails, so that the controller's handling of a file that can't be found is run as well.
vi.spyOn(FileService, "getURL").mockImplementation(async (storeId) => {
  if (storeId === "missing") throw new Error("There is no such file.");
  return `blob:${storeId}`;
});
// The calls are counted over the whole run otherwise, and the last test expects exactly one.
afterEach(() => remove.mockClear());
Object.assign(separators, { decimal: ",", thousands: "." });
afterAll(() => Object.assign(separators, { decimal: ".", thousands: "," }));

const template = new Template({
  keyMap: [
    { key: "rows.a", name: "Findings.Defect" },
    { key: "colors._", name: "Colors.Value" },
    { key: "colors._-display", name: "Colors.Value-display" },
  ] as never,
});
/**
 * Another key stands between the two values of the same one, so that a test can see which place
 * the kept value takes.
 */
const twice = [
  { k: "rows.1.a", v: 1.5 },
  { k: "b", v: 2 },
  { k: "rows.1.a", v: 3 },
];

function open(form: Form, defaultSelectIncomingData?: boolean): ConflictResolutionController {
  return new ConflictResolutionController({ form, template, defaultSelectIncomingData });
}

test.each([
  [
    "the chosen value stays at its place",
    1,
    [
      { k: "rows.1.a", v: 3 },
      { k: "b", v: 2 },
    ],
  ],
  [
    "without a choice the document keeps the value that it had",
    undefined,
    [
      { k: "rows.1.a", v: 1.5 },
      { k: "b", v: 2 },
    ],
  ],
])("%s", async (_, option, data) => {
  // Starts with results marked as current, so that the commit can be seen to clear the mark.
  const form = new Form({ data: twice, resultsAsOf: "1" });
  const window = open(form);
  const [conflict, ...others] = window.conflicts;
  // Only the repeated key makes a conflict; `b` occurs once. Rows count from 0 in keys and from 1
  // in labels, so `rows.1.a` becomes "Findings.2.Defect".
  expect([others, conflict.label, conflict.options]).toEqual([
    [],
    "Findings.2.Defect",
    [
      { text: "1,5", files: [] },
      { text: "3", files: [] },
    ],
  ]);
  window.choose(conflict, option);
  await window.commit();
  expect([form.data, window.answer, form.getValue("b"), form.dirty]).toEqual([data, true, 2, true]);
  expect(form.resultsAsOf, "its results follow from other values").toBe("");
});

test("values of a list that has become a field of several choices are still one conflict, by their names", async () => {
  // Gives each choice as two records, its value and its display text, as a document stores them.
  const entries = (key: string, items: [value: string, name: string][]) =>
    items.flatMap(([v, name]) => [
      { k: key, v },
      { k: `${key}-display`, v: name },
    ]);
  const form = new Form({
    data: entries("colors", [
      ["R", "Red"],
      ["B", "Blue"],
    ]),
  });
  const window = open(form);
  expect(window.conflicts.map(({ options }) => options.map(({ text }) => text))).toEqual([["Red", "Blue"]]);
  window.choose(window.conflicts[0], 1);
  await window.commit();
  // The template knows `colors._`, so the records under `colors` are converted to `colors.0._`
  // before they are grouped. The chosen text goes along with its value.
  expect(form.data).toEqual(entries("colors.0._", [["B", "Blue"]]));
});

test("values read as in the document's history", () => {
  const items = [
    { xtype: "flextable", key: "sheet" },
    { xtype: "checkbox", key: "tick" },
    { xtype: "datefield", key: "day" },
    { xtype: "radiogroup", key: "verdict", items: [{ xtype: "radio", keyName: "P", boxLabel: "Pass" }] },
  ];
  const data = [
    { k: "sheet", v: '[["1","2"]]' },
    { k: "tick", v: true },
    { k: "day", v: "2026-12-24" },
    { k: "verdict", v: "P" },
  ];
  // The nulls only make a second content for each key, without which there would be no conflict.
  // The first options are the ones read.
  const window = new ConflictResolutionController({
    form: new Form({ data: [...data, ...data.map(({ k }) => ({ k, v: null }))] }),
    template: new Template({ pages: [{ xtype: "page", items }] }),
  });
  expect(window.conflicts.map(({ options }) => options[0].text)).toEqual([
    "1 | 2",
    "Yes",
    "24 Dec 2026",
    "Pass",
  ]);
});

test("a chosen item and its text are one question, and stay together", async () => {
  const keyMap = ["supplier", "supplier-city", "supplier-display", "supplier-filter", "supplier-note"];
  const form = new Form({
    data: [
      { k: "supplier", v: "NOR" },
      { k: "supplier-display", v: "Nordvik" },
      { k: "supplier-city", v: "Bergen" },
      { k: "supplier-note", v: "a field of its own" },
      { k: "supplier", v: "LOT" },
      { k: "supplier-display", v: "Lotus" },
      { k: "supplier-city", v: null },
    ],
  });
  const window = new ConflictResolutionController({
    form,
    template: new Template({ keyMap: keyMap.map((key) => ({ key })) as never }),
  });
  expect(window.conflicts.map(({ options }) => options.map(({ text }) => text))).toEqual([
    ["Nordvik", "Lotus"],
  ]);
  window.choose(window.conflicts[0], 1);
  await window.commit();
  // The city of Lotus is null, so no record of it is left, and Bergen goes with Nordvik instead of
  // ending up beside the wrong supplier. The note is kept, as it occurs once.
  expect(form.data).toEqual([
    { k: "supplier", v: "LOT" },
    { k: "supplier-display", v: "Lotus" },
    { k: "supplier-note", v: "a field of its own" },
  ]);
});

test.each([
  [
    1,
    [
      { k: "verdict", v: "F" },
      { k: "fail", v: true },
    ],
  ],
  [
    undefined,
    [
      { k: "verdict", v: "P" },
      { k: "pass", v: true },
    ],
  ],
])("the buttons of a radio group follow its choice: %s", async (option, expected) => {
  const buttons = [
    { xtype: "radio", key: "pass", keyName: "P" },
    { xtype: "radio", key: "fail", keyName: "F" },
  ];
  const items = [{ xtype: "radiogroup", key: "verdict", items: buttons }];
  // Each button has a key of its own and occurs once, so grouping by key finds no conflict in
  // them. Both would stay true if the commit didn't set them again from the group's value.
  const form = new Form({
    data: [
      { k: "verdict", v: "P" },
      { k: "pass", v: true },
      { k: "verdict", v: "F" },
      { k: "fail", v: true },
    ],
  });
  const window = new ConflictResolutionController({
    form,
    template: new Template({ pages: [{ xtype: "page", items }] }),
  });
  window.choose(window.conflicts[0], option);
  await window.commit();
  expect(form.data).toEqual(expected);
});

test("a field of several choices holds none twice, whichever stay; measured values may be equal", async () => {
  // Equal values at places 0 and 2 must both survive: dropping doubles is for choices only.
  const measured = [0, 2].map((sample) => ({ k: `tests.0.samples.${sample}._`, v: 5 }));
  const form = new Form({
    data: [
      ...measured,
      { k: "colors.0._", v: "Red" },
      { k: "colors.1._", v: "Blue" },
      { k: "colors.0._", v: "Blue" },
    ],
  });
  const window = open(form, true);
  await window.commit();
  // Place 0 had Red and then Blue, and the last is chosen. That makes it equal to place 1, so one
  // of the two Blues goes.
  expect(form.data).toEqual([...measured, { k: "colors.0._", v: "Blue" }]);
});

test.each([1, 2])(
  "a user isn't asked about what they may not change: others will choose (level %i)",
  async (type) => {
    // The restriction names the key without a row number, yet it has to cover `rows.1.a`.
    const accessRestriction = { isBlacklist: true, keyRestrictions: [{ key: "rows.a", type }] };
    const own = [1, 2].map((v) => ({ k: "own", v }));
    const form = new Form({ data: [...own, ...twice], accessRestriction });
    const window = open(form, true);
    expect(window.conflicts.map(({ label }) => label)).toEqual(["own"]);
    await window.commit();
    // Both values of the closed field are kept, though the last was to be chosen by default.
    // Records come out grouped by key, so `b` now follows the two that it stood between.
    expect(form.data).toEqual([own[1], twice[0], twice[2], twice[1]]);
    // The form still has a conflict, but none once closed fields are left out.
    expect([hasConflicts(form), hasConflicts(form, closedIn(form, template))]).toEqual([true, false]);
  },
);

test("what came last is chosen at first, if that is wanted", () => {
  // Two options, so the last has place 1.
  expect([...open(new Form({ data: twice }), true).chosen.values()]).toEqual([1]);
  expect(open(new Form({ data: twice })).chosen.size).toBe(0);
});

test("pictures are shown, and those that aren't kept are released, with all that lies on them", async () => {
  const file = (storeId: string, property?: FileRef["property"], option?: number) => ({
    key: "photo",
    property,
    storeId,
    option,
  });
  const notes = (value: string) => JSON.stringify([{ title: 1, value }]);
  // The last file names its option, so it joins `next` at place 1 rather than making a fourth
  // content.
  const files = [file("old"), file("next", "src"), file("missing"), file("drawn", "canvasSrc", 1)];
  const form = new Form({
    files,
    data: [
      { k: "photo-notes", v: notes("Torn") },
      { k: "photo-notes", v: notes("Mended") },
    ],
  });
  const keyMap = [
    { key: "photo", type: "file" },
    { key: "photo-notes", type: "string" },
  ];
  const window = new ConflictResolutionController({
    form,
    template: new Template({ keyMap: keyMap as never }),
  });
  // The constructor starts the lookups without waiting for them, so the test has to. The file that
  // fails gets no address.
  await vi.waitFor(() =>
    expect([...window.addresses].sort()).toEqual([
      ["drawn", "blob:drawn"],
      ["next", "blob:next"],
      ["old", "blob:old"],
    ]),
  );
  const [conflict, ...others] = window.conflicts;
  expect([conflict.label, others]).toEqual(["photo", []]);
  // Three pictures meet two sets of notes: they are paired by place, and the third has no text.
  expect(conflict.options).toEqual([
    { files: [files[0]], text: "1: Torn" },
    { files: [files[1], files[3]], text: "1: Mended" },
    { files: [files[2]], text: "" },
  ]);
  window.choose(conflict, 1);
  await window.commit();
  // The chosen files no longer carry the option's number, as there is nothing left to tell apart.
  expect(form.files).toEqual([file("next", "src"), file("drawn", "canvasSrc")]);
  expect(form.data).toEqual([{ k: "photo-notes", v: notes("Mended") }]);
  expect(remove).toHaveBeenCalledExactlyOnceWith([files[0], files[2]]);
});
