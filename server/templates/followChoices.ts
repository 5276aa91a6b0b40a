/*
 * Compares a template with its former state and gathers, by field key, which answers are called
 * otherwise now: those of changed buttons, and short values of lists that a field has left. Stored
 * filters are changed at once, whereas the template's own relationships follow in the copy that is
 * returned.
 */
import { idsIn, movesBetween } from "../../src/base/templates/movedKeys.ts";
import { buttonIds, type RenamedChoices, renamedButtons } from "../../src/base/templates/renamedButtons.ts";
import { itemsOf } from "../records/List.ts";
import type { Template } from "../records/Template.ts";
import type { Store } from "../store/openStore.ts";
import { renameChoicesInFilters, renameInRelation } from "./choicesInFilters.ts";

/** Whatever goes by an answer goes on to do so where the template's documents call it otherwise from now on. */
export function followChoices(store: Store, template: Template, before: Template): Template {
  const { tenantId, templateId } = template;
  const moves = movesBetween(buttonIds(before.pages), buttonIds(template.pages));
  // For a key that both sources name, the later entry replaces the earlier one as a whole, so the
  // buttons win.
  const renamed = new Map([
    ...shortValuesLeft(store, template, before),
    ...renamedButtons(
      moves.map(({ from, to }) => [from, to]),
      template.pages,
    ),
  ]);
  if (!renamed.size) return template;
  // A choice can have one new name, several or none; flat makes a list of each case.
  const othersAt = (key: string, value: string) => [renamed.get(key)?.get(value) ?? []].flat();
  renameChoicesInFilters(store, tenantId, new Map([[templateId, othersAt]]));
  const mergeTemplates = template.mergeTemplates.map((each) => renameInRelation(store, each, othersAt));
  return { ...template, mergeTemplates };
}

/** Where a field no longer offers a list that has short values, people enter the texts. */
function shortValuesLeft(store: Store, template: Template, before: Template): RenamedChoices {
  const { lists = [], pages } = template;
  // A field that now names another list has left its former one, too.
  const left = new Map(
    (before.lists ?? [])
      .filter((former) => !lists.some(({ key, listId }) => key === former.key && listId === former.listId))
      .map(({ key, listId }) => [key, listId]),
  );
  const fields = left.size ? idsIn(pages) : [];
  return new Map(
    fields.flatMap(({ itemId, id }) => {
      const list = store.lists.get(left.get(itemId) ?? "");
      if (!list?.valueField) return [];
      // An item with v "A" and t "Alpha" makes "Alpha" the other name of "A"; items without a
      // short value are skipped.
      const texts = new Map(Array.from(itemsOf(list.items)).flatMap(({ v, t }) => (v ? [[v, t]] : [])));
      return [id, `${id}._`].map((key) => [key, texts] as const);
    }),
  );
}
