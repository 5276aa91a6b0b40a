import { detailEnds, ownerOf } from "../../src/base/templates/fieldValues.ts";
import { keysFilledIn } from "../../src/base/templates/valueFilledIn.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import type { MergeRelation, Template } from "../templates/Template.ts";
import type { FormContent } from "./FormContent.ts";

/** A document that stands beside its origins has its own number, day and user, unless the relation maps them one by one. */
export function withoutFilledIn<T extends Pick<FormContent, "data">>(
  values: T,
  { map }: MergeRelation,
  target: Template,
): T {
  const filled = keysFilledIn(target);
  for (const { targetKey } of map) filled.delete(targetKey);
  const endOf = detailEnds(target.keyMap);
  const isOwn = (key: string) => filled.has(key) || filled.has(ownerOf(key, endOf));
  return { ...values, data: values.data.filter(({ k }) => !isOwn(removeKeyIndices(k))) };
}
