/*
 * Builds documents, many from short texts such as "a=1 b=2", changes them through their own
 * methods and compares what can be read back. `entries` turns such a text into data entries and
 * `written` does the reverse, so that one line shows keys, values and order. The last two tests go
 * through the `Forms` collection instead, to see what reaches `localStorage` and the embedded
 * layer. Each test gets a manual clock of its own; clock, spies and the receiver of released files
 * are replaced afterwards.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ManualClock, setClock } from "../../base/dates/clock";
import type { DataEntry } from "../../base/entries/DataEntry";
import { keyMatcher } from "../../base/entries/dataKeys";
import { loaded } from "../../base/records/records";
import { app } from "../../core/app";
import { ZaduVoz } from "../../core/embedding/ZaduVoz";
import type { FileRef } from "../files/FileRef";
import { releaseFilesWith } from "../files/releaseFiles";
import { Form } from "./Form";
import { Forms } from "./Forms";

let clock: ManualClock;
beforeEach(() => {
  clock = new ManualClock();
  setClock(clock);
});
afterEach(() => {
  vi.restoreAllMocks();
  setClock();
  releaseFilesWith(() => {});
});

/** "a=1 b=2" as data entries. */
const entries = (text: string): DataEntry[] =>
  text.split(" ").map((entry) => ({ k: entry.split("=")[0], v: entry.split("=")[1] }));
/**
 * Numbers and texts look alike here: 0 and "0" both give `k=0`. Where the type matters, tests
 * compare the entries themselves.
 */
const written = (found: readonly DataEntry[]) => found.map(({ k, v }) => `${k}=${v}`).join(" ");
const formWith = (data: string) => new Form({ data: entries(data) });

/**
 * `amount2` and `tbl.10` begin like `amount` and `tbl.1`, but must not be found with them.
 */
const TABLE =
  "amount=1 amount2=2 amount-display=one tbl.0.col=a tbl.0.col-display=A tbl.1.col=b tbl.1.x=c tbl.10.col=d";

// A key without a row index, like `tbl.col`, stands for all rows. Sub-keys of the key itself come
// only when asked for, yet `tbl` alone takes everything below it, `tbl.0.col-display` included.
test.each([
  ["amount", false, "amount=1"],
  ["amount", true, "amount=1 amount-display=one"],
  ["tbl.col", false, "tbl.0.col=a tbl.1.col=b tbl.10.col=d"],
  ["tbl.col", true, "tbl.0.col=a tbl.0.col-display=A tbl.1.col=b tbl.10.col=d"],
  ["tbl.1.col", false, "tbl.1.col=b"],
  ["tbl.1", false, "tbl.1.col=b tbl.1.x=c"],
  ["tbl", false, TABLE.slice(TABLE.indexOf("tbl"))],
  ["none", true, ""],
])("the entries of %s, sub-keys %s, are %s", (key, withSubKeys, expected) => {
  expect(written(formWith(TABLE).getRecords(key, withSubKeys))).toBe(expected);
});

test("entries are found as their matcher finds them, however the data came about", () => {
  // A name with a hyphen looks like a sub-key of "a", and row 12 begins like row 1: the cases that
  // a plain comparison of beginnings gets wrong.
  const names = ["a", "b", "a-b"];
  const rows = ["", "0.", "1.", "12."];
  const keys = names.flatMap((name) =>
    rows.flatMap((row) =>
      names.flatMap((below) => (row ? [`${name}.${row}${below}`, `${name}.${row}${below}.1.a`] : [name])),
    ),
  );
  const form = new Form();
  // Each bare name occurs three times among the keys; setting it again replaces its value. The
  // index as value tells entries apart.
  for (const [index, key] of keys.entries()) form.setValue(key, index);
  for (const key of keys.filter((_, index) => index % 5 === 0)) form.removeRecord(key);
  // The added keys were never set: some lack the row index, and `a.1` names a whole row.
  for (const key of [...keys, "a.b", "a.a.a", "a.1", "b.a-b"])
    for (const withSubKeys of [false, true]) {
      // The matcher tests every key of the data one by one, and so gives both the entries and the
      // order that `getRecords` has to reach.
      const matcher = keyMatcher(key, withSubKeys);
      expect(form.getRecords(key, withSubKeys), key).toEqual(form.data.filter(({ k }) => matcher.test(k)));
    }
});

test("a key that ends with a hyphen reads all sub-keys", () => {
  const form = formWith(
    "my-colour=3 my-colour-display=Red my-colour-filter=warm tbl.0.col-display=A tbl.0.col-filter=x tbl.1.col-display=B",
  );
  // The name has a hyphen of its own, so the sub-key begins after the whole key that was asked
  // for, not after the first hyphen.
  expect(form.getValue("my-colour-")).toEqual({ display: "Red", filter: "warm" });
  // The sub-keys of one row are gathered into one record, under the key without the hyphen.
  expect(form.getRecords("tbl.col-")).toEqual([
    { k: "tbl.0.col", v: { display: "A", filter: "x" } },
    { k: "tbl.1.col", v: { display: "B" } },
  ]);
  expect(form.getRecords("tbl-")).toEqual(form.getRecords("tbl.col-"));
});

test("files and attachments read as their number", () => {
  const form = new Form({
    files: [{ key: "tbl.0.photo" }, { key: "photo" }, { key: "photo" }],
    attachments: [{ keys: ["photo", "doc"] }, { keys: ["doc"], deletedAt: "2026-01-01" }],
  });
  expect(form.getValue("photo", "file")).toBe(2);
  // No files read as null, like a field without a value, not as 0.
  expect(form.getValue("other", "file")).toBeNull();
  expect(form.getRecords("tbl.photo", false, "file")).toEqual([{ k: "tbl.0.photo", v: 1 }]);
  // Two attachments are filed under `doc`, but the deleted one doesn't count.
  expect(form.getValue("doc", "attachment")).toBe(1);
  // The document has no data entries at all: a file alone makes its row count.
  expect([form.countData("tbl"), form.anyData("tbl.0."), form.anyData("tbl.1.")]).toEqual([1, true, false]);
});

test("only a change marks the document as edited", () => {
  const form = formWith("a=1");
  // The text is trimmed before it is compared, so " 1 " equals the stored "1" and nothing has
  // changed.
  expect(form.setValue("a", " 1 ")).toBe("1");
  expect([form.dirty, form.valid]).toEqual([false, true]);
  form.setValue("b", 0);
  // 0 is a value, not an empty field. The change also takes back `valid`.
  expect([form.dirty, form.valid, form.data.at(-1)]).toEqual([true, false, { k: "b", v: 0 }]);
});

test("the rows of a component as records", () => {
  const form = formWith(
    "big-tbl.2.my-col=a big-tbl.0.x=b big-tbl.0.x-display=B big-tbl.0.sub.1.y=c big-tbl=d",
  );
  // Rows stand at their index whatever the order of the data, so the missing row 1 leaves a gap.
  // `big-tbl=d` belongs to no row and is left out.
  expect(form.getDataNested("big-tbl")).toEqual([
    { x: "b", "x-display": "B", sub: [undefined, { y: "c" }] },
    undefined,
    { "my-col": "a" },
  ]);
});

test("a row is deleted, and those below move up, each value once", () => {
  const released: FileRef[] = [];
  releaseFilesWith((files) => released.push(...files));
  const form = new Form({
    data: entries("tbl.0.a=0 tbl.1.a=1 tbl.1.a=conflict tbl.2.a=2 tbl.10.a.3.b=10 tbl2.1.a=x tbl=y"),
    files: [{ key: "tbl.1.photo" }, { key: "tbl.2.photo" }],
    attachments: [{ keys: ["tbl.2.doc", "tbl.1.doc"] }],
    refusedTexts: { "tbl.1.b": "1x", "tbl.2.b": "2x", b: "x" },
  });
  // Of two entries with the same key, the first is the one that is read.
  expect(written(form.getRecords("tbl.1.a"))).toBe("tbl.1.a=1");
  // The function gets a row's index: false deletes the row, a number is its new index, and
  // undefined leaves it as it is. Row 2 becomes 1 and must not be taken for the deleted row 1
  // then.
  form.keyOperation("tbl.", (row) => {
    if (row === 1) return false;
    return row > 1 ? row - 1 : undefined;
  });
  // Only the index right after the path changes: `tbl.10.a.3.b` becomes `tbl.9.a.3.b`, its inner 3
  // stays. `tbl2` and the plain `tbl` aren't touched.
  expect(written(form.data)).toBe("tbl.0.a=0 tbl.1.a=2 tbl.9.a.3.b=10 tbl2.1.a=x tbl=y");
  expect(form.getValue("tbl.1.a")).toBe("2");
  // Files, attachments and refused texts move along with the values; otherwise they would show up
  // in the wrong row.
  expect([form.files, form.attachments]).toEqual([[{ key: "tbl.1.photo" }], [{ keys: ["tbl.1.doc"] }]]);
  expect(form.refusedTexts).toEqual({ "tbl.1.b": "2x", b: "x" });
  // This is the deleted row's file. The one that moved up has the same key now, but is kept.
  expect(released).toEqual([{ key: "tbl.1.photo" }]);
  // Counted up to the last row, gaps included: the highest index is 9, which makes 10.
  expect(form.countData("tbl")).toBe(10);
});

test("a row that has lost its last value doesn't count, however the value went", () => {
  const form = formWith("tbl.0.a=0 tbl.1.inner.0.a=1 tbl.2.a=2 tbl.2.a=conflict");
  form.removeRecord("tbl.2.a");
  // The conflicting entry must not come to light once the first is removed: row 2 is gone, and
  // rows 0 and 1 remain.
  expect([form.getValue("tbl.2.a"), form.countData("tbl")]).toEqual([null, 2]);
  // Takes the only value of row 1, two levels down, so the count falls to 1.
  form.keyOperation("tbl.1.inner.", () => false);
  expect([form.countData("tbl"), form.anyData("tbl.1."), written(form.data)]).toEqual([
    1,
    false,
    "tbl.0.a=0",
  ]);
});

test("removing a key takes its sub-keys and all below it, with the files when asked", () => {
  const form = new Form({
    data: entries("a=1 a-display=2 a.0.b=3 ab=4"),
    files: [{ key: "a" }, { key: "ab" }],
    attachments: [{ keys: ["a.0.c", "d"] }],
  });
  form.removeRecords("a");
  // `ab` only begins like `a` and stays. Without the second argument both files stay as well.
  expect([written(form.data), form.files.length]).toEqual(["ab=4", 2]);
  form.removeRecords(/^a$|^a\./, true);
  // An attachment loses just the key that matches; it stays as long as it is filed under another
  // one.
  expect([form.files, form.attachments]).toEqual([[{ key: "ab" }], [{ keys: ["d"] }]]);
  form.set({ dirty: false });
  form.removeRecords("a", true);
  expect(form.dirty).toBe(false); // nothing was left to remove
});

test("entries sort by rows as numbers", () => {
  const sorted = entries("t.10.c=1 t.9.c=1 a.0.b=1 t.9.b=1").sort(Form.sortByKeyFn);
  // As text, "t.10" would come before "t.9". Within a row, the rest of the key decides.
  expect(sorted.map(({ k }) => k)).toEqual(["a.0.b", "t.9.b", "t.9.c", "t.10.c"]);
  // A key and one in a row below it count as equal. As sorting is stable, they keep the order they
  // had.
  expect(Form.sortByKeyFn({ k: "a", v: 1 }, { k: "a.0.b", v: 1 })).toBe(0);
});

test("a new document knows its device; what it is made of loses its identity", () => {
  const form = new Form({ formId: "1" });
  expect(form.formId).toBe("1");
  expect(form.creatorUUID).toMatch(/^[0-9a-z]+-[0-9a-z]+_-?[0-9a-f]+$/);
  const data = Form.reset({ ...form.toStored(), id: "7" });
  // If `formId` survived `reset`, the new document would pass for the one that it was made from.
  expect(new Form(data).formId).not.toBe("1");
});

test("tags are drawn by group and name, and nothing in them becomes markup", () => {
  const form = new Form({
    tagInfo: {
      1: { name: "<b>", bgColor: "red;x:y" },
      2: { name: "B", group: "z", bgColor: "#222" },
      3: { name: "A", group: "z", bgColor: "#FF0" },
      4: { name: "C", icon: "f005" },
    },
  });
  const pills = form.getTagDisplayHtmlString();
  // Tags with a group come first, by name. "red;x:y" would smuggle a second declaration into the
  // style, so white takes its place. The text's color goes with the background: black on #FF0,
  // white on #222.
  expect(
    [...pills.matchAll(/background-color:(.*?);color:(.*?)">(.*?)<\/div>/g)].map(([, ...pill]) => pill),
  ).toEqual([
    ["#FF0", "#000", "A"],
    ["#222", "#FFF", "B"],
    ["#FFF", "#000", "&lt;b&gt;"],
  ]);
});

test("what an edit changes is stored at once, and together", async () => {
  const form = new Form();
  Forms.add(form);
  // Watched on the prototype, since setting a property on `localStorage` itself would store an
  // item. The spy still calls the real method, so the text can be read back below.
  const write = vi.spyOn(Object.getPrototypeOf(localStorage), "setItem");
  for (const text of ["v", "ve", "vex"]) form.setValue("name", text);
  expect(write).not.toHaveBeenCalled();
  // Writing waits for the clock, which lets the three changes end in one write.
  await clock.advance(20);
  expect(write.mock.calls.filter(([key]) => key === `Forms-${form.id}`)).toHaveLength(1);
  const stored = JSON.parse(localStorage.getItem(`Forms-${form.id}`) ?? "");
  expect(loaded(Form, stored)).toMatchObject({
    data: [{ k: "name", v: "vex" }],
    dirty: true,
    formId: form.formId,
  });
});

test("the embedded layer hears which documents there are, and of their titles and ids only", async () => {
  const heard: unknown[] = [];
  const note = (name: string) => (what: unknown) => heard.push([name, what]);
  const service = {
    setForms: note("set"),
    addForms: note("add"),
    updateForm: note("update"),
    removeForms: note("remove"),
  };
  // The service comes by a promise, so the calls reach it only after the changes below, which run
  // without a pause.
  vi.spyOn(ZaduVoz, "getAppService").mockResolvedValue({ getLocalFormService: () => service } as never);
  Forms.loadData([{ id: "1", formId: "f1", templateId: "t1" }]);
  const form = Forms.records[0];
  form.setValue("a", 1);
  form.title = "Audit";
  form.formId = "f2";
  app.fire("layerreset");
  Forms.remove(form);
  const summary = { formId: "f1", templateId: "t1", title: undefined, taskEventId: undefined };
  await vi.waitFor(() => expect(heard.length).toBe(5));
  // The value of `a` causes no call. The update still says "f1" although `formId` had changed
  // before it was delivered: a summary is taken at the moment of the change. A new `formId` sends
  // the whole list again, as does `layerreset`.
  expect(heard).toEqual([
    ["set", [summary]],
    ["update", { ...summary, title: "Audit" }],
    ["set", [{ ...summary, title: "Audit", formId: "f2" }]],
    ["set", [{ ...summary, title: "Audit", formId: "f2" }]],
    ["remove", ["f2"]],
  ]);
});
