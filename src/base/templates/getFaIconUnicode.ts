/** The code point of a template group's glyph: "f275" for "1|f275|Factories". Nothing for a group without one. */
export function getFaIconUnicode(group: string | null | undefined): string | undefined {
  const parts = (group ?? "").replace(/^\d+\|/, "").split("|");
  return parts.length === 2 ? parts[0] : undefined;
}
