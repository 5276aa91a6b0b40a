import { html } from "../../../base/text/html";
import { UI } from "../../UI";

/** The cells of these texts are unchanged: nobody must take that for what was pasted. */
export function tellOfMisfits(texts: readonly string[]): void {
  const some = [...new Set(texts)].slice(0, 5).map((text) => `"${text}"`);
  if (some.length > 0)
    UI.ghostMsg(html`These don't fit their columns, and were not pasted: ${some.join(", ")}`);
}
