/*
 * Stores three documents of the outfitter: an inspection with pictures, a laboratory report on the
 * same order, and a fit report on trousers. The inspection template is passed in, while the two
 * report templates are published here just before their documents. The values come from the
 * constant and the two functions below, and the report takes its order number from the
 * inspection's values. Figures that belong together are written out by hand in several places, so
 * a change to one often needs a change to another.
 */
import { clock } from "../../src/base/dates/clock.ts";
import type { FileStore } from "../http/openFileStore.ts";
import type { User } from "../records/records.ts";
import type { Template } from "../records/Template.ts";
import type { Store } from "../store/openStore.ts";
import type { Values } from "./dataEntries.ts";
import { day } from "./day.ts";
import type { Companies } from "./seedCompanies.ts";
import { suppliers } from "./seedForms.ts";
import type { Users } from "./seedUsers.ts";
import { storeForm } from "./storeForm.ts";
import { type Picture, storePictures } from "./storePictures.ts";
import { storeTemplate } from "./storeTemplate.ts";
import { fitReport, trouserPoints } from "./templates/fitReport.ts";
import { laboratoryReport, substances } from "./templates/laboratoryReport.ts";
import type { TemplateDraft } from "./templates/TemplateDraft.ts";

const DAY = 86_400_000;
/**
 * A number like any other to samplesOf, which therefore keeps it; null is what leaves a result
 * out.
 */
const ND = -1;

/** One order under close examination: its inspection with pictures, its laboratory report, and a size set. */
export async function seedLaboratory(
  store: Store,
  files: FileStore,
  { outfitter }: Companies,
  { inspector, analyst }: Users,
  inspection: Template,
): Promise<void> {
  const publish = (draft: TemplateDraft) => storeTemplate(store, outfitter.tenantId, draft);

  // The same number of days sets both the time of the form and its date. Values are spread after
  // the date and could replace it, though none of those below hold one.
  const add = async (
    author: User,
    template: Template,
    daysAgo: number,
    values: Values,
    pictures: Picture[] = [],
  ) =>
    storeForm(store, {
      author,
      template,
      time: clock.now() - daysAgo * DAY,
      values: { date: day(-daysAgo), ...values },
      files: await storePictures(files, author, pictures),
    });

  // The name of the inspector is added here, because the constant is made when the module loads,
  // before any user is known.
  await add(inspector, inspection, 8, { ...inspected, inspector: inspector.name }, [
    ["overview", "jacket.svg"],
    ["sketch", "jacket.svg"],
    ["sketch", "jacket-marks.svg", "canvasSrc"],
    ["video", "zipper.mp4"],
    ["video", "jacket.svg", "thumbSrc"],
    ["album.0.picture", "sewing-line.svg"],
    ["album.1.picture", "open-seam.svg"],
    ["signature", "signature.svg", "canvasSrc"],
  ]);
  // The report template is built with the id of the inspection template, so that one must have
  // been stored already.
  await add(analyst, publish(laboratoryReport(inspection.templateId)), 3, {
    ...tested(),
    analyst: analyst.name,
  });
  await add(analyst, publish(fitReport), 5, measured());
}

/**
 * The totals agree with the rows: 3 pieces with a broken zipper make major 3, and 40 cartons of 24
 * make 960, which is also the lot.
 */
const inspected: Values = {
  order: "FO-10238",
  ...suppliers.lotus,
  factory: "Hoa Khanh Plant",
  product: "Shell Jacket",
  ean: "7071234567898",
  country: "VIET NAM",
  start: "08:30",
  lot: 960,
  level: "II",
  limit: "2.5",
  sample: 80,
  findings: [
    {
      no: "1.",
      area: "Trims",
      defect: "T1",
      "defect-display": "Broken zipper",
      severity: "Major",
      pieces: 3,
      spot: "Front zipper",
    },
  ],
  critical: 0,
  major: 3,
  minor: 0,
  "sketch-notes": JSON.stringify([
    { title: 1, value: "Slider catches on the lining", x: 0.36, y: 0.92, h: 30, w: 190 },
    { title: 2, value: "Logo 8 mm too low", x: 0.92, y: 0.07, h: 30, w: 140 },
  ]),
  album: [{ shows: "Line 3" }, { shows: "Seam beside the zipper" }],
  method: "Folded, one piece in each bag,\n24 pieces in each carton",
  cartons: [{ content: "Shell Jacket, Cyan Dark", count: 40, each: 24, pieces: 960 }],
  "cartons-count-sum": 40,
  "cartons-pieces-sum": 960,
  shipped: 100,
  proposal: "Accepted",
  result: "Accepted",
  accepted: true,
};

/**
 * Turns results noted by sample into rows by substance, the way the report's table needs them.
 */
function tested(): Values {
  // In the order of the substances. What a material can't hold isn't tested.
  const found: Record<string, (number | null)[]> = {
    A: [ND, ND, ND, 21, ND, ND, null, null],
    B: [0.14, ND, ND, 34, ND, ND, null, null],
    C: [0.62, 0.045, ND, null, null, null, 0.125, 0.012],
  };
  // Picks one place from every sample's list. Row 3 gives 21 for A, 34 for B and only the name for
  // C, whose null leaves out the value. Each list must be as long as the substances: past its end
  // the value is undefined, which passes the check for null.
  const samplesOf = (row: number) =>
    Object.entries(found).map(([name, values]) => ({
      name,
      ...(values[row] !== null && { _: values[row] }),
    }));
  // Material, mass and time are looked up by the position of the sample in found, so another
  // sample needs an entry in each of these lists as well.
  return {
    report: "LR-2417",
    article: "Shell Jacket, Cyan Dark",
    samples: Object.keys(found).map((sample, at) => ({
      sample,
      material: ["Shell fabric", "Lining", "Logo print"][at],
      mass: [25.412, 18.075, 2.236][at],
      received: day(-7),
      time: ["09:40", "09:40", "14:15"][at],
      sealed: true,
      order: inspected.order,
    })),
    tested: "A: Shell fabric; B: Lining; C: Logo print",
    results: substances.map((substance, row) => ({ ...substance, samples: samplesOf(row) })),
    fastness: JSON.stringify([
      ["", "Required", "A", "B"],
      ["Washing, ISO 105-C06", "4", "4-5", "4"],
      ["Rubbing, dry, ISO 105-X12", "4", "4-5", "4-5"],
      ["Rubbing, wet, ISO 105-X12", "3", "3-4", "4"],
      ["Perspiration, ISO 105-E04", "4", "4", "4-5"],
    ]),
    conclusion: "The logo print fails on DEHP. Shell fabric and lining meet all requirements.",
  };
}

/**
 * Computes a chart of two measured pieces in each of three sizes, with small deviations that are
 * the same on every run.
 */
function measured(): Values {
  // For each point: the nominal measure of size 32, and what each larger size adds to it.
  const grading = [
    [16.5, 1],
    [20.5, 1],
    [10.25, 0.25],
    [12, 0.5],
    [32, 0],
    [7.75, 0.25],
  ];
  // Seven deviations, used in turn by the formula below, so that the pieces differ without any
  // chance in it.
  const offs = [0, 0.125, -0.125, 0, 0.125, 0, -0.125];
  // Rows of grading are matched to the points by position alone. A point beyond the sixth would
  // find no row and throw.
  const chart = trouserPoints.map((point, row) => ({
    ...point,
    sizes: ["32", "34", "36"].map((name, size) => {
      // Size counts from 0, so in the first row size 36 gets 16.5 + 2 * 1 = 18.5.
      const spec = grading[row][0] + size * grading[row][1];
      // Singles out the second piece of size 34 at the inseam, to show a measure that is clearly
      // off.
      const isTooShort = (piece: number) => point.mp === "Inseam" && name === "34" && piece === 1;
      // For row 1, size 36 and the second piece, 2 + 6 + 1 = 9 leaves 2 after division by 7. That
      // picks -0.125, and the spec of 22.5 becomes a measure of 22.375.
      const off = (piece: number) =>
        isTooShort(piece) ? -0.75 : offs[(row * 2 + size * 3 + piece) % offs.length];
      return { name, spec, measurements: [0, 1].map((piece) => ({ _: spec + off(piece) })) };
    }),
  }));
  // Three sizes with two pieces each make the sample count of 6, and the one short piece is the
  // defective one. Neither number is computed from the chart.
  return {
    style: "Hiking Trousers",
    chart,
    "chart-format": "imperial",
    "chart-defectiveCount": 1,
    "chart-sampleCount": 6,
  };
}
