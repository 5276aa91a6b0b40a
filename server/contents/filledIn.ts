import { HidingRules } from "../../src/base/calculation/HidingRules.ts";
import { Proposals } from "../../src/base/calculation/Proposals.ts";
import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { controlType } from "../../src/base/templates/controlTypes.ts";
import type { PageComponent } from "../../src/base/templates/PageComponent.ts";
import { type Beginning, valueFilledIn } from "../../src/base/templates/valueFilledIn.ts";
import { walkPages } from "../../src/base/templates/walkPages.ts";
import { valueOfType } from "../../src/base/values/valueOfType.ts";
import type { Template } from "../templates/Template.ts";
import type { FormContent } from "./FormContent.ts";

/** The data keys of the fields that fill themselves in. */
export function keysFilledIn({ pages = [] }: Pick<Template, "pages">): Set<string> {
  return new Set(walkPages(pages, (field, _path, _names, key) => (fillsItselfIn(field) ? key : undefined)));
}

/** What the fields of a new document fill in by themselves: there may be no page that does it before others read it. */
export function filledIn(
  document: Pick<FormContent, "data" | "files" | "begunWith">,
  template: Template,
  beginning: Beginning,
): DataEntry[] {
  const places = new Proposals(template).untouched(document, fillsItselfIn);
  const isHidden = new HidingRules(template).hiddenIn({ content: document, attachments: [] });
  return places.flatMap(({ place, field: { xtype, autofill, autofillPrefix = "" } }) => {
    const { dataType } = controlType(xtype);
    const value = valueFilledIn(autofill, dataType, beginning);
    if (value === undefined || value === null || isHidden(place)) return [];
    const v = valueOfType(`${autofillPrefix}${value}`, dataType);
    return dataType === "number" && typeof v !== "number" ? [] : { k: place, v, filledIn: true };
  });
}

/** The columns of tables don't. */
function fillsItselfIn({ xtype, autofill }: PageComponent): boolean {
  return Boolean(autofill && controlType(xtype).isFormField);
}
