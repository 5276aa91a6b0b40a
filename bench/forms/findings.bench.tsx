/*
 * Measures a panel that repeats a group of fields, a photo and a small table for each finding. One
 * template serves all the cases, and dataOf fills it for 10, 300 or 3,000 findings. The first test
 * keeps two forms open, to turn to their page and to type with a sum and a rule at work; the
 * second opens a large form anew in each run. The plain baseline draws the inputs of 10 findings.
 */
import { useState } from "react";
import { test } from "vitest";
import { draw, drawNow, typeInto } from "../draw";
import "../../src/ui/theme/base.css";
import { compare } from "../compare";
import { drawPage, makeTemplate, openForm } from "./openForm";
import { readRows } from "./PlainSheet";

const texts = ["area", "defect", "severity", "spot", "remark"];
/**
 * Pieces has to stay the first field with an input, as the typing test takes the first input on
 * the page for it.
 */
const finding = {
  xtype: "container",
  layout: { type: "grid", columns: 2, gap: "12 24", minColWidth: 280 },
  items: [
    { xtype: "counter", key: "no", saveValue: true, colspan: 2 },
    { xtype: "numberfield", key: "pieces", fieldLabel: "Pieces" },
    ...texts.map((key) => ({ xtype: "textfield", key, fieldLabel: key })),
    { xtype: "photofield", key: "photo", width: 320, height: 240 },
    { xtype: "table", key: "actions", colspan: 2, columns: [{ xtype: "gridcol", key: "action", flex: 1 }] },
  ],
};
const panel = { xtype: "dynamicpanel", key: "findings", width: 960, items: [finding] };
/**
 * The total sums the pieces of all findings, and the rule colours the spot of those with more than
 * 5. With 10 findings, the pieces are 0 to 8 and 0 again: the total is 36, and findings 6, 7 and 8
 * hold to the rule.
 */
const template = makeTemplate([[panel, { xtype: "numberfield", key: "total" }]], {
  calculations: [{ formula: "sum({findings.pieces})", display: "{total}" }],
  conditionalStyles: [{ rule: "{findings.pieces} > 5", fields: ["findings.spot"], style: { color: "red" } }],
});

test("a repeated panel of findings", async () => {
  const forms = [10, 300].map((count) => ({ count, ...openForm(template, dataOf(count)) }));
  for (const { form } of forms) form.deferredRows.finish(); // as it is a moment after opening
  // Makes one case for each form, named by its count. The place is passed along, so that a case
  // can find the drawn page that belongs to its form.
  const each = (work: (form: (typeof forms)[number], at: number) => unknown) =>
    Object.fromEntries(forms.map((form, at) => [`${form.count} findings`, () => work(form, at)]));

  const turn = each(({ pages }) => drawPage(pages.children[0]).close());
  // Compares the two sizes with each other first, then both with plain React.
  await compare("Turn to the page of findings", turn);
  await compare("Turn to the page of findings", {
    "plain React, the inputs of 10 findings": () => draw(<PlainFindings />).close(),
    ...turn,
  });

  const drawn = forms.map(({ pages }) => drawPage(pages.children[0]));
  let typed = 0;
  await compare(
    "Type a digit ten times, with all that follows",
    each(({ form, find }, at) => {
      for (let times = 0; times < 10; times++) {
        // Counts on through both forms; the remainder keeps it to one digit, 0 to 8, and two
        // digits in a row always differ.
        typeInto(drawn[at].inputs[0], String(++typed % 9));
        // Flushes after each digit, so that the sum and the rule follow ten times and not once for
        // the last digit.
        drawNow(() => {
          find("findings.0.pieces").flush();
          form.values.flush();
        });
      }
    }),
  );
  // Takes the drawn pages away before it closes the forms they show.
  for (const part of [...drawn, ...forms]) part.close();
});

test("an inspection of 3,000 findings", async () => {
  const data = dataOf(3000);
  await compare(
    "Open 3,000 findings, at their page",
    {
      "plain React, all read and 10 drawn": () => {
        // The rows are dropped: the baseline bears the cost of reading all entries, then draws its
        // fixed ten.
        readRows(data);
        draw(<PlainFindings />).close();
      },
      Vexo: () => {
        const opened = openForm(template, data);
        drawPage(opened.pages.children[0]).close();
        opened.close();
      },
    },
    7,
  );
});

function dataOf(count: number): Record<string, unknown> {
  // Gives eight entries for each finding, so 3,000 findings make 24,000. Pieces run from 0 to 8
  // and start over: row 10 has 1.
  const entriesOf = (row: number) => [
    [`findings.${row}.no`, String(row + 1)],
    [`findings.${row}.pieces`, row % 9],
    [`findings.${row}.actions.0.action`, "Mend it"],
    ...texts.map((key) => [`findings.${row}.${key}`, `${key} ${row}`]),
  ];
  // flat removes one level, that of the findings, and leaves the pairs of key and value that
  // fromEntries needs.
  return Object.fromEntries(Array.from({ length: count }, (_, row) => entriesOf(row)).flat());
}

/**
 * Draws seven inputs for each of ten findings, 70 in all, without the counter and the photo.
 */
function PlainFindings() {
  const rows = Array.from({ length: 10 }, (_, row) => row);
  return rows.map((row) => (
    <div key={row} style={{ display: "grid", gridTemplateColumns: "1fr 1fr" }}>
      {["pieces", ...texts, "action"].map((name) => (
        <PlainInput key={name} label={name} />
      ))}
    </div>
  ));
}

function PlainInput({ label }: { label: string }) {
  const [value, setValue] = useState(label);
  return (
    <label>
      {label}
      <input value={value} onChange={({ target }) => setValue(target.value)} />
    </label>
  );
}
