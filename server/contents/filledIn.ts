import { HidingRules } from "../../src/base/calculation/HidingRules.ts";
import { Proposals } from "../../src/base/calculation/Proposals.ts";
import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { controlType } from "../../src/base/templates/controlTypes.ts";
import type { PageComponent } from "../../src/base/templates/PageComponent.ts";
import { type Beginning, fillsItselfIn, valueFilledIn } from "../../src/base/templates/valueFilledIn.ts";
import { componentsByKey } from "../../src/base/templates/walkPages.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { valueOfType } from "../../src/base/values/valueOfType.ts";
import type { Template } from "../templates/Template.ts";
import type { FormContent } from "./FormContent.ts";
import { refreshDerived } from "./refreshDerived.ts";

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

/** One more of several documents that are made alike: it has a number of its own. */
export function withOwnNumber(content: FormContent, template: Template): FormContent {
  const isNumbered = ({ autofill }: PageComponent) => autofill === "simpleid" || autofill === "nanoid";
  const fields = componentsByKey(template.pages, isNumbered);
  const changed = new Map(
    content.data.flatMap((entry) => {
      const field = entry.filledIn ? fields.get(removeKeyIndices(entry.k)) : undefined;
      if (!field) return [];
      const number = valueFilledIn(field.autofill, "string", { parentIds: [] });
      return [[entry, { ...entry, v: `${field.autofillPrefix ?? ""}${number}` }] as const];
    }),
  );
  if (!changed.size) return content;
  const data = content.data.map((entry) => changed.get(entry) ?? entry);
  return refreshDerived(
    { ...content, data },
    Array.from(changed.keys(), ({ k }) => k),
    template,
  );
}
