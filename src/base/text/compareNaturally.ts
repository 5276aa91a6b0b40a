const collator = new Intl.Collator("en", { numeric: true, sensitivity: "base" });

/** The order in which people expect texts: "a2" comes before "a10", "b" and "B" are the same. */
export function compareNaturally(a: unknown, b: unknown): number {
  return collator.compare(String(a), String(b));
}
