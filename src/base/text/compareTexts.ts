/** Sorts texts by the codes of their characters, whatever the user's language. */
export function compareTexts(a: string, b: string): number {
  if (a === b) return 0;
  return a < b ? -1 : 1;
}
