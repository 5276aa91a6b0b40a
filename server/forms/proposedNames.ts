/*
 * Matches the values that a template's pages preset against the items of the bound lists, and
 * collects the items' texts by field. The pages are those that the document was begun with, but
 * the lists are read as they are now.
 */
import { pagesOf } from "../../src/base/templates/formerSettings.ts";
import { itemValue } from "../../src/base/templates/listOffers.ts";
import { withNested } from "../../src/base/templates/translateItems.ts";
import { walkPages } from "../../src/base/templates/walkPages.ts";
import { isBlank } from "../../src/base/values/isEmpty.ts";
import type { FormContent } from "../records/FormContent.ts";
import type { Template } from "../records/Template.ts";
import type { Store } from "../store/openStore.ts";

/**
 * What the items are called now that a template proposes for a document's empty fields, by the fields' item ids. Documents
 * keep these names like those of chosen items.
 */
export function proposedNames(
  { lists }: Store,
  template: Template,
  begunWith: FormContent["begunWith"],
): FormContent["proposedNames"] {
  const bindings = template.lists.filter(({ type, property }) => type === "user" && !property);
  if (!bindings.length) return undefined;
  const listIds = new Map(bindings.map(({ key, listId }) => [key, listId]));
  // Only a document begun with another state of the template needs its former pages.
  const isPresent = begunWith === template.lastChange;
  const pages = isPresent ? (template.pages ?? []) : pagesOf({ begunWith }, template);
  const names = walkPages(pages, ({ itemId = "", value }): [string, string] | undefined => {
    const list = isBlank(value) ? undefined : lists.get(listIds.get(itemId) ?? "");
    if (!list?.valueField) return undefined;
    // The comparison is strict, so 5 doesn't find "5"; of several equal items, the first counts.
    const item = withNested(list.items).find((each) => itemValue(each) === value);
    return item?.t ? [itemId, item.t] : undefined;
  });
  // Without a match the result is undefined, not an empty object.
  return names.length ? Object.fromEntries(names) : undefined;
}
