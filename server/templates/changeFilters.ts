import { Refusal } from "../base/Refusal.ts";
import type { Condition, Owned, Restrictor } from "../records/records.ts";
import type { Collection } from "../store/Collection.ts";
import type { Store } from "../store/openStore.ts";
import { updateCopies } from "./handedOn.ts";
import { withOthers } from "./movedConditions.ts";

export type Filtered = Owned & { restrictor?: Restrictor; templateIds?: string[] };

/**
 * Lets the filters of roles, workflows and watchlist rules name other values in the place of some. Roles that partners have
 * handed on follow their originals.
 * @param othersFor is told which are wishes to be notified: those give no rights
 */
export function changeFilters(
  store: Store,
  othersFor: (condition: Condition, item: Filtered, isWish: boolean) => string[],
): void {
  const change = <T extends Filtered>(items: Collection<T>): T[] =>
    items
      .where(({ syncInjectOriginId }) => !syncInjectOriginId)
      .flatMap((item) => {
        const restrictor = withOtherValues(item, (condition) => othersFor(condition, item, false));
        return restrictor === item.restrictor ? [] : items.put({ ...item, restrictor });
      });
  change(store.workflows);
  for (const role of change(store.roles)) updateCopies(store, role);

  for (const { templateId } of store.templates.all())
    for (const rule of store.watchlistRules.by("template", templateId)) {
      const item = { ...rule, templateIds: [templateId] };
      try {
        const restrictor = withOtherValues(item, (condition) => othersFor(condition, item, true));
        if (restrictor !== rule.restrictor) store.watchlistRules.change(rule, { restrictor });
      } catch (error) {
        // It would get too long. Nobody but its user can make it shorter, so it stays.
        if (!(error instanceof Refusal)) throw error;
      }
    }
}

/** The filter with other values in the place of some conditions', where there are any; the very same one where there are none. */
export function withOtherValues(
  item: Filtered,
  othersFor: (condition: Condition) => string[],
): Restrictor | undefined {
  const isOther = item.restrictor?.segments?.some(({ data }) => data.some((each) => othersFor(each).length));
  if (!isOther) return item.restrictor;
  return withOthers(item, (condition) => {
    const values = othersFor(condition);
    const said = values.length ? values.map((v) => ({ ...condition, v })) : [condition];
    // "Neither of these" is one group of conditions, "any of these" a group for each.
    return condition.negate ? [said] : said.map((each) => [each]);
  });
}
