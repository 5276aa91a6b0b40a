/*
 * Checks the field keys in a filter's conditions against the templates it applies to, and throws a
 * 400 refusal at the first key that none of them knows. One template that knows a key is enough,
 * so the chosen ones needn't all have it.
 */
import { isSameData } from "../../src/base/values/isSameData.ts";
import { Refusal } from "../base/Refusal.ts";
import type { Restrictor } from "../records/records.ts";
import type { Caller } from "../session/Caller.ts";
import { fieldAt } from "../store/judgedContent.ts";
import { otherKey } from "../store/meetsConditions.ts";
import type { Store } from "../store/openStore.ts";
import type { Filtered } from "../templates/changeFilters.ts";
import { isVisibleTo } from "../templates/visibleTemplates.ts";

/**
 * Refuses a new filter that asks for a field which no template has or had: "not" one of its values would restrict nothing.
 * Documents keep the values of fields that were taken out.
 */
export function mustNameFields(store: Store, caller: Caller, filtered: Filtered, stored?: Filtered): void {
  const { restrictor, templateIds = [] } = filtered;
  // Unchanged conditions pass before any template is looked at, so a stored filter can still be
  // saved when its keys would no longer be found.
  if (isSameData(restrictor, stored?.restrictor)) return;
  const isVisible = isVisibleTo(store, caller);
  // Without chosen templates, all of the company's own count, and others only if visible to the
  // caller.
  const templates = store.templates
    .where(({ templateId }) => !templateIds.length || templateIds.includes(templateId))
    .filter((template) => template.tenantId === caller.tenantId || isVisible(template));
  const isKnown = (key: string) =>
    templates.some((template) => fieldAt(template, key) ?? template.goneFields?.some(({ id }) => id === key));
  // If this is a field's name, such as "Total" for the keys "a1" and "b2", the refusal lists both
  // keys.
  const unknown = keysIn(restrictor).find((key) => !isKnown(key));
  if (!unknown) return;
  const called = templates.flatMap(({ keyMap }) => keyMap.filter(({ name }) => name === unknown));
  const keys = [...new Set(called.map(({ key }) => `"${key}"`))].join(" or ");
  throw new Refusal(
    400,
    keys
      ? `"${unknown}" is a field's name. Filters need its key, which is ${keys}.`
      : `${templateIds.length ? "None of the chosen templates" : "No template"} has a field with the key "${unknown}".`,
  );
}

function keysIn(restrictor?: Restrictor): string[] {
  const conditions = restrictor?.segments?.flatMap(({ data }) => data) ?? [];
  // With k "a" and "b" from otherKey, both are checked; "$tag" is no field's key.
  return conditions.flatMap(({ k, v }) => [k, otherKey(v) ?? []].flat()).filter((key) => key !== "$tag");
}
