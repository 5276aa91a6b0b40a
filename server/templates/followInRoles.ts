import {
  followKey,
  idsIn,
  type Move,
  type MovedKeys,
  movesBetween,
} from "../../src/base/templates/movedKeys.ts";
import { isSameData } from "../../src/base/values/isSameData.ts";
import type { Condition, Role } from "../records/records.ts";
import type { Template } from "../records/Template.ts";
import { meetsConditions, otherKey } from "../store/meetsConditions.ts";
import type { Store } from "../store/openStore.ts";
import { idsBefore } from "./goneFields.ts";
import { updateCopies } from "./handedOn.ts";
import { isOnly, movedCondition, withOthers } from "./movedConditions.ts";
import { syncTargets } from "./syncTargets.ts";

/**
 * Older documents have their values where a field was, newer ones where it has moved: conditions find them in either place. What
 * an empty field meets, such as a box that isn't ticked, goes on to be asked of the former place, also when another field has
 * come there: else the role would cover documents that it never did.
 */
export function followInRoles(
  store: Store,
  template: Template,
  before: Template,
  moved: MovedKeys = new Map(),
): void {
  const { tenantId, templateId } = template;
  const moves = movesBetween(idsBefore(before, template), idsIn(template.pages));
  if (!moves.length) return;
  const earlierKeys = new Set(before.keyMap.map(({ key }) => key));
  const follow = (key: string) => followKey(moved, key);
  /** Where another field was that stays, or had a copy, older documents have other values. */
  const followToNew = (key: string) => (earlierKeys.has(follow(key)) ? key : follow(key));

  const companies = new Set([tenantId, ...syncTargets(store, template).map((partner) => partner.tenantId)]);
  const concerns = ({ templateIds, ...role }: Role) =>
    templateIds.length ? templateIds.includes(templateId) : companies.has(role.tenantId);
  for (const role of store.roles.where((each) => !each.syncInjectOriginId && concerns(each))) {
    const place = isOnly(role.templateIds, templateId) ? followToNew : (key: string) => key;
    const restrictor = withOthers(role, (condition) => [
      isMetByNothing(condition)
        ? inAllPlaces(condition, movedCondition(condition, follow), moves)
        : [movedCondition(condition, place)],
    ]);
    if (!isSameData(restrictor, role.restrictor))
      updateCopies(store, store.roles.change(role, { restrictor }));
  }
}

function isMetByNothing(condition: Condition): boolean {
  if (condition.k === "$tag") return false;
  if (otherKey(condition.v)) return condition.negate === true; // only one of the two fields may be empty
  const anyDay = { today: "2000-01-01" };
  return meetsConditions({ tags: [], data: [] }, { segments: [{ data: [condition] }] }, anyDay);
}

function inAllPlaces(condition: Condition, moved: Condition, moves: readonly Move[]): Condition[] {
  const keys = moves.map(({ from, to }) => followKey(new Map([[from, to]]), condition.k));
  const others = [...new Set([moved.k, ...keys])].filter((k) => k !== condition.k || moved.v !== condition.v);
  return [condition, ...others.map((k) => ({ ...moved, k }))];
}
