import type { Field } from "./fields";

type Options<T> = Partial<Pick<Field<T>, "read" | "write" | "readOnly" | "from" | "checks">>;

/**
 * A list whose order means nothing: setting the same elements in another order is no change.
 * Without an initial list it is absent until set.
 */
export function array<T>(initial: () => T[], options?: Options<T[]>): Field<T[]>;
export function array<T>(
  initial?: undefined,
  options?: Options<T[] | null | undefined>,
): Field<T[] | null | undefined>;
export function array(initial?: () => unknown[], options: object = {}): object {
  return { initial: initial ?? (() => undefined), optional: !initial, equal: sameElements, ...options };
}

/** Each element has to occur as often in one list as in the other. */
function sameElements(a: unknown, b: unknown): boolean {
  if (!Array.isArray(a) || !Array.isArray(b)) return Array.isArray(a) === Array.isArray(b);
  if (a.length !== b.length) return false;
  const counts = new Map<unknown, number>();
  for (const element of a) counts.set(element, (counts.get(element) ?? 0) + 1);
  return b.every((element) => {
    const left = counts.get(element) ?? 0;
    counts.set(element, left - 1);
    return left > 0;
  });
}
