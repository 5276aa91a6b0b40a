/**
 * Turns markup into trimmed lines of text; numbers become strings, other values an empty one.
 */
const entities: Record<string, string> = {
  amp: "&",
  lt: "<",
  gt: ">",
  quot: '"',
  "#39": "'",
  nbsp: "\u00a0",
};

/** Texts of templates may hold markup. */
export function plainText(text: unknown): string {
  if (typeof text === "number") return String(text);
  if (typeof text !== "string") return "";
  // Tags go before entities are decoded, so "&lt;b&gt;" ends as the visible text "<b>".
  return text
    .replace(/<(?:br|\/?(?:p|div|h\d|li|tr|table|ul|ol|hr))\b[^<>]*>/gi, "\n")
    .replace(/<\/?[a-z][^<>]*>/gi, "")
    .replace(/&(amp|lt|gt|quot|#39|nbsp);/g, (_, name: string) => entities[name])
    .replace(/\s*\n\s*/g, "\n")
    .trim();
}
