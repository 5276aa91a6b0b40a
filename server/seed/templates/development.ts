import type { PageComponent } from "../../../src/base/templates/PageComponent.ts";
import { box, layouts } from "./layouts.ts";
import type { TemplateDraft } from "./TemplateDraft.ts";

const GROUP = "4|f0c3|Development";

/** A look at one sample of a style, before it is made in numbers. */
export const sampleReview: TemplateDraft = {
  name: "Sample Review",
  group: GROUP,
  index: 0,
  titleTpl: "{style}, {color} ({stage})",
  thumbnailKey: "photo",
  lists: {},
  repeaters: [],
  pages: [
    page("Sample", [
      ...styleFields(),
      field("textfield", "stage", "Stage"),
      field("vexo-tagfield", "tests", "Lab Tests", {
        indexed: false,
        dataListT: "report",
        isLookup: true,
        showAdvancedSearch: "only",
      }),
      field("textarea", "comments", "Comments", { indexed: false }),
      { xtype: "photofield", key: "photo", keyName: "Photo", label: "Photo", width: 320, height: 240 },
    ]),
  ],
};

/** What the laboratory has measured on the fabric of a style. */
export const labTest: TemplateDraft = {
  name: "Lab Test",
  group: GROUP,
  index: 1,
  titleTpl: "Fabric of {style}, {color}",
  lists: {},
  repeaters: [],
  pages: [
    page("Fabric", [
      ...styleFields(),
      field("textfield", "report", "Report Number"),
      field("numberfield", "column", "Water Column in mm"),
      { xtype: "checkbox", key: "passed", keyName: "Passed", boxLabel: "Passed", indexed: true },
    ]),
  ],
};

function styleFields(): PageComponent[] {
  return [
    field("textfield", "style", "Style", { allowBlank: false }),
    field("textfield", "color", "Color"),
    field("datefield", "date", "Date"),
  ];
}

function field(xtype: string, key: string, fieldLabel: string, settings = {}): PageComponent {
  return { xtype, key, keyName: fieldLabel.replaceAll(" ", ""), fieldLabel, indexed: true, ...settings };
}

function page(caption: string, items: PageComponent[]): PageComponent {
  const fields = { xtype: "fieldset", title: caption, layout: layouts.fields, ...box, items };
  return { xtype: "page", caption, layout: layouts.page, items: [fields] };
}
