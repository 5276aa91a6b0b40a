/*
 * Fills in the label's text from the button's row, counts the pages and hands both to the print
 * dialog; when a value is missing or the count isn't a number, a message comes instead.
 */
import type { Component } from "../../../ui/Component";
import { UI } from "../../../ui/UI";
import { applyTpl } from "../applyTpl";
import { keyInRow } from "../keyInRow";
import type { OpenForm } from "../OpenForm";

/** Lets the user print labels with values of the button's own row. */
export async function onPrintLabel(form: OpenForm, button: Component): Promise<void> {
  const { mode, document, template, panel } = form;
  if (mode === "design") return;
  form.takeTyped();
  const contentTpl = button.get("contentTpl") as string | undefined;
  // null for a button without a text goes on to the dialog, false for a missing value does not.
  const labelContent = contentTpl
    ? applyTpl(form, contentTpl, { requireAll: true, rowPath: button.keyPath })
    : null;
  const pagesTotal = countPages(form, button);
  if (labelContent === false) UI.ghostMsg("Input required fields first.");
  else if (Number.isNaN(pagesTotal)) UI.ghostMsg("Invalid number of pages to print.");
  else {
    const origin = button.element;
    await panel?.open("printlabel-dialog", { form: document, template, labelContent, pagesTotal, origin });
  }
}

function countPages({ document }: OpenForm, button: Component): number {
  const key = button.get("pagesTotalKey") as string | undefined;
  if (!key) return 1;
  const value = document.getValue(keyInRow(button.keyPath, key));
  // Number(null) and Number("") are 0, so an empty count is turned into NaN for the caller to
  // refuse.
  return value === null || value === "" ? Number.NaN : Number(value);
}
