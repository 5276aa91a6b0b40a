import { dataEntries } from "../dataEntries.ts";
import { box, field, page, panel } from "./components.ts";
import type { TemplateDraft } from "./TemplateDraft.ts";

/** Trousers are measured flat. Tolerances are in inches. */
export const trouserPoints = [
  { pos: "A", mp: "Waist, relaxed", lowTol: 0.375, uppTol: 0.375 },
  { pos: "B", mp: "Hip, 8 in below waist", lowTol: 0.5, uppTol: 0.5 },
  { pos: "C", mp: "Front rise", lowTol: 0.25, uppTol: 0.25 },
  { pos: "D", mp: "Thigh, 1 in below crotch", lowTol: 0.25, uppTol: 0.25 },
  { pos: "E", mp: "Inseam", lowTol: 0.5, uppTol: 0.5 },
  { pos: "F", mp: "Leg opening", lowTol: 0.125, uppTol: 0.125 },
];

/** A size set for the American market, measured in inches and their fractions. */
export const fitReport: TemplateDraft = {
  name: "Fit Report (Inches)",
  group: "5|f492|Laboratory",
  index: 1,
  titleTpl: "Size set {style}",
  pages: [
    page("Size Set", [
      panel("Style", [
        field("textfield", "style", "Style", { allowBlank: false, indexed: true }),
        field("datefield", "date", "Date", { autofill: "date", indexed: true }),
      ]),
      {
        xtype: "measurementtable",
        key: "chart",
        keyName: "Chart",
        title: "Measurements in Inches",
        toolbar: true,
        format: "imperial",
        absoluteValues: true,
        singleTolerance: true,
        blockSize: 2,
        blockSizeAdjust: true,
        blockOptions: "30, 32, 34, 36, 38",
        valWidth: 62,
        ...box,
      },
    ]),
  ],
  defaultData: [
    { name: "Trousers", data: dataEntries({ chart: trouserPoints, "chart-format": "imperial" }) },
  ],
};
