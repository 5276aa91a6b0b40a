import { counted } from "../../../base/text/counted";
import { html } from "../../../base/text/html";
import { notice } from "../../boxes/notice";
import { UI } from "../../UI";

const MOST_NAMED = 5;

/**
 * Names what the last paste has left out, so that nobody takes the cells for what was pasted.
 * @param end when the place that was pasted to is gone
 */
export function tellOfMisfits(
  texts: readonly string[],
  end: AbortSignal | undefined,
  beyond = { rows: 0, columns: 0 },
): void {
  const [some, others] = [texts.slice(0, MOST_NAMED), texts.length - MOST_NAMED];
  const names = some.map((text) => `"${text}"`).concat(others > 0 ? `and ${others} more` : []);
  const rest = [
    beyond.rows > 0 && counted(beyond.rows, "row"),
    beyond.columns > 0 && counted(beyond.columns, "column"),
  ].filter(Boolean);
  const notes = [
    rest.length > 0 && `There was no room for ${rest.join(" and ")} of what was pasted.`,
    some.length > 0 && `These don't fit, and left their cells empty: ${names.join(", ")}`,
  ].filter(Boolean);
  notice.dropKept();
  if (notes.length === 0) return;
  UI.keptMsg(html`${notes}`);
  end?.addEventListener("abort", () => notice.dropKept(), { once: true });
}
