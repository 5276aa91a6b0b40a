import { counted } from "../../../base/text/counted";
import { html } from "../../../base/text/html";
import { UI } from "../../UI";

const MOST_NAMED = 5;

/**
 * Names what a paste has left out, so that nobody takes the cells for what was pasted.
 * @param decimals what could also have been thousands
 */
export function tellOfMisfits(
  texts: readonly string[],
  beyond = { rows: 0, columns: 0 },
  decimals: readonly string[] = [],
): void {
  const rest = [
    beyond.rows > 0 && counted(beyond.rows, "row"),
    beyond.columns > 0 && counted(beyond.columns, "column"),
  ].filter(Boolean);
  const notes = [
    rest.length > 0 && `There was no room for ${rest.join(" and ")} of what was pasted.`,
    texts.length > 0 && `These don't fit, and left their cells empty: ${namesOf(texts)}`,
    decimals.length > 0 && `These were taken as decimals, not as thousands: ${namesOf(decimals)}`,
  ].filter(Boolean);
  if (notes.length > 0) UI.ghostMsg(html`${notes}`);
}

function namesOf(texts: readonly string[]): string {
  const others = texts.length - MOST_NAMED;
  const names = texts.slice(0, MOST_NAMED).map((text) => `"${text}"`);
  return names.concat(others > 0 ? `and ${others} more` : []).join(", ");
}
