/*
 * Joins three states of a small document and compares the outcome with the one expected: `own` is
 * the editor's, `before` is what both sides began with, `present` is what others have made of it
 * since. Each test writes its states in a short form that a local helper turns into entries. The
 * templates hold just the keys, repeaters or pages that the case needs. Besides the data, several
 * tests count the contested fields, which must be none where both sides can be kept.
 */
import { expect, test } from "vitest";
import type { FormContent } from "../records/FormContent.ts";
import type { Template } from "../records/Template.ts";
import { changedFields, joinContents } from "./joinContents.ts";

/**
 * `pieces.items._` has no entry in these documents, but the repeater links the labels to the
 * chart's blocks only if the key map has it, along with `chart.sizes.name`.
 */
const keys = ["pieces.label", "pieces.items.name", "pieces.items._"];
const template = {
  keyMap: [...keys, "chart.sizes.name", "chart.sizes.measurements._"].map((key) => ({ key })),
  repeaters: [{ from: "pieces", to: ["chart"] }],
} as Template;

/**
 * Values by label or sample name. The order in which they are written gives each its place in the
 * keys.
 */
type Sizes = Record<string, number>;

/** A document with these rows in its matrix, and one point that was measured at a piece of each. */
function inspection(labels: string[], sizes: Sizes): FormContent {
  const data = labels.map((v, row) => ({ k: `pieces.${row}.label`, v }) as FormContent["data"][number]);
  // The block's name joins the label and a size, as in "Jaket | M", so a corrected label has to
  // change the first half alone.
  for (const [place, [label, value]] of Object.entries(sizes).entries()) {
    data.push({ k: `chart.0.sizes.${place}.name`, v: `${label} | M` });
    data.push({ k: `chart.0.sizes.${place}.measurements.0._`, v: value });
  }
  return { data, files: [] } as unknown as FormContent;
}

// Each case gives the editor's state, the others' and the joined one. In the third, the labels
// change places: "Jaket" becomes "Coat" and the reverse in one step, so 2 ends up under "Coat" and
// 3 under "Jaket". In the fourth, "Jaket" would become a second "Coat", so the blocks keep their
// names.
test.each<[what: string, ...states: [labels: string[], sizes: Sizes][]]>([
  [
    "others have corrected a label, in the chart too",
    [["Jaket", "Coat"], { Jaket: 2, Coat: 1 }],
    [["Jacket", "Coat"], { Jacket: 1, Coat: 1 }],
    [["Jacket", "Coat"], { Jacket: 2, Coat: 1 }],
  ],
  [
    "others have measured under the label that was corrected",
    [["Jacket", "Coat"], { Jacket: 1, Coat: 1 }],
    [["Jaket", "Coat"], { Jaket: 2, Coat: 1 }],
    [["Jacket", "Coat"], { Jacket: 2, Coat: 1 }],
  ],
  [
    "an origin has exchanged the labels, and has no chart",
    [["Jaket", "Coat"], { Jaket: 2, Coat: 3 }],
    [["Coat", "Jaket"], {}],
    [["Coat", "Jaket"], { Coat: 2, Jaket: 3 }],
  ],
  [
    "an origin calls two rows alike: nobody can tell whose pieces are whose",
    [["Jaket", "Coat"], { Jaket: 2, Coat: 3 }],
    [["Coat", "Coat"], {}],
    [["Coat", "Coat"], { Jaket: 2, Coat: 3 }],
  ],
])("what was measured stays with its row of the matrix: %s", (_what, own, present, joined) => {
  // Where `present` has no chart, `before` has none either. The editor's measurements are then
  // additions, not something that others have taken out.
  const before = inspection(["Jaket", "Coat"], Object.keys(present[1]).length ? { Jaket: 1, Coat: 1 } : {});
  const states = { own: inspection(...own), before, present: inspection(...present) };
  const { content, contested } = joinContents(states, template, { bringsBack: true });
  // Sorted, since the order of the entries doesn't matter here.
  const sorted = ({ data }: FormContent) => data.map(({ k, v }) => `${k} ${v}`).sort();
  expect([sorted(content), contested.size]).toEqual([sorted(inspection(...joined)), 0]);
});

// "B | A" stands for two samples tested together, so the correction of A to A1 has to reach a part
// of a name, too. Both cases expect the same outcome, whichever side made the correction.
test.each<[who: string, ownNames: string, ownResults: Sizes, names: string, results: Sizes]>([
  ["the editor", "A1,B", { A1: 1, "B | A1": 1 }, "A,B", { A: 2, "B | A": 3 }],
  ["others", "A,B", { A: 2, "B | A": 3 }, "A1,B", { A1: 1, "B | A1": 1 }],
])(
  "results meet under the new name of a sample that %s has corrected",
  (_who, ownNames, ownResults, names, results) => {
    // `blockDataListT` says which list the blocks of table `t` are called after; there is no
    // repeater here.
    const pages = [{ xtype: "chemicaltesttable", key: "t", blockDataListT: "samples.name" }];
    const keyMap = ["samples.name", "t.samples.name", "t.samples._"].map((key) => ({ key }));
    const report = (samples: string, found: Sizes) => {
      const data = [
        ...samples.split(",").map((v, row) => ({ k: `samples.${row}.name`, v })),
        ...Object.entries(found).flatMap(([name, v], place) => [
          { k: `t.0.samples.${place}.name`, v: name },
          { k: `t.0.samples.${place}._`, v },
        ]),
      ];
      return { data, files: [] } as unknown as FormContent;
    };
    const sides = {
      own: report(ownNames, ownResults),
      before: report("A,B", { A: 1, "B | A": 1 }),
      present: report(names, results),
    };
    const { content } = joinContents(sides, { keyMap, pages } as unknown as Template, { bringsBack: true });
    const sorted = ({ data }: FormContent) => data.map(({ k, v }) => `${k} ${v}`).sort();
    expect(sorted(content)).toEqual(sorted(report("A1,B", { A1: 2, "B | A1": 3 })));
  },
);

// What either side has added is kept, and what either has taken away goes. From "wool,silk", one
// side keeps wool and the other silk, so nothing is left. The others' choices come first, then the
// editor's additions.
test.each<[what: string, before: string, own: string, present: string, joined: string]>([
  ["both have added one", "wool", "wool,silk", "wool,linen", "wool,linen,silk"],
  ["both have chosen anew", "wool", "silk", "linen", "linen,silk"],
  ["one was added, another taken away", "wool,silk", "silk", "wool,silk,linen", "silk,linen"],
  ["each has taken away another one", "wool,silk", "wool", "silk", ""],
  ["only others have changed it", "wool", "wool", "linen", "linen"],
])("a field of several choices keeps what either side has chosen: %s", (_what, ...states) => {
  const contentOf = (chosen: string) => {
    // An empty text has no match and gives no entries. The places count up from 0, so the joined
    // choices must be numbered without gaps.
    const data = (chosen.match(/\w+/g) ?? []).map((v, place) => ({ k: `materials.${place}._`, v }));
    return { data, files: [] } as unknown as FormContent;
  };
  const [before, own, present, joined] = states.map(contentOf);
  const keyMap = ["materials._", "materials._-display"].map((key) => ({ key }));
  const template = { keyMap } as Template;
  const { content, contested } = joinContents({ before, own, present }, template, { bringsBack: true });
  const changed = changedFields(own, content, template);
  // Here the order of the entries counts. In each case the outcome differs from the editor's
  // state, and the field is reported once, by its key without places.
  expect([content.data, contested.size, changed]).toEqual([joined.data, 0, ["materials._"]]);
});

// Semicolons part the rows and commas the cells; a blank is an empty cell. Without a joined text,
// the two sides can't be brought together: 4 and 5 in one cell, or a row taken out by others while
// the editor changed another.
test.each<[what: string, before: string, own: string, present: string, joined: string | undefined]>([
  ["different cells", " ,Wash;Shell, ", " ,Wash;Shell,4", " ,Wash,Rub;Shell, ,5", " ,Wash,Rub;Shell,4,5"],
  [
    "one has added a row",
    " ,Wash;Shell, ",
    " ,Wash;Shell,4",
    " ,Wash;Shell, ;Lining,3",
    " ,Wash;Shell,4;Lining,3",
  ],
  ["both the same cell", " ,Wash;Shell, ", " ,Wash;Shell,4", " ,Wash;Shell,5", undefined],
  [
    "one has taken out the row",
    " ,Wash;Shell,1;Lining,2",
    " ,Wash;Shell,1;Lining,3",
    " ,Wash;Lining,2",
    undefined,
  ],
])("what two people enter in a free-form table meets: %s", (_what, ...states) => {
  // The default is for the missing joined text, whose content isn't used then.
  const contentOf = (text = "") => {
    const rows = text.split(";").map((row) => row.split(",").map((cell) => cell.trim()));
    return { data: [{ k: "sheet", v: JSON.stringify(rows) }], files: [] } as unknown as FormContent;
  };
  const [before, own, present, joined] = states.map(contentOf);
  const template = { keyMap: [{ key: "sheet" }] } as Template;
  const { content, contested } = joinContents({ before, own, present }, template, { bringsBack: true });
  // A contested table stays as the editor has it, whole, and counts as one field.
  expect([content.data, contested.size]).toEqual(states[3] ? [joined.data, 0] : [own.data, 1]);
});

test("others' choice takes the place of one from before the field took a single value", () => {
  const contentOf = (k: string, v: string) => ({ data: [{ k, v }], files: [] }) as unknown as FormContent;
  const before = contentOf("colour.0._", "red");
  const keyMap = ["colour", "colour-display"].map((key) => ({ key }));
  // The editor has changed nothing, so "blue" must replace "red" though their keys differ.
  // Otherwise both would remain.
  const states = { own: before, before, present: contentOf("colour", "blue") };
  const { content } = joinContents(states, { keyMap } as Template, { bringsBack: false });
  expect(content.data).toEqual([{ k: "colour", v: "blue" }]);
});

test("a corrected result keeps its sample's name when one of two origins has lost the sample", () => {
  const keyMap = ["t.parameter", "t.samples.name", "t.samples._"].map((key) => ({ key }));
  const report = (...rows: Sizes[]) => {
    const data = rows.flatMap((samples, row) =>
      Object.entries(samples).flatMap(([name, v], place) => [
        { k: `t.${row}.samples.${place}.name`, v: name },
        { k: `t.${row}.samples.${place}._`, v },
      ]),
    );
    return { data, files: [], rowNames: { t: ["a", "b"] } } as unknown as FormContent;
  };
  const other = { Shell: 5, Lining: 6 };
  // The editor has changed just the value of "Lining", from 2 to 99, and not its name. Others have
  // lost both in the first row, while the second still has a "Lining" of its own. If the name went
  // with the others' removal, 99 would belong to no sample.
  const states = {
    own: report({ Shell: 1, Lining: 99 }, other),
    before: report({ Shell: 1, Lining: 2 }, other),
    present: report({ Shell: 1 }, other),
  };
  const { content } = joinContents(states, { keyMap } as Template, { bringsBack: false });
  const sorted = ({ data }: FormContent) => data.map(({ k, v }) => `${k} ${v}`).sort();
  expect(sorted(content)).toEqual(sorted(states.own));
});
