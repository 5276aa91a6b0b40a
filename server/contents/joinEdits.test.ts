/*
 * Checks how joinEdits puts together what an editor and others have made of one document since
 * both started from the same state. A test builds three states, the editor's own, the one before
 * and the present one, mostly from short row strings or plain key and value objects. It joins them
 * with a small template and compares the content, or the notices that come with it: contested,
 * replaced, kept and staying. Rows are told apart by their names, while entries are keyed by
 * positions, so a join has to renumber the keys whenever rows come, go or move. Most comparisons
 * go through `stored`, which disregards the order of entries but not that of rows.
 */
import { expect, test } from "vitest";
import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import type { RowNames } from "../../src/base/entries/rowNames.ts";
import type { FormContent } from "../records/FormContent.ts";
import type { Template } from "../records/Template.ts";
import { joinEdits } from "./joinEdits.ts";

/** Rows such as "a Hem torn": the row's name, and what stands in its columns. Photos are files. */
function visit(rows: string[], photos: Record<string, string> = {}): FormContent {
  // Cells are split at single spaces, so neither a name nor a value can contain one.
  const cells = rows.map((row) => row.split(" "));
  const names = cells.map(([name]) => name);
  // The key takes the row's position, not its name: "b Cuff torn" as the second row gives
  // rows.1.spot "Cuff" and rows.1.note "torn". A "-" leaves its column without an entry, so "empty
  // -" is a row that exists by its name alone. There are keys for three columns, so a row string
  // holds at most a name and three values.
  const data = cells.flatMap(([, ...texts], row) =>
    texts.flatMap((v, at) => (v === "-" ? [] : { k: `rows.${row}.${["spot", "note", "secret"][at]}`, v })),
  );
  // Photos are given by row name, and the empty name stands for the photo outside of all rows. A
  // name has to occur in `rows`, as indexOf would otherwise put -1 into the key.
  const files = Object.entries(photos).map(([name, fileId]) => {
    return { key: name ? `rows.${names.indexOf(name)}.photo` : "photo", fileId };
  });
  return { data, files, rowNames: { rows: names }, tags: [], parentIds: [] } as unknown as FormContent;
}

/**
 * The third column, rows.secret, has no entry here, although `visit` can fill it.
 */
const types = {
  photo: "file",
  "photo-notes": "string",
  "rows.photo": "file",
  "rows.spot": "string",
  "rows.note": "string",
};
/**
 * Names equal keys and there are no pages, so notices in tests that use this template as it is
 * read like "rows 1, note". Tests that need labels, columns or calculations spread it and add
 * their own.
 */
const template = {
  keyMap: Object.entries(types).map(([key, type]) => ({ key, type, name: key })),
} as unknown as Template;

/**
 * The order is own, before, present, whereas the table of the first test lists before ahead of
 * own. Swapping the first two would turn what the editor has done into its reverse.
 */
function join(
  own: FormContent,
  before: FormContent,
  content: FormContent,
  isUnseen?: (key: string) => boolean,
) {
  return joinEdits(own, before, { content, attachments: [] }, template, isUnseen);
}

/** What has been stored, in an order of its own. */
function stored({ data, files, rowNames }: FormContent) {
  // Each entry becomes one string, so the number 4 and the text "4" count as equal here, and marks
  // such as filledIn or a file's property are not compared.
  const texts = [
    ...data.map(({ k, v }) => `${k} ${v}`),
    ...files.map(({ key, fileId }) => `${key} ${fileId}`),
  ];
  // Only the texts are sorted. The row names keep their order, so a wrong order of rows still
  // fails, as do entries under the wrong position.
  return [rowNames, texts.sort()];
}

// A list in the last column is the expected content, a string the expected notice. Rows that both
// add at the same position have different names, so both stay, the others' first. A row that one
// side removes stays if the other has changed it. In "changed one cell", the editor has removed
// row a, so the contested row b is number 1, though it stands second for the others. A cell is
// contested only if both sides have changed it, and to different values: an editor who is back at
// "torn" gets the others' "worn".
test.each<[what: string, before: string[], own: string[], present: string[], joined: string[] | string]>([
  ["added and removed", ["a Hem", "b Cuff"], ["b Cuff"], ["a Hem", "b Cuff", "c Zip"], ["b Cuff", "c Zip"]],
  ["added the same", ["a Hem"], ["a Hem", "b Zip"], ["a Hem", "c Zip"], ["a Hem", "c Zip", "b Zip"]],
  ["corrected different columns", ["a Hem torn"], ["a Hen torn"], ["a Hem worn"], ["a Hen worn"]],
  [
    "removed and changed",
    ["a Hem torn", "b Cuff"],
    ["b Cuff"],
    ["a Hem worn", "b Cuff"],
    ["a Hem worn", "b Cuff"],
  ],
  [
    "changed and removed",
    ["a Hem torn", "b Cuff"],
    ["a Hem worn", "b Cuff"],
    ["b Cuff"],
    ["a Hem worn", "b Cuff"],
  ],
  [
    "moved and changed",
    ["a Hem", "b Cuff", "c Zip"],
    ["c Zip", "a Hem", "b Cuff"],
    ["a Hem", "b Cuff torn", "c Zip"],
    ["c Zip", "a Hem", "b Cuff torn"],
  ],
  [
    "changed and moved",
    ["a Hem", "b Cuff", "c Zip"],
    ["a Hem", "b Cuff torn", "c Zip"],
    ["c Zip", "a Hem", "b Cuff"],
    ["c Zip", "a Hem", "b Cuff torn"],
  ],
  [
    "changed one cell",
    ["a Hem", "b Cuff torn"],
    ["b Cuff worn"],
    ["a Hem", "b Cuff mended"],
    'Others have entered rows 1, note: "mended". Submit again to keep yours.',
  ],
  ["changed one cell alike", ["b Cuff torn"], ["b Cuff worn"], ["b Cuff worn"], ["b Cuff worn"]],
  [
    "changed one cell, and the editor has taken that back",
    ["b Cuff torn"],
    ["b Cuff torn"],
    ["b Cuff worn"],
    ["b Cuff worn"],
  ],
])("two people have %s", (_, before, own, present, joined) => {
  // Reorders the columns of the table into the order that `join` expects.
  const [mine, old, theirs] = [own, before, present].map((rows) => visit(rows));
  if (typeof joined === "string") expect(join(mine, old, theirs).contested).toBe(joined);
  else expect(stored(join(mine, old, theirs).content)).toEqual(stored(visit(joined)));
});

// The row b is named by its spot in the present state, "Zip", since the column before it is empty.
// Where the contested cell is itself the first that can be named, the row goes by its number,
// counted from 1.
test("what others have entered is named by what stands first in its row now, and quoted as far as there is room", () => {
  const columns = ["no", "spot", "note"].map((key) => ({ xtype: "gridcol", key, text: `The ${key}` }));
  const pages = [{ xtype: "page", items: [{ xtype: "table", key: "rows", fieldLabel: "Orders", columns }] }];
  const entered = (cell: string, present: string[], isUnseen?: (key: string) => boolean) => {
    // The editor's state differs from the one before in row b alone, so whatever is contested lies
    // in that row.
    const [own, before] = [
      ["a Hem", `b ${cell}`],
      ["a Hem", "b Cuff torn"],
    ].map((rows) => visit(rows));
    const theirs = { content: visit(present), attachments: [] };
    return joinEdits(own, before, theirs, { ...template, pages } as Template, isUnseen).contested;
  };
  // Seven characters twelve times make 84, more than a quote holds: 73 of them and the ellipsis
  // are expected.
  const long = "mended-".repeat(12);
  expect(entered("Cuff worn", [`b Zip ${long}`, "a Hem"])).toBe(
    `Others have entered Orders "Zip", The note: "${long.slice(0, 73)}…". Submit again to keep yours.`,
  );
  expect(entered("Zip torn", ["a Hem", "b Hook torn"])).toContain('Orders 2, The spot: "Hook"');
  // The spot has become "Zip", but the editor may not see it, so the notice must not give it away
  // as the name of the row. The note is then the first visible cell, and being the contested one,
  // it leaves only the number.
  expect(entered("Cuff worn", ["a Hem", "b Zip new"], (key) => key.endsWith("spot"))).toContain(
    "Orders 2, The note",
  );
});

// A notice is due only for a row that the editor has removed and others have changed. It must name
// the row without showing a field that the editor can't see.
test("who removes a row that others have changed reads which one stays, as far as they may see it", () => {
  const columns = ["spot", "note"].map((key) => ({ xtype: "textcol", key }));
  const pages = [
    { xtype: "page", items: [{ xtype: "table", key: "rows", fieldLabel: "Findings", columns }] },
  ];
  const staying = (own: string[], present: string[], isUnseen?: (key: string) => boolean) => {
    const theirs = { content: visit(present), attachments: [] };
    const found = { ...template, pages } as Template;
    return joinEdits(visit(own), visit(["a Hem", "b Cuff torn"]), theirs, found, isUnseen).staying;
  };
  const changed = ["a Hem", "b Cuff worn"];
  const reason = "wasn't removed: others have changed it meanwhile.";
  expect(staying(["a Hem"], changed)).toEqual([`Findings "Cuff" ${reason}`]);
  // With the spot unseen, the row is named by the next cell that may be shown, its note "worn".
  expect(staying(["a Hem"], changed, (key) => key.endsWith("spot"))).toEqual([`Findings "worn" ${reason}`]);
  // Neither case has a notice. In the first, the editor removes row a, which nobody has changed,
  // so it goes. In the second, the others have removed row b and the editor has changed it: it
  // stays, but the editor never asked for its removal.
  expect([staying(["b Cuff torn"], changed), staying(changed, ["a Hem"])]).toEqual([[], []]);
});

test("a row that comes back brings all that lies in it, and rows that nobody has filled stand last", () => {
  const rooms = (texts: Record<string, string>, rowNames: RowNames) => {
    const data = Object.entries(texts).map(([k, v]) => ({ k, v }));
    return { data, files: [], rowNames, tags: [], parentIds: [] } as unknown as FormContent;
  };
  // Keys of entries hold positions at each level, as in rooms.0.walls.1, while the lists of row
  // names are kept under the names of the rows around them, as in rooms.a.walls.
  const walls = { "rooms.0.walls.0.spot": "Hem", "rooms.0.walls.1.spot": "Cuff" };
  const names = { rooms: ["a"], "rooms.a.walls": ["b", "c"] };
  const own = rooms({ ...walls, "rooms.0.note": "torn" }, names);
  // The others have removed the room, and their list of its walls lacks b as well. The editor has
  // only added a note to the room, yet both walls have to come back with it, in their former
  // order.
  const present = rooms({}, { rooms: [], "rooms.a.walls": ["c"] });
  expect(stored(join(own, rooms(walls, names), present).content)).toEqual(stored(own));
  // Both sides add a row after a. Compared with "added the same" above, the others' row holds
  // nothing, so it yields its place to the editor's filled row b and comes last.
  const theirs = visit(["a Hem", "empty -"]);
  expect(join(visit(["a Hem", "b Zip"]), visit(["a Hem"]), theirs).content.rowNames).toEqual({
    rows: ["a", "b", "empty"],
  });
});

// The sum shows which rows have been counted, the joined text also in which order. After a mere
// move the sum of 1 and 3 is 4 either way, but the text changes from "13" to "31".
test("results follow the rows that are left, also those that come back or stand elsewhere", () => {
  const calculations = [
    { display: "{sum}", formula: "sum({rows.spot})" },
    { display: "{all}", formula: 'join({rows.spot}, "")' },
  ];
  // Works the results out by hand for the given rows, so that each of the three states is
  // consistent in itself and the expected one doesn't rest on the formulas.
  const counted = (rows: string[]) => {
    const content = visit(rows);
    const spots = rows.map((row) => row.split(" ")[1]);
    const results = { sum: spots.reduce((sum, spot) => sum + Number(spot), 0), all: spots.join("") };
    return { ...content, data: [...content.data, ...Object.entries(results).map(([k, v]) => ({ k, v }))] };
  };
  const keyMap = [...template.keyMap, { key: "sum" }, { key: "all" }];
  // In the first case the others' results are 1 and "1" because row b is gone for them; it comes
  // back with the editor's note, so 4 and "13" are due. In the second, the editor's results are
  // outdated by the others' move.
  for (const [own, present, joined] of [
    [["a 1", "b 3 torn"], ["a 1"], ["a 1", "b 3 torn"]],
    [
      ["a 1 torn", "b 3"],
      ["b 3", "a 1"],
      ["b 3", "a 1 torn"],
    ],
  ]) {
    const content = joinEdits(
      counted(own),
      counted(["a 1", "b 3"]),
      { content: counted(present), attachments: [] },
      { ...template, keyMap, calculations } as unknown as Template,
    ).content;
    expect(stored(content)).toEqual(stored(counted(joined)));
  }
});

// A typed result holds as long as the other side leaves its sources alone. "Strike" survives a
// change of the note and of the second row, but not a new number of faults: 5 is more than 3, so
// "Failed" is due.
test("what either has typed over a result stays, unless the other has changed something that it follows from", () => {
  const keyMap = ["note", "rows.faults", "rows.points", "faults", "verdict"].map((key) => ({ key }));
  const calculations = [
    { display: "{rows.points}", formula: "{rows.faults} * 4" },
    { display: "{verdict}", formula: "{faults} > 3 ? 'Failed' : 'Passed'" },
  ];
  const visited = { ...template, titleTpl: "{verdict}", keyMap, calculations } as unknown as Template;
  const before = {
    note: "Dry",
    "rows.0.faults": 2,
    "rows.0.points": 8,
    "rows.1.faults": 1,
    "rows.1.points": 4,
  };
  // The title repeats the verdict, as titleTpl demands, so comparing titles shows whether the
  // title has followed the joined verdict.
  const contentOf = (values: object) => {
    const all = { ...before, faults: 3, verdict: "Passed", ...values };
    const data = Object.entries(all).map(([k, v]) => ({ k, v }));
    return { ...visit([]), rowNames: { rows: ["a", "b"] }, title: all.verdict, data } as FormContent;
  };
  // Both typed values contradict their formulas: 2 faults would give "Passed", and 1 fault in the
  // first row would give 4 points instead of 3. The other side's changes lie in the second row,
  // which must not cause the first to be worked out anew.
  const strike = { faults: 2, verdict: "Strike", "rows.0.faults": 1, "rows.0.points": 3 };
  const other = { note: "Wet", "rows.1.faults": 3, "rows.1.points": 12 };
  const failed = { faults: 5, verdict: "Failed" };
  for (const [own, present, joined] of [
    [other, strike, { ...strike, ...other }],
    [strike, other, { ...strike, ...other }],
    [failed, { verdict: "Strike" }, failed],
  ]) {
    const form = { content: contentOf(present), attachments: [] };
    const { content } = joinEdits(contentOf(own), contentOf({}), form, visited);
    expect([content.title, stored(content)]).toEqual([contentOf(joined).title, stored(contentOf(joined))]);
  }
});

// The age depends on the day of the reading, so the expected 2 can only come from the state of the
// device that entered the new cast; working it out when the test runs would give another number.
test("a result that reads the day stays as a device has worked it out from the values that meet", () => {
  const calculations = [
    { display: "{age}", formula: "timespan({cast}, now(), 'd')" },
    { display: "{verdict}", formula: "{age} > {limit} ? 'old' : 'fresh'" },
  ];
  const keyMap = ["cast", "limit", "age", "verdict", "note"].map((key) => ({ key }));
  const contentOf = (values: Record<string, unknown>) => {
    const data = Object.entries({ cast: 1, limit: 4, age: 5, verdict: "old", ...values });
    return { ...visit([]), data: data.map(([k, v]) => ({ k, v })) } as FormContent;
  };
  const joined = (own: object, present: object) => {
    const states = [own, {}, present].map((values) => contentOf({ ...values }));
    const form = { content: states[2], attachments: [] };
    const { data } = joinEdits(states[0], states[1], form, {
      keyMap,
      calculations,
    } as unknown as Template).content;
    // Turned into an object, the entries can be compared by key whatever their order.
    return Object.fromEntries(data.map(({ k, v }) => [k, v]));
  };
  const [recast, limited] = [
    { cast: 4, age: 2, verdict: "fresh" },
    { limit: 9, verdict: "fresh" },
  ];
  const both = { ...recast, limit: 4, note: "wet" };
  expect([joined({ note: "wet" }, recast), joined(recast, { note: "wet" })]).toEqual([both, both]);
  // One side has compared age 5 with limit 9, the other age 2 with limit 4. Neither has seen 9 and
  // 2 together, so no verdict is expected, though both read "fresh".
  expect(joined(limited, recast)).toEqual({ cast: 4, limit: 9, age: 2 });
});

// One answer hides the next: without "Yes" at the doors the number goes, without a number above 0
// the question about the side goes with its button, and the points fall from 30 to 0. A number
// that the editor has corrected from 3 to 4 is cleared too, without being contested. In the last
// case the doors were at "No" all along, so nothing has newly hidden the 3, and it stays with all
// that depends on it.
test.each<[what: string, own: object, before: object, present: object, joined: object]>([
  ["the other's answer hides", { doors: "Yes", many: 3 }, { doors: "Yes" }, { doors: "No" }, { doors: "No" }],
  [
    "the other's answer hides, though the editor has corrected it,",
    { doors: "Yes", many: 4 },
    { doors: "Yes", many: 3 },
    { doors: "No" },
    { doors: "No" },
  ],
  [
    "the editor's answer hides",
    { doors: "No" },
    { doors: "Yes" },
    { doors: "Yes", many: 3 },
    { doors: "No" },
  ],
  [
    "was hidden before, as by a new rule,",
    { doors: "No", many: 3 },
    { doors: "No", many: 3 },
    { doors: "No", many: 3, note: "wet" },
    { doors: "No", many: 3, note: "wet" },
  ],
])("what %s is cleared only if an answer hides it, with all that it hides in turn", (_, ...states) => {
  const number = { xtype: "numberfield", hidden: true, clearHiddenData: true };
  const buttons = ["Inside", "Outside"].map((keyName) => {
    return { xtype: "radio", key: keyName.toLowerCase(), keyName, clearHiddenData: true };
  });
  // "many-open" has clearHiddenData as well but is visible from the start. Its 1 in every state
  // shows that the setting alone clears nothing.
  const items = [
    { xtype: "textfield", key: "doors" },
    { ...number, key: "many" },
    { ...number, key: "many-open", hidden: false },
    { xtype: "radiogroup", key: "side", shallow: true, hidden: true, items: buttons },
  ];
  const keys = ["doors", "many", "many-open", "side", "inside", "outside", "points", "note"];
  // Fields are hidden by default, and a rule that holds shows its field. Clearing therefore
  // depends on a rule that ceases to hold.
  const shows = (rule: string, field: string) => ({
    rule,
    style: {},
    fields: [field],
    config: { hidden: false },
  });
  const template = {
    keyMap: keys.map((key) => ({ key })),
    pages: [{ xtype: "page", items }],
    calculations: [{ display: "{points}", formula: "{many} * 10" }],
    conditionalStyles: [shows("{doors} == 'Yes'", "many"), shows("{many} > 0", "side")],
  } as unknown as Template;
  // Completes each state with what follows from its number: 3 brings the answer "Inside", its
  // button and 30 points; no number means neither answer nor button, and 0 points.
  const [own, before, present, joined] = states.map((values: { many?: number }) => {
    const { many = 0 } = values;
    const answer = many ? { side: "Inside", inside: true } : {};
    const all = { ...values, ...answer, "many-open": 1, points: many * 10 };
    return { ...visit([]), data: Object.entries(all).map(([k, v]) => ({ k, v })) } as FormContent;
  });
  const { content, contested } = joinEdits(own, before, { content: present, attachments: [] }, template);
  expect([stored(content), contested]).toEqual([stored(joined), undefined]);
});

// Two photos in one place don't hold up the editor as two texts would: the editor's stays, and
// `replaced` names the place.
test("a colleague's photo is no obstacle; where both have taken one, the editor's stands", () => {
  const [old, worn] = [visit(["a Hem torn"]), visit(["a Hem worn"])];
  const theirs = visit(["a Hem torn"], { a: "theirs.jpg" });
  const mine = visit(["a Hem worn"], { a: "mine.jpg" });
  expect(stored(join(worn, old, theirs).content)).toEqual(stored(visit(["a Hem worn"], { a: "theirs.jpg" })));
  expect(join(mine, old, theirs)).toMatchObject({
    content: { files: mine.files },
    replaced: ["rows 1, photo"],
  });
  // The editor has removed the first photo while the others have put a second in its place. The
  // second stays, and as no photo of the editor's displaces it, nothing is reported as replaced.
  const [first, second] = ["first", "second"].map((fileId) => visit([], { "": fileId }));
  expect(join(visit([]), first, second)).toMatchObject({ content: { files: second.files }, replaced: [] });
});

// Notes meet one by one only while both sides have the same picture, since their positions mean
// nothing on another one.
test("two people's notes on one picture meet; where one of them has another picture, the editor's stand", () => {
  const noted = (fileId: string, ...notes: string[]) => {
    // A note is written as one digit, a space and its text, so "3 Zip" has the title 3 and the
    // value "Zip".
    const v = notes.map((note) => ({ title: Number(note[0]), value: note.slice(2), x: 0, y: 0, h: 9, w: 9 }));
    return { ...visit([], { "": fileId }), data: [{ k: "photo-notes", v: JSON.stringify(v) }] };
  };
  const [before, own] = [noted("a", "1 Hem", "2 Cuff"), noted("a", "1 Hem", "3 Zip")];
  const theirs = ["1 Hem", "2 Cuff", "3 Hood"];
  // The editor has removed note 2 and added a 3, and the others have added a 3, too. Theirs keeps
  // its number, so "Zip" moves on to 4, and the removed "Cuff" doesn't come back.
  expect(join(own, before, noted("a", ...theirs)).content.data).toEqual(
    noted("a", "1 Hem", "3 Hood", "4 Zip").data,
  );
  // A drawing is a second file under the same key, told apart by its property. It doesn't make the
  // picture another one, so it joins from either side and replaces nothing.
  const drawn = { ...own, files: [...own.files, { key: "photo", property: "canvasSrc", fileId: "circle" }] };
  for (const sides of [
    [drawn, noted("a", ...theirs)],
    [noted("a", ...theirs), drawn],
  ])
    expect(join(sides[0], before, sides[1])).toMatchObject({ content: { files: drawn.files }, replaced: [] });
  // Removing all notes removes those that were there before, 1 and 2, but not the 3 that the
  // others have added meanwhile.
  const emptied = visit([], { "": "a" });
  expect(join(emptied, before, noted("a", ...theirs))).toMatchObject({
    content: noted("a", "3 Hood"),
    replaced: [],
  });
  // The others have exchanged picture a for b. The editor's notes belong to a, so picture and
  // notes stay together as the editor has them.
  expect(join(own, before, noted("b", ...theirs))).toMatchObject({
    content: { data: own.data, files: own.files },
    replaced: ["photo"],
  });
});

// Row b has the number "1." for the editor, "2." before and "3." for the others, which would be
// contested in an ordinary field. It ends as "2.", by its place after d. Row a has moved from "1."
// to "2." for the others, but that is no entry that could keep it.
test("rows are numbered as they stand: nobody is asked for a number, and it keeps no removed row", () => {
  const counter = { xtype: "counter", key: "no", saveValue: true, suffix: "." };
  const pages = [{ xtype: "page", items: [{ xtype: "dynamicpanel", key: "rows", items: [counter] }] }];
  const numbered = (rows: string[]) => {
    const content = visit(rows);
    const numbers = rows.map((_, row) => ({ k: `rows.${row}.no`, v: `${row + 1}.` }));
    return { ...content, data: [...content.data, ...numbers] };
  };
  const [old, own, present] = [
    ["a Hem", "b Cuff", "c Zip"],
    ["b Cuff", "c Zip"],
    ["d Hood", "a Hem", "b Cuff", "c Zip"],
  ].map(numbered);
  const { content } = joinEdits(own, old, { content: present, attachments: [] }, { ...template, pages });
  expect(stored(content)).toEqual(stored(numbered(["d Hood", "b Cuff", "c Zip"])));
});

// The editor's state holds another secret, "mine", than the one before, yet the others' "new" is
// taken without a question, while the visible note "torn" is joined as usual.
test("what others change where the editor can't see it is never asked for", () => {
  const isUnseen = (key: string) => key.endsWith("secret");
  const states = [["a Hem torn mine"], ["a Hem worn old"], ["a Hem worn new"]].map((rows) => visit(rows));
  const { content } = join(states[0], states[1], states[2], isUnseen);
  expect(stored(content)).toEqual(stored(visit(["a Hem torn new"])));
});

/** A report on eight substances with the results of some samples, which stand side by side under their names. */
function report(results: Record<string, number | null>, changed?: number): FormContent {
  // Samples are keyed by their place within each row, in the order of `results`. A null leaves a
  // sample with its name but without a result, and `changed` replaces the results of the row P3
  // alone, in each sample that has one.
  const data = Array.from({ length: 8 }, (_, row) => [
    { k: `t.${row}.parameter`, v: `P${row}` },
    ...Object.entries(results).flatMap(([name, v], place) => [
      { k: `t.${row}.samples.${place}.name`, v: name },
      ...(v === null ? [] : [{ k: `t.${row}.samples.${place}._`, v: row === 3 ? (changed ?? v) : v }]),
    ]),
  ]);
  return { data: data.flat(), files: [], tags: [], parentIds: [] } as unknown as FormContent;
}

test("what is closed once it is filled stays as the first has filled it; what anybody can correct is asked for", () => {
  const settings = {
    begun: { autofill: "date", readOnly: true },
    signed: { lockOnChange: true },
    day: { autofill: "date" },
  };
  const items = Object.entries(settings).map(([key, each]) => ({ xtype: "textfield", key, ...each }));
  const pages = [{ xtype: "page", items }];
  const joined = (states: Record<string, string>[]) => {
    const [own, before, content] = states.map((values) => {
      const data = Object.entries(values).map(([k, v]) => ({ k, v }));
      return { data, files: [], rowNames: {}, tags: [], parentIds: [] } as unknown as FormContent;
    });
    return joinEdits(own, before, { content, attachments: [] }, { ...template, pages } as Template);
  };
  // Both have filled the closed fields from empty, so the others, who came first, prevail. Only
  // "signed" is reported as kept: "begun" is filled in by the device and can't be edited, so the
  // editor loses nothing of their own.
  const { content, kept } = joined([
    { begun: "mine", signed: "mine", note: "long" },
    {},
    { begun: "theirs", signed: "theirs" },
  ]);
  expect([stored(content)[1], kept]).toEqual([["begun theirs", "note long", "signed theirs"], ["signed"]]);
  // Here the field already had a value before, so being first no longer decides, and two different
  // changes are contested even where the field locks.
  for (const key of ["day", "signed"])
    expect(joined([{ [key]: "mine" }, { [key]: "old" }, { [key]: "theirs" }]).contested).toContain("theirs");
  // A date that is filled in but stays editable may have been entered by hand, so it is contested
  // even if it was empty before.
  expect(joined([{ day: "mine" }, {}, { day: "theirs" }]).contested).toContain("theirs");
});

test("what a template has filled in is no conflict: it gives way to what somebody has entered", () => {
  const side = (v?: string, filledIn?: DataEntry["filledIn"]) => {
    const data = v ? [{ k: "day", v, filledIn }] : [];
    return { data, files: [], rowNames: {}, tags: [], parentIds: [] } as unknown as FormContent;
  };
  // The outcome has to be the same whether the field was empty before or held a value that was
  // filled in ahead.
  for (const before of [side(), side("planner's", "ahead")]) {
    const joined = (own: FormContent, present: FormContent) => {
      const { content, kept } = join(own, before, present);
      return [content.data[0].v, kept];
    };
    expect(joined(side("mine", true), side("theirs"))).toEqual(["theirs", ["day"]]);
    expect(joined(side("mine"), side("theirs", true))).toEqual(["mine", []]);
    // If both values have merely been filled in, the others' stands and the field is reported as
    // kept.
    expect(joined(side("mine", true), side("theirs", true))).toEqual(["theirs", ["day"]]);
  }
});

// The note is filled by the device and is read-only, so "2026" isn't an entry of the editor's.
// Compare "changed and removed" above, where a changed note does keep its row.
test("a row that a colleague has removed stays gone where a device has only stamped it", () => {
  const note = { xtype: "textfield", key: "note", autofill: "date", readOnly: true };
  const pages = [{ xtype: "page", items: [{ xtype: "dynamicpanel", key: "rows", items: [note] }] }];
  const states = [["a Hem 2026", "b Cuff"], ["a Hem", "b Cuff"], ["b Cuff"]].map((rows) => visit(rows));
  const [own, before, content] = states;
  const joined = joinEdits(own, before, { content, attachments: [] }, { ...template, pages } as Template);
  expect(stored(joined.content)).toEqual(stored(content));
});

test("results stay with their samples when a colleague removes one, which stays if it has a new result", () => {
  const keyMap = ["t.parameter", "t.samples.name", "t.samples._"].map((key) => ({ key, name: key }));
  const joined = (own: FormContent) => {
    const present = { content: report({ Lining: 1, Print: null }), attachments: [] };
    const before = report({ Shell: 1, Lining: 1, Print: null });
    return stored(joinEdits(own, before, present, { keyMap } as unknown as Template).content)[1];
  };
  // Without Shell, Print moves from place 2 to place 1. The editor's 5 was entered under the old
  // place and has to follow the name; otherwise it would end up beside the samples that are left.
  expect(joined(report({ Shell: 1, Lining: 1, Print: 5 }))).toEqual(
    stored(report({ Lining: 1, Print: 5 }))[1],
  );
  // The editor has a new result for Shell in one row only, 7 in P3. The sample nevertheless comes
  // back in all eight rows, with the old results in the others.
  const kept = report({ Shell: 1, Lining: 1, Print: null }, 7);
  expect(joined(kept)).toEqual(stored(kept)[1]);
});

test("a default value that nobody has entered gives way to a colleague's result, and keeps no removed row", () => {
  const keyMap = ["t.parameter", "t.samples.name", "t.samples._"].map((key) => ({ key, name: key }));
  const items = [{ xtype: "chemicaltesttable", key: "t", blockDefaultValue: 0 }];
  const lab = { keyMap, pages: [{ xtype: "page", items }] } as unknown as Template;
  const joined = (own: FormContent, content: FormContent, before = report({ Zip: 1 })) =>
    stored(joinEdits(own, before, { content, attachments: [] }, lab).content)[1];
  const [filled, measured] = [report({ Zip: 1, Button: 0 }), report({ Zip: 1, Button: 5 })];
  // The default 0 yields to the measured 5 whichever side has it, so it doesn't count as a second
  // entry for the same sample.
  for (const [own, present] of [
    [filled, measured],
    [measured, filled],
  ])
    expect(joined(own, present)).toEqual(stored(measured)[1]);
  // Cuts a report to its first rows and names them after their parameters, so that the rows of all
  // states can be matched by name.
  const withRows = (count: number, { data, ...content }: FormContent): FormContent => ({
    ...{ ...content, data: data.filter(({ k }) => Number(k.split(".")[1]) < count) },
    rowNames: { t: Array.from({ length: count }, (_, row) => `P${row}`) },
  });
  const [own, before, present] = [
    withRows(8, filled),
    withRows(8, report({ Zip: 1 })),
    withRows(7, report({ Zip: 1 })),
  ];
  // The editor's new sample has put a default 0 into all eight rows, also into P7, which the
  // others have removed. That 0 must not bring P7 back, but the sample stays in the seven rows
  // that are left.
  expect(joined(own, present, before)).toEqual(stored(withRows(7, filled))[1]);
});

test("what two people do to the sizes and the points of a size chart meets, with the samples of each size", () => {
  const keyMap = ["s.mp", "s.sizes.name", "s.sizes.spec", "s.sizes.measurements._"].map((key) => ({ key }));
  const pages = [{ xtype: "page", items: [{ xtype: "measurementtable", key: "s", blockSizeAdjust: true }] }];
  // Specs are looked up by point and size together, as in "CuffS". The sample count is five for
  // each size, so it shows whether the count has followed the sizes that are left.
  const chart = (points: string[], sizes: string[], specs: Record<string, number> = {}) => {
    const data = points.flatMap((mp, row) => [
      { k: `s.${row}.mp`, v: mp },
      ...sizes.flatMap((name, place) => [
        { k: `s.${row}.sizes.${place}.name`, v: name },
        ...(specs[mp + name] ? [{ k: `s.${row}.sizes.${place}.spec`, v: specs[mp + name] }] : []),
      ]),
    ]);
    data.push({ k: "s-sampleCount", v: 5 * sizes.length }, { k: "s-defectiveCount", v: 0 });
    return { data, files: [], rowNames: { s: points }, tags: [], parentIds: [] } as unknown as FormContent;
  };
  const joined = (own: FormContent, present: FormContent) =>
    stored(
      joinEdits(own, chart(["Hem", "Cuff"], ["S", "M"]), { content: present, attachments: [] }, {
        ...{ keyMap, pages },
      } as unknown as Template).content,
    );
  // The editor adds L; the others remove Cuff and S. The editor counts 15 samples and the others
  // 5, but M and L remain, so 10 is expected: a count that neither side has had.
  expect(joined(chart(["Hem", "Cuff"], ["S", "M", "L"]), chart(["Hem"], ["M"]))).toEqual(
    stored(chart(["Hem"], ["M", "L"])),
  );
  const specs = { CuffS: 7 };
  // A single spec for Cuff in size S brings back both the point and the size that the others have
  // removed.
  expect(joined(chart(["Hem", "Cuff"], ["S", "M"], specs), chart(["Hem"], ["M"]))).toEqual(
    stored(chart(["Hem", "Cuff"], ["S", "M"], specs)),
  );
  // The others have also turned the sizes round and removed Hem, so the same cell has different
  // keys on both sides. It must still be recognised as contested, and named by point and size
  // instead of positions.
  const theirs = chart(["Cuff"], ["M", "S"], { CuffS: 8 });
  const before = chart(["Hem", "Cuff"], ["S", "M"]);
  const template = { keyMap, pages } as unknown as Template;
  const { contested } = joinEdits(
    chart(["Hem", "Cuff"], ["S", "M"], specs),
    before,
    { content: theirs, attachments: [] },
    template,
  );
  expect(contested).toContain('s, Cuff, S, spec: "8"');
  const form = { content: chart(["Hem", "Cuff"], ["S", "M"], specs), attachments: [] };
  // The editor removes the point in one case and the size in the other, both around the spec that
  // others have entered. One notice is expected each time, although a size stands in the rows of
  // both points.
  for (const [own, name] of [
    [chart(["Hem"], ["S", "M"]), "Cuff"],
    [chart(["Hem", "Cuff"], ["M"]), "S"],
  ] as const)
    expect(joinEdits(own, before, form, template).staying).toEqual([
      expect.stringContaining(`s, ${name} wasn't`),
    ]);
});

// Seen alone, the button "no" was changed only by the others and would be taken over beside the
// editor's answer. The buttons therefore have to follow their question, even if the editor's
// answer is none at all.
test.each([null, "Partly"])(
  "where the answer %s stands, no button of a colleague's other answer does",
  (answer) => {
    const buttons = ["Yes", "No", "Partly"].map((keyName) => ({
      xtype: "radio",
      key: keyName.toLowerCase(),
      keyName,
    }));
    const asked = {
      keyMap: ["held", "yes", "no", "partly"].map((key) => ({ key, name: key })),
      pages: [{ xtype: "page", items: [{ xtype: "radiogroup", key: "held", items: buttons }] }],
    } as unknown as Template;
    // An answer is stored twice, as the text of the question and as true under the key of its
    // button; null stores neither.
    const [own, before, content] = [answer, "Yes", "No"].map((v) => {
      const chosen = buttons.flatMap(({ key, keyName }) => (keyName === v ? [{ k: key, v: true }] : []));
      const data = [...chosen, ...(v ? [{ k: "held", v }] : [])];
      return { data, files: [], tags: [], parentIds: [] } as unknown as FormContent;
    });
    const joined = joinEdits(own, before, { content, attachments: [] }, asked);
    expect(joined.contested).toContain('"No"');
    expect(joined.content.data).toEqual(own.data);
  },
);

// "Undecided" is the present name of the former answer "Open", so the editor's state differs from
// the one before by that name only. Nobody but the colleague has answered anew, and "Passed"
// stands.
test("the new name of a button, which each device enters, is no conflict with a colleague's other answer", () => {
  const buttons = ["Passed", "Undecided"].map((keyName) => ({ xtype: "radio", itemId: keyName, keyName }));
  const renamed = {
    keyMap: [{ key: "verdict", name: "Verdict" }],
    pages: [{ xtype: "page", items: [{ xtype: "radiogroup", key: "verdict", items: buttons }] }],
    formerProposals: [{ until: "2", fields: {}, answers: { Undecided: "Open" } }],
  } as unknown as Template;
  const [own, before, content] = ["Undecided", "Open", "Passed"].map((v) => {
    const data = [{ k: "verdict", v }];
    return { data, files: [], tags: [], parentIds: [] } as unknown as FormContent;
  });
  const joined = joinEdits(own, before, { content, attachments: [] }, renamed);
  expect(joined.content.data).toEqual(content.data);
});

test("who has chosen a renamed item anew keeps its new name when a colleague submits something else", () => {
  const ends = ["grade", "grade-display", "rows.town", "rows.town-display", "says", "note"];
  const calculations = [{ display: "{says}", formula: "{grade-display}" }];
  const renamed = { keyMap: ends.map((key) => ({ key, name: key })), calculations } as unknown as Template;
  // The keys "h" and "b" are the same in all states; only the displayed names change. A join that
  // looked at the keys alone would miss the new choice. The result `says` repeats the displayed
  // name, so it has to follow it.
  const filled = (grade: string, town: string, note: string) => {
    const values = { grade: "h", "grade-display": grade, "rows.0.town": "b", "rows.0.town-display": town };
    const data = Object.entries({ ...values, says: grade, note }).map(([k, v]) => ({ k, v }));
    return { data, files: [], tags: [], parentIds: [] } as unknown as FormContent;
  };
  const join = (own: FormContent, content: FormContent) => {
    const { data } = joinEdits(
      own,
      filled("Heavy", "Pest", "1"),
      { content, attachments: [] },
      renamed,
    ).content;
    return Object.fromEntries(data.map(({ k, v }) => [k, v]));
  };
  const both = Object.fromEntries(filled("Sturdy", "Budapest", "2").data.map(({ k, v }) => [k, v]));
  expect(join(filled("Heavy", "Pest", "2"), filled("Sturdy", "Budapest", "1"))).toEqual(both);
  expect(join(filled("Sturdy", "Budapest", "1"), filled("Heavy", "Pest", "2"))).toEqual(both);
  // Each side has renewed one of the two choices, so the names have to be joined field by field,
  // and `says` has to end as "Sturdy".
  expect(join(filled("Sturdy", "Pest", "2"), filled("Heavy", "Budapest", "1"))).toEqual(both);
});
