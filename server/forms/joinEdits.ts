import { detailEnds } from "../../src/base/templates/fieldValues.ts";
import { blockNames } from "../../src/base/templates/nameEntries.ts";
import { translateKey } from "../../src/base/templates/translateKeys.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { Refusal } from "../http/Refusal.ts";
import type { Template } from "../templates/Template.ts";
import type { Attachment, FormContent } from "./Form.ts";
import { partsIn } from "./mergeForms.ts";
import { derivedKeys, refreshDerived } from "./refreshDerived.ts";
import { differingFields, takeChanges } from "./takeChanges.ts";

/** So much of a text of the server is shown. */
const LONGEST_SHOWN = 149;

/**
 * What an editor has made of a document, with what others have changed in it meanwhile. Refused where both have changed
 * the same field, or rows of the same table: then the editor has to decide, and is told where.
 */
export function joinEdits(
  own: FormContent,
  before: FormContent,
  present: FormContent,
  template: Template,
  attachments?: readonly Attachment[],
): FormContent {
  const endOf = detailEnds(template.keyMap);
  const isDerived = derivedKeys(template);
  const names = blockNames(template.keyMap);
  const { taken, content } = takeChanges(own, before, present, endOf, partsIn(template), names);
  // What others have changed, and what isn't as they left it all the same.
  const changed = new Set(differingFields(before, present, endOf));
  const contested = differingFields(content, present, endOf).filter(
    (key) => changed.has(key) && !isDerived(removeKeyIndices(key)),
  );
  if (contested.length) throw new Refusal(409, adviceFor(contested, template));
  const parentIds = [...new Set([...present.parentIds, ...own.parentIds])];
  const joined = taken.length ? refreshDerived(content, taken, template, attachments) : content;
  return { ...joined, parentIds };
}

/** Fields have the names that the document's history gives them; many of them, those of their tables. */
function adviceFor(keys: readonly string[], { keyMap }: Template): string {
  const names = keys.map((key) => translateKey(keyMap, key, "key", "name", true));
  const advice = (named: string) =>
    `Others have changed ${named}, too. Enter what the Portal shows there, then submit again.`;
  const tables = new Set(names.map((name) => name.replace(/\.\d+\..*$/s, "")));
  const choices = [names, [...tables]].map((each) => advice(each.join(", ")));
  return choices.find(({ length }) => length <= LONGEST_SHOWN) ?? advice(`${names.length} fields of yours`);
}
