/*
 * Builds a template out of plain nested objects, together with the values of a document of it and
 * the texts that belong to the screen alone. Small functions give every control an id and, where
 * it holds data, a key. The values are filed under the paths of these keys, with the number of a
 * row or an entry in between, as in "lines.0.article". Keys, ids and texts are repeated in
 * repeaters, rules and values, so renaming one means following it through the others.
 */
import type { PageComponent } from "../src/base/templates/PageComponent.ts";

/**
 * Shared by the whole module, so an id depends on how many controls were made before it and is not
 * fit to be written out in a test. Parts are made before the box around them: in the first list
 * below, "inBox" gets "_3" and its panel "_4".
 */
let lastId = 0;
/**
 * The settings come last, so an itemId among them replaces the counted one. The number is used up
 * all the same.
 */
export const control = (xtype: string, settings: object = {}): PageComponent => ({
  xtype,
  itemId: `_${++lastId}`,
  ...settings,
});
/** A control with a data key, which is its readable name, too. */
export const field = (xtype: string, key: string, settings: object = {}) =>
  control(xtype, { key, keyName: key, ...settings });
const layout = { type: "vbox", align: "stretch" };
const button = (xtype: string, destination?: string) => control(xtype, { destination });

/**
 * Things that are not to be seen, for different reasons. "never" and the closed box are hidden
 * from the start, while "reason" and "_old" are hidden by a rule, because the verdict in the
 * values is "pass". They have values nonetheless, so that a text such as "Behind a closed box"
 * gives them away wherever it turns up.
 */
const hidden = [
  field("textfield", "never", { fieldLabel: "Never shown", hidden: true }),
  field("textfield", "reason", { fieldLabel: "Reason of failure" }),
  control("panel", {
    title: "Closed box",
    hidden: true,
    items: [field("textfield", "inBox", { fieldLabel: "In a box" })],
  }),
  control("container", {
    itemId: "_old",
    items: [field("textfield", "inOld", { fieldLabel: "In an old box" })],
  }),
];
/**
 * The label and the values of these two are listed again in onScreenOnly, and have to change
 * together with it.
 */
const screenOnly = [
  field("textfield", "note", { fieldLabel: "Screen only", hideOnPrint: true }),
  field("infofield", "tip", { hideOnPrint: true }),
];

/** Everything that can be filled in. Their lists are bound to their ids, which differ from place to place. */
export const fieldsIn = (place = "") => [
  field("textfield", "name", { fieldLabel: "Name" }),
  field("textfield", "empty", { fieldLabel: "Left empty" }),
  field("textfield", "usual", { fieldLabel: "Usual answer", value: "By default" }),
  field("numberfield", "price", { fieldLabel: "Price", format: "0,000.00" }),
  field("numberfield", "ratio", { fieldLabel: "Ratio" }),
  field("datefield", "day", { fieldLabel: "Day" }),
  field("datefield", "due", { fieldLabel: "Due", format: "d.m.Y" }),
  field("timefield", "time", { fieldLabel: "Time", format: "g:i A" }),
  field("combo", "fibre", { fieldLabel: "Fibre" }),
  field("combo", "grade", { fieldLabel: "Grade", itemId: `_grade${place}` }),
  field("combo", "usualGrade", { fieldLabel: "Usual grade", itemId: `_usualGrade${place}`, value: "m1" }),
  field("vexo-treecombo", "branch", { fieldLabel: "Branch", itemId: `_branch${place}` }),
  field("vexo-tagfield", "marks", { fieldLabel: "Marks", itemId: `_marks${place}` }),
  control("checkboxgroup", {
    fieldLabel: "Certificates",
    items: [
      field("checkbox", "organic", { boxLabel: "Organic" }),
      field("checkbox", "fair", { boxLabel: "Fair trade" }),
    ],
  }),
  field("radiogroup", "verdict", {
    fieldLabel: "Verdict",
    shallow: true,
    items: [field("radio", "pass", { boxLabel: "Passed" }), field("radio", "fail", { boxLabel: "Failed" })],
  }),
  field("touchslider", "rating", { fieldLabel: "Rating" }),
  field("photofield", "photo"),
  field("canvas", "sketch"),
  field("video", "film"),
  field("flextable", "free", { title: "Free table" }),
  field("matrixtable", "matrix", { title: "Quantities", labelHeader: "Colours" }),
  field("measurementtable", "chart", { title: "Measurements" }),
  field("chemicaltesttable", "tests", { title: "Chemical tests", summary: true }),
];

const statics = [
  control("label", { text: "Read <b>this</b> first" }),
  field("displayfield", "shown", { fieldLabel: "Shown" }),
  control("image", { itemId: "_logo", width: 60, height: 40 }),
  field("vexo-qrcode", "code"),
];

/**
 * "Amounts" only groups its columns and has no key, so the path is "lines.0.weight". The weights
 * 12.5, 1000 and 0.25 add up to 1012.75. The second row has no pieces: 3 and 4 average 3.5 without
 * it, but 7 / 3 = 2.33 if it counted, which rounds differently.
 */
export const table = field("table", "lines", {
  title: "Lines",
  columns: [
    field("countercol", "no", { text: "#", suffix: "." }),
    field("gridcol", "article", { text: "Article" }),
    control("gridcolumn", {
      text: "Amounts",
      columns: [
        field("numbercol", "weight", { text: "Weight", summaryType: "sum", decimalPrecision: 2 }),
        field("numbercol", "pieces", { text: "Pieces", summaryType: "average", decimalPrecision: 0 }),
      ],
    }),
    field("datecol", "sent", { text: "Sent" }),
    field("timecol", "at", { text: "At" }),
    field("listcol", "material", { text: "Material", itemId: "_material" }),
    field("checkcol", "ok", { text: "Checked" }),
    field("gridcol", "secret", { text: "Hidden column", hidden: true }),
    control("vexo-formlinkcol", { text: "Open order" }),
    control("shortcutcol", { text: "Jump" }),
    field("vexo-attachmentcol", "papers", { text: "Papers" }),
    field("infocol", "hint", { text: "Hint", hideOnPrint: true }),
  ],
});

/**
 * The first three boxes have no key, so their fields are filed at the top level, as "boxed" is.
 * The findings have a key and three entries: "Hole" meets no rule, "None" hides the remark beside
 * it, and "Settled" is aimed at "findings.", which names no single field. The total of "99" is a
 * mere filler that onScreenOnly lists, so no value of the document may contain that number.
 */
const boxes = [
  control("container", { items: [field("textfield", "boxed", { fieldLabel: "In a plain box" })] }),
  control("panel", {
    title: "Titled box",
    items: [field("textfield", "titled", { fieldLabel: "In a titled box" })],
  }),
  control("fieldset", {
    title: "Field group",
    items: [field("textfield", "grouped", { fieldLabel: "In a group" })],
  }),
  field("dynamicpanel", "findings", {
    title: "Findings",
    items: [
      control("container", {
        items: [
          field("counter", "number", { prefix: "No ", startCount: 7 }),
          field("textfield", "defect", { fieldLabel: "Defect" }),
          field("textfield", "remark", { fieldLabel: "Remark" }),
        ],
      }),
    ],
  }),
  // Shows again what stands in the lines and the name.
  field("textfield", "nameAgain", { fieldLabel: "Name again" }),
  field("table", "linesAgain", {
    title: "Lines again",
    columns: [
      field("gridcol", "articleAgain", { text: "Article again" }),
      field("gridcol", "comment", { text: "Comment" }),
    ],
  }),
  control("documentheader", { items: [control("label", { text: "At the top" })] }),
  control("documentfooter", {
    items: [
      control("label", { text: "At the bottom" }),
      control("pagenumber", { value: "1" }),
      control("pagestotal", { value: "99" }),
    ],
  }),
];

/**
 * The types go through a function of their own because map would otherwise pass the index on as
 * the destination. The destinations "name" and "findings" are keys of controls above and have to
 * exist in the same template.
 */
const actions = [
  ...["barcode", "location", "vexo-formlink", "mergeform", "invitepartner", "printlabel"].map((type) =>
    button(type),
  ),
  button("shortcut", "name"),
  ...["addbutton", "removebutton", "movebutton", "photobutton"].map((type) => button(type, "findings")),
  field("attachmentbutton", "report"),
];

/**
 * The settings come last and can add to a page, such as "skip", or replace its layout. Unless
 * replaced, the layout is one object that the pages share, so changing it in place would change
 * the others, too.
 */
export const page = (caption: string, parts: PageComponent[], settings = {}) =>
  control("page", { caption, layout, items: parts, ...settings });

/** A list that has renamed most of its items since a document chose them. */
export const grades = {
  name: "Grades",
  valueField: true,
  items: [
    { id: "1", t: "Sturdy", v: "h2" },
    { id: "2", t: "Medium", v: "m1" },
    { id: "3", t: "Organic cotton", v: "co" },
    { id: "4", t: "Flax", v: "li" },
  ],
};
/**
 * These ids fit fieldsIn() without a place; with one, the ids end in it and are not found here.
 * The column "_material" comes from the table. The values keep the names of old: "h2" was chosen
 * as "Heavy duty" and is "Sturdy" in the list now, while "li" went from "Linen" to "Flax". "Wool"
 * among the marks is not in the list at all, and the default "m1" has no saved name, so "Medium"
 * can come only from the list.
 */
export const fieldsWithGrades = ["_grade", "_usualGrade", "_branch", "_marks", "_material"];

/** A template with every control that the designer's toolbox offers. */
export const everyControl = {
  name: "Every Control",
  published: true,
  titleTpl: "{name}",
  pages: [
    page("Fields", fieldsIn()),
    page("Other things", [...statics, table, ...boxes, ...actions]),
    page("Hidden things", [...hidden, ...screenOnly]),
    page("Rooms", [
      field("dynamicpages", "rooms", {
        items: [page("Room {Counter}: {rooms.kind}", [field("textfield", "kind", { fieldLabel: "Kind" })])],
      }),
    ]),
    page("Skipped page", [field("textfield", "skipped", { fieldLabel: "On a skipped page" })], {
      skip: true,
    }),
  ],
  repeaters: [
    { from: "name", to: ["nameAgain"] },
    { from: "lines.article", to: ["linesAgain.articleAgain"] },
    { from: "lines", to: ["linesAgain"] },
  ],
  conditionalStyles: [
    { rule: '{verdict} == "pass"', fields: ["reason", "_old"], style: {}, config: { hidden: true } },
    { rule: '{lines.article} == "Scrap"', fields: ["lines.article"], style: {}, config: { hidden: true } },
    { rule: '{findings.defect} == "Settled"', fields: ["findings."], style: {}, config: { hidden: true } },
    { rule: '{findings.defect} == "None"', fields: ["findings.remark"], style: {}, config: { hidden: true } },
  ],
};

/** What a document of it holds. No text is a part of another one. */
export const values = {
  name: "Hồng & Böhm",
  price: 1234.5,
  ratio: 2 / 3,
  day: "2026-03-01",
  due: "2026-04-02",
  time: "14:30",
  fibre: "Linen",
  grade: "h2",
  "grade-display": "Heavy duty",
  branch: "co",
  "branch-display": "Cotton",
  "marks.0._": "li",
  "marks.0._-display": "Linen",
  "marks.1._": "Wool",
  organic: true,
  verdict: "pass",
  pass: true,
  rating: 4,
  "sketch-notes": JSON.stringify([{ title: 2, value: "Open seam", x: 0.5, y: 0.5, h: 20, w: 90 }]),
  free: JSON.stringify([
    ["", "Lining"],
    ["Washing", "4-5"],
  ]),
  "matrix.0.label": "Red",
  "matrix.0.items.0.name": "XL",
  "matrix.0.items.0._": 1200,
  "chart.0.pos": "A",
  "chart.0.mp": "Chest",
  "chart.0.lowTol": 0.5,
  "chart.0.uppTol": 0.75,
  "chart.0.sizes.0.name": "M",
  "chart.0.sizes.0.spec": 52.5,
  "chart.0.sizes.0.measurements.0._": 0.25,
  "chart.0.sizes.0.measurements.1._": -0.125,
  "tests.0.parameter": "Lead",
  "tests.0.cas": "7439-92-1",
  "tests.0.method": "EN 71",
  "tests.0.unit": "mg/kg",
  "tests.0.mdl": 0.05,
  "tests.0.samples.0.name": "Button",
  "tests.0.samples.0._": 12.345,
  "tests.1.parameter": "Nickel",
  "tests.1.limit": 3,
  "tests.1.samples.0.name": "Button",
  "tests.1.samples.0._": -1,
  "tests.1.method": "EN 71",
  shown: "Worked out",
  code: "4012345678901",
  "lines.0.article": "Shirt",
  "lines.0.weight": 12.5,
  "lines.0.pieces": 3,
  "lines.0.sent": "2026-05-06",
  "lines.0.at": "07:08",
  "lines.0.material": "h2",
  "lines.0.material-display": "Heavy duty",
  "lines.0.ok": true,
  "lines.0.secret": "Kept secret",
  "lines.1.article": "Scrap",
  "lines.1.weight": 1000,
  "lines.2.article": "Trousers",
  "lines.2.weight": 0.25,
  "lines.2.pieces": 4,
  "lines.2.hint": "Only a tip",
  "linesAgain.0.comment": "Looks fine",
  boxed: "Plain",
  titled: "With a title",
  grouped: "With others",
  "findings.0.defect": "Hole",
  "findings.0.remark": "At the hem",
  "findings.1.defect": "None",
  "findings.1.remark": "An old remark",
  "findings.2.defect": "Settled",
  "findings.2.remark": "A closed matter",
  "rooms.0.kind": "Kitchen",
  "rooms.1.kind": "Cellar",
  note: "For the screen",
  tip: "A tip",
  never: "Never to be seen",
  reason: "An old reason",
  inBox: "Behind a closed box",
  inOld: "In an outdated box",
  skipped: "On a page that is skipped",
};

/** What the designer has kept from paper, columns of buttons, and what the print counts for itself. */
export const onScreenOnly = [
  ...["Screen only", "For the screen", "Hint", "Only a tip", "A tip"],
  ...["Open order", "Jump", "99"],
];
