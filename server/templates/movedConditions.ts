import { replaceReferences } from "../../src/base/templates/translateKeys.ts";
import { Refusal } from "../http/Refusal.ts";
import type { Condition, Restrictor } from "../store/records.ts";

export type Follow = (key: string) => string;

/** Three times as many as anybody can send. All are looked at for each document. */
const MOST_CONDITIONS = 2000;

/** The very same condition where it names nothing that has moved. */
export function movedCondition(condition: Condition, follow: Follow): Condition {
  const { k, v } = condition;
  // "{key}" is the value of another field.
  const value = typeof v === "string" && /^\{.+\}$/.test(v) ? replaceReferences(v, follow) : v;
  return follow(k) === k && value === v ? condition : { ...condition, k: follow(k), v: value };
}

/**
 * The filter of a role, rule or workflow with other groups of conditions in place of each. None stands twice, however often
 * fields are moved to and fro.
 */
export function withGroups(
  { restrictor, name }: { restrictor?: Restrictor; name?: unknown },
  change: (group: Condition[]) => Iterable<Condition[]>,
): Restrictor | undefined {
  if (!restrictor?.segments) return restrictor;
  const segments: { data: Condition[] }[] = [];
  let count = 0;
  for (const segment of restrictor.segments)
    for (const group of change(withoutRepeats(segment.data))) {
      const data = withoutRepeats(group);
      segments.push({ data });
      count += data.length;
      if (count > MOST_CONDITIONS)
        throw new Refusal(
          400,
          `The filter of "${name ?? ""}" would get too long by this. Make it shorter first.`,
        );
    }
  return { ...restrictor, segments: withoutRepeats(segments) };
}

function withoutRepeats<T>(items: readonly T[]): T[] {
  return [...new Map(items.map((item) => [JSON.stringify(item), item])).values()];
}

/** What concerns several templates may mean the same key in another one. */
export function isOnly(templateIds: string[] = [], templateId: string): boolean {
  return templateIds.length === 1 && templateIds[0] === templateId;
}
