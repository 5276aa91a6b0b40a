/**
 * Whether a key belongs to a word that is being composed, as in Japanese or Vietnamese. Safari ends the word before it reports
 * the Enter that has done so: the code tells.
 */
export function isComposing(event: KeyboardEvent): boolean {
  const isTaken = event.keyCode === 229;
  // On a busy machine, the browser reports a Tab that has ended the word as a part of it: left alone, it would leave a table.
  if (event.key === "Tab") return isTaken;
  return event.isComposing || (event.key === "Enter" && isTaken);
}
