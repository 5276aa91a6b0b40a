/*
 * Runs `withRowsCounted` on one component at a time and compares all entries that come out. Rows
 * must stay as they were, while stored counts give way to those worked out anew, from row numbers,
 * measurements or a matrix.
 */
import { expect, test } from "vitest";
import { withRowsCounted } from "./withRowsCounted";

/**
 * One size in one row of a chart, nominally 10 with an upper tolerance of 0.3. As lengths, 10.4
 * and 11 are defective and 10.3 just isn't.
 */
const measured = (row: number, size: string, place: number, ...values: number[]) => ({
  [`chart.${row}.uppTol`]: 0.3,
  [`chart.${row}.sizes.${place}.name`]: size,
  [`chart.${row}.sizes.${place}.spec`]: 10,
  ...Object.fromEntries(
    values.map((value, sample) => [`chart.${row}.sizes.${place}.measurements.${sample}._`, value]),
  ),
});
/**
 * The key ends in ".items.0._", by which a matrix cell is recognised; its 5 becomes the expected
 * number of samples.
 */
const plan = { "plan.0.label": "Red", "plan.0.items.0.name": "M", "plan.0.items.0._": 5 };

test.each<[what: string, component: object, rows: object, stored: object, counted: object]>([
  [
    "the rows of a table",
    {
      xtype: "table",
      key: "lines",
      columns: [{ xtype: "countercol", key: "no", suffix: ".", saveValue: true }],
    },
    { "lines.0.code": "a", "lines.1.code": "b", "lines.3.code": "c" },
    { "lines.1.no": "1." },
    { "lines.0.no": "1.", "lines.1.no": "2.", "lines.3.no": "4." },
  ],
  [
    "samples of each size, as many as the longest has, and the defective ones by what the chart said when it was begun",
    { xtype: "measurementtable", itemId: "_c", key: "chart", blockSize: 2 },
    { ...measured(0, "S", 0, 10.3, 10.4, 10.2), ...measured(1, "S", 0, 11, 10), ...measured(1, "M", 1, 10) },
    { "chart-sampleCount": 2 },
    { "chart-defectiveCount": 2, "chart-sampleCount": 6 },
  ],
  [
    "samples without a value that a user has chosen",
    { xtype: "measurementtable", key: "chart", blockSizeAdjust: true },
    measured(0, "S", 0, 0),
    { "chart-sampleCount": 7 },
    { "chart-defectiveCount": 0, "chart-sampleCount": 7 },
  ],
  [
    "defects by the one tolerance of a chart",
    { xtype: "measurementtable", key: "chart", absoluteValues: true, singleTolerance: true },
    { ...measured(0, "M", 0, 8.5, 7), "chart.0.lowTol": 0, "chart.0.uppTol": 2 },
    {},
    { "chart-defectiveCount": 1, "chart-sampleCount": 3 },
  ],
  [
    "samples that a matrix asks for",
    { xtype: "measurementtable", key: "chart" },
    { ...plan, ...measured(0, "Red | M", 0, 0, 1) },
    {},
    { "chart-defectiveCount": 1, "chart-sampleCount": 5 },
  ],
])("counts %s", (_what, component, rows, stored, counted) => {
  // The documents have no `begunWith`, so the former proposal applies to the chart with the
  // `itemId` "_c": its values are read as lengths. Read as deviations, 10.2 would be defective
  // too.
  const template = {
    pages: [{ xtype: "page", items: [component as { xtype: string }] }],
    repeaters: [{ from: "plan", to: ["chart"] }],
    formerProposals: [{ until: "2", fields: { _c: { absoluteValues: true } } }],
  };
  const data = Object.entries({ ...stored, ...rows }).map(([k, v]) => ({ k, v }));
  const found = withRowsCounted({ data, files: [] }, template).map(({ k, v }) => [k, v]);
  expect(Object.fromEntries(found)).toEqual({ ...rows, ...counted });
});
