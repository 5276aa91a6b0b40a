import { HidingRules } from "../../src/base/calculation/HidingRules.ts";
import { Proposals } from "../../src/base/calculation/Proposals.ts";
import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { controlType } from "../../src/base/templates/controlTypes.ts";
import type { PageComponent } from "../../src/base/templates/PageComponent.ts";
import {
  type Beginning,
  fillsItselfIn,
  tellsWhoOrWhen,
  valueFilledIn,
} from "../../src/base/templates/valueFilledIn.ts";
import { componentsByKey } from "../../src/base/templates/walkPages.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { valueOfType } from "../../src/base/values/valueOfType.ts";
import type { FormContent } from "../records/FormContent.ts";
import type { Template } from "../records/Template.ts";
import { refreshDerived } from "./refreshDerived.ts";

/** What the fields of a new document fill in by themselves: there may be no page that does it before others read it. */
export function filledIn(
  document: Pick<FormContent, "data" | "files" | "begunWith">,
  template: Template,
  beginning: Beginning,
): DataEntry[] {
  const places = new Proposals(template).untouched(document, fillsItselfIn);
  const isHidden = new HidingRules(template).hiddenIn({ content: document, attachments: [] });
  return places.flatMap(({ place, field }) => {
    const v = isHidden(place) ? undefined : ownValue(field, beginning);
    return v === undefined ? [] : { k: place, v, filledIn: tellsWhoOrWhen(field.autofill) ? "ahead" : true };
  });
}

/** What a field fills in by itself; nothing where it can't. */
function ownValue({ xtype, autofill, autofillPrefix = "" }: PageComponent, beginning: Beginning): unknown {
  const { dataType } = controlType(xtype);
  const value = valueFilledIn(autofill, dataType, beginning);
  if (value === undefined || value === null) return undefined;
  const v = valueOfType(`${autofillPrefix}${value}`, dataType);
  return dataType === "number" && typeof v !== "number" ? undefined : v;
}

/** One more of several documents that are made alike: it has a number of its own. */
export function withOwnNumber(content: FormContent, template: Template): FormContent {
  const isNumbered = ({ autofill }: PageComponent) => autofill === "simpleid" || autofill === "nanoid";
  const fields = componentsByKey(template.pages, isNumbered);
  const changed: string[] = [];
  const data = content.data.map((entry) => {
    const field = entry.filledIn && fields.get(removeKeyIndices(entry.k));
    if (!field) return entry;
    changed.push(entry.k);
    return { ...entry, v: ownValue(field, { parentIds: [] }) };
  });
  return changed.length ? refreshDerived({ ...content, data }, changed, template) : content;
}
