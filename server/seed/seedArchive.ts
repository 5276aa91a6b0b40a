/*
 * Seeds 42 jacket models, seven styles in six colors, each with an earlier sample review, a later
 * one and a lab test that both name the first as their parent. The templates and the pictures are
 * made first, because the documents refer to their ids. Everything that varies, such as age,
 * author, place, result, tags and sharing, is worked out from the model's number, so nothing is
 * left to chance but the new ids. Ages count back from the clock, which keeps the examples recent.
 */
import { readFile } from "node:fs/promises";
import { clock } from "../../src/base/dates/clock.ts";
import { Const } from "../../src/base/reference/Const.ts";
import type { FileStore } from "../http/openFileStore.ts";
import type { Attachment, Form } from "../records/Form.ts";
import type { FileRef } from "../records/FormContent.ts";
import type { User } from "../records/records.ts";
import type { Template } from "../records/Template.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import type { Values } from "./dataEntries.ts";
import type { Catalog } from "./seedCatalog.ts";
import type { Companies } from "./seedCompanies.ts";
import { seedLabViews, seedSampleViews } from "./seedDataViews.ts";
import type { Users } from "./seedUsers.ts";
import { storeForm } from "./storeForm.ts";
import { relationTo, sameKeys, storeTemplate } from "./storeTemplate.ts";
import { labTest, sampleReview } from "./templates/development.ts";
import type { TemplateDraft } from "./templates/TemplateDraft.ts";
import { writerFor } from "./writerFor.ts";

const HOUR = 3_600_000;
const styles = [
  "Bræ Parka",
  "Fjord Anorak",
  "Névé Softshell",
  "Tind Jacket",
  "Vidde Fleece",
  "Skare Shell",
  "Ås Windbreaker",
];
/** Each with the light and the dark shade of its picture. */
const colors = {
  Rust: ["#c8623a", "#8a3a1c"],
  Moss: ["#6f8f4a", "#3f5a26"],
  Night: ["#3d4f86", "#1f2a50"],
  Ochre: ["#dba63a", "#a06f14"],
  Heather: ["#96608f", "#5c3558"],
  Slate: ["#7b8791", "#48525a"],
};
/** Longitude and latitude of the regions in whose factories and offices samples are seen. */
const places = [
  [105.85, 21.03],
  [106.63, 10.95],
  [6.42, 60.63],
  [10.75, 60.15],
  [-8.29, 41.44],
];

/** A year of product development, more than one page of a list: two samples of each style and color, and a lab test. */
export async function seedArchive(
  store: Store,
  files: FileStore,
  { outfitter, maker }: Companies,
  { admin, inspector }: Users,
  { tags, season }: Catalog,
): Promise<void> {
  const { review, test } = seedDevelopmentTemplates(store, outfitter.tenantId);
  const photos = await paintJackets(files, admin);
  // Colors change fastest: numbers 0 to 5 are the first style in each color, and number 6 is the
  // second style in Rust.
  const models = styles.flatMap((style) => Object.keys(colors).map((color) => ({ style, color })));
  for (const [number, model] of models.entries()) {
    // Since 11 and 42 have no common factor, each model gets its own slot of 190 hours: number 0
    // is 40 hours old, number 1 is 40 + 11 * 190 = 2130. The oldest slot gives 7830 hours, and
    // 8330 with the 500 added below, still within a year. With 66 models, numbers 0 and 6 would
    // share an age.
    const age = (40 + ((number * 11) % models.length) * 190) * HOUR; // styles and colors take turns
    const photo = [{ key: "photo", property: "src", fileId: photos[model.color] }];
    // Numbers 3, 8, 13 and so on fail, 8 of the 42.
    const passed = number % 5 !== 3;
    const common = { number, author: number % 3 ? admin : inspector };
    // The first sample is 500 hours older than the second, and the test lies between them, 240
    // hours after the first. It has to be stored first, as the other two take its formId.
    const first = add(review, {
      ...common,
      age: age + 500 * HOUR,
      files: photo,
      values: { ...model, stage: "Prototype" },
    });
    const second = add(review, {
      ...common,
      age,
      parent: first,
      files: photo,
      values: { ...model, stage: "Pre-Production" },
    });
    // Number 2 gets report LT-4102 and a column of 18500; number 3 fails with 7400, far below the
    // lowest passing value of 18000.
    const values = {
      ...model,
      report: `LT-${4100 + number}`,
      column: passed ? 18_000 + 250 * number : 7_400,
      passed,
    };
    const tested = add(test, { ...common, age: age + 260 * HOUR, parent: first, values });

    const manager = writerFor(store, admin);
    // The form that setTags returns is the one changed next, so that the attachment is added to
    // the tagged state.
    const decided = manager.setTags(
      tested,
      passed ? [tags.approved.tagId] : [tags.rejected.tagId, tags.urgent.tagId],
    );
    if (number % 2 === 0)
      store.forms.change(decided, { attachments: [await labReport(files, admin, values.column)] });
    // The remainders overlap on purpose of variety: number 0 is tagged and shared, number 4 tagged
    // and locked by the inspector, number 9 shared and in the season's group, while number 2 gets
    // none of these.
    store.forms.change(number % 4 === 0 ? manager.setTags(second, [tags.review.tagId]) : second, {
      shares: number % 3 === 0 ? [{ tenantId: maker.tenantId, locked: true }] : [],
      groupIds: number % 4 === 1 ? [season.formGroupId] : [],
      lockedBy: number === 4 ? inspector.userId : undefined,
    });
  }

  function add(template: Template, { number, author, age, values, parent, files = [] }: Draft): Form {
    const time = clock.now() - age;
    const timestamp = new Date(time).toISOString();
    // A document without a parent gets one place, by its number. One with a parent also gets the
    // place at index 3, so two in all, unless its number already leads there, as 3 and 8 do. The
    // sine and cosine move the points by at most 0.25 degrees of longitude and 0.2 of latitude, so
    // that they don't pile up on one spot.
    const coordinates = places
      .filter((_, index) => index === number % places.length || (parent && index === 3))
      .map(([longitude, latitude]) => [longitude + Math.sin(age) / 4, latitude + Math.cos(number) / 5]);
    return storeForm(store, {
      author,
      template,
      time,
      values: { ...values, date: timestamp.slice(0, 10) },
      parentIds: parent ? [parent.formId] : [],
      files,
      locationMarkers: coordinates.map((point) => ({ location: { coordinates: point }, timestamp })),
    });
  }
}

interface Draft {
  /**
   * The model's position in the list, from 0. It picks the place.
   */
  number: number;
  author: User;
  /** In milliseconds. */
  age: number;
  /**
   * Without a date: add() writes that itself, from the age, as the day in UTC.
   */
  values: Values;
  parent?: Form;
  files?: FileRef[];
}

/** A lab test is made from a review, or gets a review's values pasted in. */
function seedDevelopmentTemplates(store: Store, tenantId: string) {
  // The test comes first because the review depends on it twice: its list _tests reads from a view
  // on the test's template, and its relation points to that template's id.
  const test = storeTemplate(store, tenantId, labTest);
  const { dataViewId } = seedLabViews(store, tenantId, test.templateId);
  const reviewDraft: TemplateDraft = {
    ...sampleReview,
    lists: { _tests: { listId: dataViewId, type: "dataview" } },
  };
  // Two flags joined bit by bit, so that one relation offers both ways.
  const action = Const.MERGE_ACTION_CREATE_AS_CHILD | Const.MERGE_ACTION_POPULATE;
  const review = storeTemplate(store, tenantId, reviewDraft, {
    isMultiPartnerSharing: true,
    syncSettings: [{ categories: ["factory"], shared: true, permissible: true, published: false }],
    mergeTemplates: [
      relationTo(test.templateId, "Lab Test of This Sample", action, {
        rules: [{ operation: Const.MERGE_RULES_WRITE_CONFLICT }],
        map: sameKeys("style", "color"),
      }),
    ],
  });
  seedSampleViews(store, tenantId, review.templateId);
  return { review, test };
}

/** The ids of pictures of a jacket, by its color. */
async function paintJackets(files: FileStore, owner: User): Promise<Record<string, string>> {
  // Resolved against this module, so the working directory does not matter.
  const jacket = await readFile(new URL("./pictures/jacket.svg", import.meta.url), "utf8");
  const fileIds: Record<string, string> = {};
  for (const [name, [light, dark]] of Object.entries(colors)) {
    // The light shade replaces the first place where its color occurs, the dark one every
    // occurrence of the four darker colors. A picture drawn with other colors would come out
    // unchanged.
    const painted = jacket.replace("#2f7f8f", light).replace(/#(17505f|123f4b|0f3640|1a5b6b)/g, dark);
    fileIds[name] = (await files.add(Buffer.from(painted), "image/svg+xml", owner)).fileId;
  }
  return fileIds;
}

/**
 * Stores the file but only builds the attachment: the caller has to put it on a form.
 */
async function labReport(files: FileStore, owner: User, column: number): Promise<Attachment> {
  const { fileId } = await files.add(Buffer.from(`Water column: ${column} mm\n`), "text/plain", owner);
  return {
    attachmentId: newId(),
    tenantId: owner.tenantId,
    fileId,
    name: "lab-report.txt",
    keys: [],
    createdAt: new Date(clock.now()).toISOString(),
    owner: owner.userId,
    passToChildren: false,
    passToPartners: false,
    customValues: {},
  };
}
