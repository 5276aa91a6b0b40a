/*
 * Checks how joinEdits merges an editor's content with what others have stored since both started
 * from the same copy. Small builders turn rows of names or results into flat key and value data.
 * Each test feeds three such states, own, before and present, to joinEdits and expects either the
 * joined content or a refusal. The builders hold just the members that these paths read, so the
 * casts through unknown hide whatever else a real template or content has.
 */
import { expect, test } from "vitest";
import type { Template } from "../templates/Template.ts";
import type { FormContent } from "./Form.ts";
import { joinEdits } from "./joinEdits.ts";

const names = {
  "t.parameter": "Tests.Parameter",
  "t.samples.name": "Tests.Name",
  "t.samples._": "Tests.Result",
};
const template = {
  keyMap: Object.entries(names).map(([key, name]) => ({ key, name })),
} as unknown as Template;

/** A report on eight substances with the results of some samples. */
function report(results: Record<string, number | null>): FormContent {
  // The row index and the sample's place are both part of the key, so removing the first sample
  // shifts the later ones to other keys. A null result leaves its name without a value cell: Print
  // at place 2 gives `t.0.samples.2.name`, but no `t.0.samples.2._`.
  const data = Array.from({ length: 8 }, (_, row) => [
    { k: `t.${row}.parameter`, v: `P${row}` },
    ...Object.entries(results).flatMap(([name, v], place) => [
      { k: `t.${row}.samples.${place}.name`, v: name },
      ...(v === null ? [] : [{ k: `t.${row}.samples.${place}._`, v }]),
    ]),
  ]);
  return { data: data.flat(), files: [], tags: [], parentIds: [] } as unknown as FormContent;
}

test("a result doesn't join the edits of a colleague who has removed a sample, until the editor has removed it, too", () => {
  const join = (own: FormContent) =>
    joinEdits(
      own,
      report({ Shell: 1, Lining: 1, Print: null }),
      { content: report({ Lining: 1, Print: null }), attachments: [] },
      template,
    ).content;
  // Lining now stands where the editor still has Shell, so the columns no longer mean the same.
  // Five cells differ in each of the eight rows, yet the message names just the table.
  expect(() => join(report({ Shell: 1, Lining: 1, Print: 5 }))).toThrow("Others have changed Tests, too.");
  // Having removed Shell, the editor has the same sample names as the others. Of the two cells in
  // each row that the others left alone, the parameter and the first result, one is changed, too
  // few to count as another row.
  expect(join(report({ Lining: 5, Print: null })).data).toEqual(report({ Lining: 5, Print: null }).data);
});

/** A visit to some parts of a factory, one of them with a photo. */
function visit(names: string[], photoOf?: string): FormContent {
  const data = names.map((name, row) => ({ k: `parts.${row}.name`, v: name }));
  const files = names.flatMap((name, row) =>
    name === photoOf ? [{ key: `parts.${row}.photo`, fileId: `${name}.jpg` }] : [],
  );
  return { data, files, tags: [], parentIds: [] } as unknown as FormContent;
}

/** What others have made of a visit meets what an editor has made of it. */
function joinVisits(own: FormContent, before: FormContent, content: FormContent) {
  // The type "file" is what makes joinEdits treat a key as a picture, with its own rules for
  // conflicts.
  const types = { overview: "file", "parts.name": "string", "parts.photo": "file" };
  const keyMap = Object.entries(types).map(([key, type]) => ({ key, type, name: key }));
  const present = { content, attachments: [] };
  return joinEdits(own, before, present, { keyMap } as unknown as Template);
}

test("a colleague's photo of a new row comes by itself once the editor has entered that row, and never to another row", () => {
  const join = (...own: string[]) =>
    joinVisits(visit(own), visit(["Cutting"]), visit(["Cutting", "Canteen"], "Canteen"));
  expect(() => join("Cutting", "Store")).toThrow("Others have changed");
  // Canteen is there, but in row 2, while the photo's key is `parts.1.photo`. Joining by key would
  // give the photo to Store.
  expect(() => join("Cutting", "Store", "Canteen")).toThrow("Others have changed");
  const { data, files } = visit(["Cutting", "Canteen", "Store"], "Canteen");
  // In row 1 the name agrees, so the photo is the one difference left, and a new picture isn't
  // contested once something beside it has been taken over.
  expect(join("Cutting", "Canteen", "Store")).toMatchObject({ content: { data, files } });
});

test("who has removed a row with a photo needn't bring it back to submit, only enter what a colleague has changed in others", () => {
  const join = (...own: string[]) =>
    joinVisits(
      visit(own),
      visit(["Cutting", "Sewing", "Packing"], "Cutting"),
      visit(["Cutting", "Sewing 2", "Packing"], "Cutting"),
    );
  expect(() => join("Sewing", "Packing")).toThrow("Others have changed");
  // Entering the new name isn't enough while the outdated Sewing remains: a row that the others no
  // longer have, but the editor does, is still a conflict.
  expect(() => join("Sewing", "Sewing 2", "Packing")).toThrow("Others have changed");
  // Without a photo, `files` is empty, and toMatchObject compares arrays in full, so this also
  // proves that the photo of the removed row doesn't return.
  const { data, files } = visit(["Sewing 2", "Packing"]);
  expect(join("Sewing 2", "Packing")).toMatchObject({ content: { data, files } });
});

test("where both have taken a photo, the editor's stands, in a field and in a row that is the same", () => {
  const taken = (fileId: string, photo = "parts.1.photo") => ({
    ...visit(["Cutting", "Sewing"]),
    files: [{ key: photo, fileId }],
  });
  // The second entry is the name reported to the editor. Keys count rows from 0 and names from 1,
  // so `parts.1.photo` is reported as `parts.2.photo`.
  for (const [key, name] of [
    ["overview", "overview"],
    ["parts.1.photo", "parts.2.photo"],
  ]) {
    const join = (before: FormContent) =>
      joinVisits(taken("mine.jpg", key), before, taken("theirs.jpg", key));
    // The outcome must be the same whether both have added a first picture or both have replaced
    // an older one.
    for (const before of [visit(["Cutting", "Sewing"]), taken("old.jpg", key)])
      expect(join(before)).toMatchObject({
        content: { files: [{ key, fileId: "mine.jpg" }] },
        replaced: [name],
      });
    // Here the others still have the picture that the editor started from, so nothing of theirs is
    // displaced and nothing is reported.
    expect(joinVisits(taken("mine.jpg", key), taken("old.jpg", key), taken("old.jpg", key)).replaced).toEqual(
      [],
    );
  }
});

test("who has chosen a renamed item anew keeps its new name when a colleague submits something else", () => {
  const ends = ["grade", "grade-display", "rows.town", "rows.town-display", "says", "note"];
  const calculations = [{ display: "{says}", formula: "{grade-display}" }];
  const renamed = { keyMap: ends.map((key) => ({ key, name: key })), calculations } as unknown as Template;
  const filled = (grade: string, town: string, note: string) => {
    // The stored values "h" and "b" are the same in every state; just the names beside them
    // differ. Comparing the values alone would miss the renaming.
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
    // As an object, the result is compared by key, whatever the order of its entries.
    return Object.fromEntries(data.map(({ k, v }) => [k, v]));
  };
  const both = Object.fromEntries(filled("Sturdy", "Budapest", "2").data.map(({ k, v }) => [k, v]));
  expect(join(filled("Heavy", "Pest", "2"), filled("Sturdy", "Budapest", "1"))).toEqual(both);
  expect(join(filled("Sturdy", "Budapest", "1"), filled("Heavy", "Pest", "2"))).toEqual(both);
  // Each side has renamed a different item, so names from both must survive, and `says` must agree
  // with the grade's new name.
  expect(join(filled("Sturdy", "Pest", "2"), filled("Heavy", "Budapest", "1"))).toEqual(both);
});

test.each<[what: string, own: string[], outcome: string[] | string]>([
  ["in the row that the editor has changed", ["a", "X", "s"], ["a", "X", "new"]],
  ["in a row that the editor has replaced", ["Y", "X"], "Others have changed rows.1.one, rows.1.two, too."],
])("what others change where the editor can't see it is never asked for, %s", (_, own, outcome) => {
  const row = (values: string[]) => {
    const data = values.map((v, at) => ({ k: `rows.0.${["one", "two", "secret"][at]}`, v }));
    return { data, files: [], tags: [], parentIds: [] } as unknown as FormContent;
  };
  const template = { keyMap: [] } as unknown as Template;
  const present = { content: row(["a", "b", "new"]), attachments: [] };
  const isUnseen = (key: string) => key.endsWith("secret");
  const join = () => joinEdits(row(own), row(["a", "b", "s"]), present, template, { isUnseen }).content.data;
  if (typeof outcome === "string") expect(join).toThrow(outcome);
  else expect(join()).toEqual(row(outcome).data);
});
