/*
 * Holds the size chart in parts that a template fits in where it needs them: a page, the repeater
 * that links its two tables, the start data and a filled example. The table "pieces" says how many
 * to measure, and "chart" takes its blocks from it.
 */
import { dataEntries } from "../dataEntries.ts";
import { box, page } from "./components.ts";

/**
 * The chart's blocks cannot be edited, as they follow the first table. The expression picks the
 * size out of a block's name: "Cyan Dark | M" gives "M".
 */
const chartPage = page("Size Chart", [
  {
    xtype: "matrixtable",
    key: "pieces",
    keyName: "MeasuredPieces",
    title: "Pieces to Measure",
    toolbar: true,
    labelHeader: "Colour",
    rowEmptyText: "Colour",
    blockOptions: "XS, S, M, L, XL",
    blockEmptyText: "Sizes...",
    ...box,
  },
  {
    xtype: "measurementtable",
    key: "chart",
    keyName: "SizeChart",
    title: "Deviations in cm",
    toolbar: true,
    blocksEditable: false,
    blockSpecRegex: "\\| (.*)$",
    rowEmptyText: "Where",
    ...box,
  },
]);

/**
 * The example picks its numbers by position, so a point added or moved here needs the same change
 * there. Its one defective piece is a sleeve, point C, that is 1 cm short where 0.5 is allowed.
 */
const points = [
  { pos: "A", mp: "Chest, 2 cm below armhole", lowTol: 1, uppTol: 1 },
  { pos: "B", mp: "Length from shoulder", lowTol: 1, uppTol: 1.5 },
  { pos: "C", mp: "Sleeve length", lowTol: 0.5, uppTol: 0.5 },
  { pos: "D", mp: "Neck width", lowTol: 0.5, uppTol: 0.5 },
];

/** How far pieces of each colour and size are off their measures. The chart follows the number of pieces. */
export const sizeChart = {
  page: chartPage,
  repeater: { from: "pieces", to: ["chart"] },
  /** What every inspection begins with. */
  startData: dataEntries({ chart: points }),
  /** An example of a finished chart. */
  example: {
    pieces: [
      {
        label: "Cyan Dark",
        items: [
          { name: "M", _: 2 },
          { name: "L", _: 1 },
        ],
      },
      {
        label: "Black",
        items: [
          { name: "M", _: 1 },
          { name: "L", _: 0 },
        ],
      },
    ],
    chart: points.map((point, at) => ({
      ...point,
      sizes: [
        {
          name: "Cyan Dark | M",
          spec: [54, 72, 63, 19][at],
          measurements: [{ _: 0 }, { _: [0.5, 0, -1, 0][at] }],
        },
        { name: "Cyan Dark | L", spec: [57, 74, 64.5, 19.5][at], measurements: [{ _: [0, 1, 0, 0.1][at] }] },
        { name: "Black | M", spec: [54, 72, 63, 19][at], measurements: [{ _: [-0.5, 0, 0, 0][at] }] },
      ],
    })),
    "chart-defectiveCount": 1,
    "chart-sampleCount": 4,
  },
};
