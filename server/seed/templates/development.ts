/*
 * Drafts of two templates for developing a style, a sample review and a lab test. Both begin with
 * the same fields, and their title patterns name data keys such as {style} and {color}, so a
 * renamed key has to be changed in the pattern, too.
 */
import type { PageComponent } from "../../../src/base/templates/PageComponent.ts";
import { field, fieldset, page } from "./components.ts";
import type { TemplateDraft } from "./TemplateDraft.ts";

const GROUP = "4|f0c3|Development";

/** A look at one sample of a style, before it is made in numbers. */
export const sampleReview: TemplateDraft = {
  name: "Sample Review",
  group: GROUP,
  index: 0,
  titleTpl: "{style}, {color} ({stage})",
  thumbnailKey: "photo",
  pages: [
    page("Sample", [
      fieldset("Sample", [
        ...styleFields(),
        field("textfield", "stage", "Stage", { indexed: true }),
        field("vexo-tagfield", "tests", "Lab Tests", {
          dataListT: "report",
          isLookup: true,
          showAdvancedSearch: "only",
        }),
        field("textarea", "comments", "Comments"),
        { xtype: "photofield", key: "photo", label: "Photo", width: 320, height: 240 },
      ]),
    ]),
  ],
};

/** What the laboratory has measured on the fabric of a style. */
export const labTest: TemplateDraft = {
  name: "Lab Test",
  group: GROUP,
  index: 1,
  titleTpl: "Fabric of {style}, {color}",
  pages: [
    page("Fabric", [
      fieldset("Fabric", [
        ...styleFields(),
        field("textfield", "report", "Report Number", { indexed: true }),
        field("numberfield", "column", "Water Column in mm", { decimalPrecision: 0, indexed: true }),
        { xtype: "checkbox", key: "passed", boxLabel: "Passed", indexed: true },
      ]),
    ]),
  ],
};

/**
 * Must stay a function declaration: the drafts above call it while the module loads, which works
 * because declarations are hoisted, whereas a const at this place would throw. Each call makes new
 * objects, so the two templates share no components. The style is the one field here that may not
 * be left blank.
 */
function styleFields(): PageComponent[] {
  return [
    field("textfield", "style", "Style", { allowBlank: false, indexed: true }),
    field("textfield", "color", "Color", { indexed: true }),
    field("datefield", "date", "Date", { indexed: true }),
  ];
}
