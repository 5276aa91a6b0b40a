import { detailEnds } from "../../src/base/templates/fieldValues.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import type { Template } from "../templates/Template.ts";
import type { FormContent } from "./Form.ts";
import { partsIn } from "./mergeForms.ts";
import { derivedKeys, refreshDerived } from "./refreshDerived.ts";
import { takeChanges } from "./takeChanges.ts";

/**
 * What an editor has made of a document, with what others have changed in it meanwhile. Nothing where both have changed
 * the same field, or rows of the same table: then a person has to decide.
 */
export function joinEdits(
  own: FormContent,
  before: FormContent,
  present: FormContent,
  template: Template,
): FormContent | undefined {
  const [endOf, partOf, isDerived] = [detailEnds(template.keyMap), partsIn(template), derivedKeys(template)];
  const changesIn = (content: FormContent, from: FormContent) =>
    takeChanges(content, from, present, endOf, partOf);
  const { taken, content } = changesIn(own, before);
  // Where others have changed a field that still differs from theirs, both have.
  const changed = new Set(changesIn(before, before).taken);
  const open = changesIn(content, content).taken;
  if (open.some((key) => changed.has(key) && !isDerived(removeKeyIndices(key)))) return undefined;
  const parentIds = [...new Set([...present.parentIds, ...own.parentIds])];
  return { ...(taken.length ? refreshDerived(content, taken, template) : content), parentIds };
}
