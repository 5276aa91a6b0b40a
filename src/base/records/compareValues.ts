import { isEmpty } from "../values/isEmpty";

/** Made for the first texts that are compared: browsers take their time for it, and a start needs none. */
let natural: Intl.Collator | undefined;

/** Numbers compare as numbers, texts by natural order, empty values come last. */
export function compareValues(a: unknown, b: unknown): number {
  const emptyA = isEmpty(a);
  const emptyB = isEmpty(b);
  if (emptyA || emptyB) return Number(emptyA) - Number(emptyB);
  if (typeof a === "string" && typeof b === "string") {
    natural ??= new Intl.Collator(undefined, { numeric: true });
    return natural.compare(a, b);
  }
  if ((a as number) < (b as number)) return -1;
  return (a as number) > (b as number) ? 1 : 0;
}
