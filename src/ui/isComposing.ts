/**
 * Whether a key belongs to a word that is being composed, as in Japanese or Vietnamese. Safari ends the word before it reports
 * the Enter that has done so: the code tells.
 */
export function isComposing(event: KeyboardEvent): boolean {
  return event.isComposing || (event.key === "Enter" && event.keyCode === 229);
}
