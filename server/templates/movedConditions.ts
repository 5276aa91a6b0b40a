import { replaceReferences } from "../../src/base/templates/translateKeys.ts";
import { Refusal } from "../base/Refusal.ts";
import type { Condition, Restrictor } from "../records/records.ts";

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
 * The filter of a role, rule or workflow with others in the place of each condition: with a group for each choice between
 * several. None stands twice, however often fields are moved to and fro.
 */
export function withOthers(
  { restrictor, name }: { restrictor?: Restrictor; name?: unknown },
  choicesFor: (condition: Condition) => Condition[][],
): Restrictor | undefined {
  if (!restrictor?.segments) return restrictor;
  const segments: { data: Condition[] }[] = [];
  let count = 0;
  for (const segment of restrictor.segments)
    for (const group of combinations(withoutRepeats(segment.data).map(choicesFor))) {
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

/** All groups that have one of the choices from each place. They may be endless, so they are made one by one. */
function* combinations([choices, ...others]: Condition[][][]): Generator<Condition[]> {
  if (!choices) return yield [];
  for (const choice of choices) for (const rest of combinations(others)) yield [...choice, ...rest];
}

function withoutRepeats<T>(items: readonly T[]): T[] {
  return [...new Map(items.map((item) => [JSON.stringify(item), item])).values()];
}

/** What concerns several templates may mean the same key in another one. */
export function isOnly(templateIds: string[] = [], templateId: string): boolean {
  return templateIds.length === 1 && templateIds[0] === templateId;
}
