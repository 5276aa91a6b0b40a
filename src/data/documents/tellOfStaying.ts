import { html } from "../../base/text/html";
import { UI } from "../../ui/UI";

/** Says at once which documents a new one couldn't replace: their user has to do something about them. */
export function tellOfStaying(lines: readonly string[]): void {
  if (lines.length) void UI.alert("Not Replaced", html`${lines}`);
}
