/*
 * Stores two audits and three inspections with their pictures, then tags them and links one to the
 * factory. Each draft goes through add, which works out its time, stores its pictures and hands
 * everything to storeForm. The drafts are awaited one after the other because later ones name
 * earlier forms as parents: the Lotus audit leads to the failed inspection, and that one to the
 * passed one. Companies, users, templates, tags and the season must have been seeded before. Other
 * seeds rely on the result: seedChat looks for the linked form, and seedFreelancer for an audit
 * and an inspection.
 */
import type { FileStore } from "../http/openFileStore.ts";
import type { Form } from "../records/Form.ts";
import type { User } from "../records/records.ts";
import type { Template } from "../records/Template.ts";
import type { Store } from "../store/openStore.ts";
import type { Values } from "./dataEntries.ts";
import { day } from "./day.ts";
import type { Catalog } from "./seedCatalog.ts";
import type { Companies } from "./seedCompanies.ts";
import type { Templates } from "./seedTemplates.ts";
import type { Users } from "./seedUsers.ts";
import { storeForm } from "./storeForm.ts";
import { type Picture, storePictures } from "./storePictures.ts";
import { sizeChart } from "./templates/sizeChart.ts";
import { writerFor } from "./writerFor.ts";

/**
 * What add needs to store one document. The values must hold a date, and may hold a start time,
 * since the time of the form is made from them.
 */
interface Draft {
  author: User;
  template: Template;
  values: Values;
  /**
   * Each picture names the field that it belongs to and a file, and sometimes the property that
   * takes it, such as canvasSrc. Rows in a field's path count from zero, so findings.1.photo
   * belongs to the second finding.
   */
  pictures?: Picture[];
  parents?: Form[];
}

/**
 * The fields that a chosen supplier leaves in a document: the value, the text shown for it and the
 * city. They repeat entries of the supplier list in seedLists and have to change along with them.
 */
export const suppliers = {
  lotus: { supplier: "LOT", "supplier-display": "Lotus Garment Works", "supplier-city": "Da Nang" },
  nordvik: { supplier: "NOR", "supplier-display": "Nordvik Ull", "supplier-city": "Bergen" },
};

/**
 * The answers carry the values of the audit answers in seedLists, where Yes is 2, Partly is 1 and
 * No is 0.
 */
const yes = { answer: "2", "answer-display": "Yes" };
const partly = { answer: "1", "answer-display": "Partly" };

/**
 * Area, code and text of each defect repeat the defect list in seedLists, where the area is the
 * filter.
 */
const openSeam = { area: "Sewing", defect: "S1", "defect-display": "Open seam" };
const skippedStitch = { area: "Sewing", defect: "S2", "defect-display": "Skipped stitch" };
const stain = { area: "Fabric", defect: "F1", "defect-display": "Stain" };
const missingLabel = { area: "Trims", defect: "T2", "defect-display": "Missing label" };

/** A few finished documents: two audits, and inspections of which one failed and one is at the factory. */
export async function seedForms(
  store: Store,
  files: FileStore,
  { maker }: Companies,
  { admin, inspector }: Users,
  { inspection, audit }: Templates,
  { tags, season }: Catalog,
): Promise<void> {
  // The stored score agrees with the answers: 2 + 2 + 1 + 2 makes 7 of 8 points, or 87.5 %,
  // rounded to 88. It is written out here, so a changed answer needs a new score. The form is kept
  // in a variable as the parent of two inspections.
  const lotusAudit = await add({
    author: admin,
    template: audit,
    pictures: [
      ["departments.0.photo", "cutting-table.svg"],
      ["departments.1.photo", "sewing-line.svg"],
    ],
    values: {
      ...suppliers.lotus,
      date: day(-95),
      auditor: admin.name,
      shifts: 2,
      impression: 8,
      departments: [
        {
          name: "Cutting",
          questions: [
            { question: "Is fabric inspected before cutting?", given: true, ...yes },
            { question: "Are knives guarded?", given: true, ...yes },
          ],
        },
        {
          name: "Sewing",
          questions: [
            {
              question: "Is every machine maintained on time?",
              given: true,
              ...partly,
              note: "Line 3 is two weeks late.",
            },
            { question: "Are needles counted?", given: true, ...yes },
          ],
        },
      ],
      score: 88,
      next: day(-95, 12),
      summary:
        "A tidy factory with a team that knows its machines. Maintenance of line 3 is to be caught up.",
      rate: 0.085,
      terms: "Payment 45 days after shipment. Rework is at the factory's cost.",
    },
  });
  // One question answered with Partly gives 1 of 2 points, hence the score of 50.
  await add({
    author: admin,
    template: audit,
    values: {
      ...suppliers.nordvik,
      date: day(-40),
      auditor: admin.name,
      shifts: 1,
      impression: 5,
      departments: [
        {
          name: "Spinning",
          questions: [{ question: "Is the wool traceable to the farm?", ...partly }],
        },
      ],
      score: 50,
      next: day(-40, 6),
    },
  });

  // Common to the three inspections, which spread it first and then replace what differs. The
  // counts of defects start at zero, so an inspection only has to state those that it found.
  const order = {
    ...suppliers.lotus,
    product: "Shell Jacket",
    colours: [{ _: "Cyan Dark" }, { _: "Black" }],
    country: "VIET NAM",
    factory: "Hoa Khanh Plant",
    ean: "7071234567898",
    place: "16.0748, 108.1330",
    colleagues: admin.userId,
    "colleagues-display": `${admin.name} <${admin.email}>`,
    method: "Folded, one piece in each bag,\n24 pieces in each carton",
    level: "II",
    limit: "2.5",
    critical: 0,
    major: 0,
    minor: 0,
  };
  // The totals are written out and must fit the rows: 7 pieces with open seams make major 7, 2
  // without a label make minor 2, and 50 cartons of 24 make the lot of 1200. In the samples, off
  // is actual less spec, as in 65.4 - 67 = -1.6. The sketch takes two pictures, the jacket itself
  // and the marks drawn on it as canvasSrc; its notes are kept as a JSON string.
  const failed = await add({
    author: inspector,
    template: inspection,
    parents: [lotusAudit],
    pictures: [
      ["overview", "jacket.svg"],
      ["findings.0.photo", "open-seam.svg"],
      ["findings.1.photo", "collar.svg"],
      ["sketch", "jacket.svg"],
      ["sketch", "sleeve-marks.svg", "canvasSrc"],
      ["video", "zipper.mp4"],
      ["video", "jacket.svg", "thumbSrc"],
      ["album.0.picture", "open-seam.svg"],
      ["album.1.picture", "collar.svg"],
      ["album.2.picture", "sewing-line.svg"],
      ["album.3.picture", "cartons.svg"],
      ["signature", "signature.svg", "canvasSrc"],
    ],
    values: {
      ...order,
      order: "FO-10231",
      date: day(-21),
      start: "09:15",
      inspector: inspector.name,
      lot: 1200,
      sample: 80,
      ...sizeChart.example,
      findings: [
        {
          no: "1.",
          ...openSeam,
          severity: "Major",
          pieces: 7,
          spot: "Left sleeve",
          remark: "Always at the same height: the folder of machine 12 is worn.",
          actions: [
            { action: "Replace the folder of machine 12", due: day(-19), done: true },
            { action: "Check all jackets of the lot", due: day(-14) },
          ],
        },
        {
          no: "2.",
          ...missingLabel,
          severity: "Minor",
          pieces: 2,
          spot: "Collar",
          remark: "The size label was never sewn in.",
          actions: [{ action: "Sew the labels in", due: day(-19), done: true }],
        },
      ],
      "sketch-notes": JSON.stringify([
        { title: 1, value: "Open seam, 4 cm", x: 0.94, y: 0.9, h: 30, w: 130 },
        { title: 2, value: "No size label", x: 0.03, y: 0.06, h: 30, w: 105 },
      ]),
      album: [
        { shows: "Left sleeve" },
        { shows: "Collar" },
        { shows: "Line 3" },
        { shows: "The packed lot" },
      ],
      major: 7,
      minor: 2,
      proposal: "Rejected",
      samples: [
        {
          size: "M",
          points: [
            { point: "Chest", spec: 112, actual: 112.5, off: 0.5 },
            { point: "Sleeve", spec: 67, actual: 65.4, off: -1.6 },
          ],
        },
        { size: "L", points: [{ point: "Chest", spec: 118, actual: 118, off: 0 }] },
      ],
      bags: true,
      marks: true,
      dry: true,
      cartons: [{ content: "Shell Jacket, Cyan Dark", count: 50, each: 24, pieces: 1200 }],
      "cartons-count-sum": 50,
      "cartons-pieces-sum": 1200,
      shipped: 100,
      worstSpot: "Left sleeve",
      result: "Rejected",
      rejected: true,
      reason: "Seven open seams in a sample of 80, where five are allowed.",
    },
  });
  // The second inspection of the same order, nine days later, with the failed one as its parent.
  // It states only the minor count, so critical and major stay at the zeros from order.
  const passed = await add({
    author: inspector,
    template: inspection,
    parents: [failed],
    pictures: [
      ["overview", "jacket.svg"],
      ["album.0.picture", "cartons.svg"],
      ["signature", "signature.svg", "canvasSrc"],
    ],
    values: {
      ...order,
      order: "FO-10231",
      date: day(-12),
      start: "13:30",
      inspector: inspector.name,
      lot: 1200,
      sample: 80,
      findings: [{ no: "1.", ...stain, severity: "Minor", pieces: 1, spot: "Hem" }],
      minor: 1,
      album: [{ shows: "The lot, packed anew" }],
      proposal: "Accepted",
      result: "Accepted",
      accepted: true,
    },
  });
  // Has a proposal but no result and no signature, as the factory still holds it. seedChat quotes
  // its order number and its lot of 640 pieces, so these should change together.
  const atFactory = await add({
    author: inspector,
    template: inspection,
    parents: [lotusAudit],
    pictures: [
      ["overview", "jacket.svg"],
      ["findings.0.photo", "collar.svg"],
    ],
    values: {
      ...order,
      order: "FO-10244",
      date: day(-2),
      start: "10:00",
      inspector: inspector.name,
      lot: 640,
      sample: 80,
      findings: [
        {
          no: "1.",
          ...missingLabel,
          severity: "Minor",
          pieces: 3,
          spot: "Collar",
          actions: [{ action: "Sew the labels in before packing", due: day(2) }],
        },
        { no: "2.", ...skippedStitch, severity: "Major", pieces: 4, spot: "Right pocket" },
      ],
      major: 4,
      minor: 3,
      proposal: "Accepted",
    },
  });

  const manager = writerFor(store, admin);
  manager.setTags(lotusAudit, [tags.approved.tagId]);
  manager.setTags(passed, [tags.approved.tagId]);
  // The next change goes on from the form that setTags returns and not from the one stored
  // earlier.
  const marked = manager.setTags(failed, [tags.rejected.tagId, tags.urgent.tagId]);
  store.forms.change(marked, { groupIds: [season.formGroupId], watchers: [admin.userId] });
  // Partner and holder are both the maker. seedChat finds the form by this holderId and leaves out
  // its last conversation when there is none.
  const link = { partnerId: maker.tenantId, holderId: maker.tenantId };
  store.forms.change(atFactory, { link });

  async function add({ author, template, values, pictures = [], parents = [] }: Draft): Promise<Form> {
    // The time is read as UTC, with 08:00 for documents without a start, such as the audits. A
    // start of 09:15 gives 09:15 UTC on the form's date. Pictures are stored first, because their
    // result is part of what storeForm receives.
    return storeForm(store, {
      author,
      template,
      time: Date.parse(`${values.date}T${values.start ?? "08:00"}:00Z`),
      values,
      parentIds: parents.map((parent) => parent.formId),
      files: await storePictures(files, author, pictures),
    });
  }
}
