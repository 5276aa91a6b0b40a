import { replaceReferences } from "../../src/base/templates/translateKeys.ts";
import type { Condition, Restrictor } from "../store/records.ts";

export type Follow = (key: string) => string;

/** The very same condition where it names nothing that has moved. */
export function movedCondition(condition: Condition, follow: Follow): Condition {
  const { k, v } = condition;
  // "{key}" is the value of another field.
  const value = typeof v === "string" && /^\{.+\}$/.test(v) ? replaceReferences(v, follow) : v;
  return follow(k) === k && value === v ? condition : { ...condition, k: follow(k), v: value };
}

/** The conditions with others in place of each group. None stands twice, however often fields are moved to and fro. */
export function withGroups(
  restrictor: Restrictor | undefined,
  change: (group: Condition[]) => Condition[][],
): Restrictor | undefined {
  if (!restrictor?.segments) return restrictor;
  const groups = restrictor.segments.flatMap(({ data }) => change(data)).map(withoutRepeats);
  return { ...restrictor, segments: withoutRepeats(groups.map((data) => ({ data }))) };
}

function withoutRepeats<T>(items: readonly T[]): T[] {
  return [...new Map(items.map((item) => [JSON.stringify(item), item])).values()];
}

/** What concerns several templates may mean the same key in another one. */
export function isOnly(templateIds: string[] = [], templateId: string): boolean {
  return templateIds.length === 1 && templateIds[0] === templateId;
}
