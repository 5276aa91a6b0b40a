/*
 * Takes one of two ways, chosen by batchPluckKey. Without it, one document is made from the
 * button's row and handed to openMerged; with it, the user picks rows in a dialog and the panel is
 * left for the result. Both ways need the options first and end silently when none come back.
 */
import type { Component } from "../../../ui/Component";
import { UI } from "../../../ui/UI";
import { createFromOptions } from "../../newDocuments/createFromOptions";
import { getNewFormOptions } from "../../newDocuments/getNewFormOptions";
import type { OpenForm } from "../OpenForm";

/** Makes new documents from this one: one from the button's own row, or one from each row that the user picks. */
export async function onMergeForm(form: OpenForm, button: Component): Promise<void> {
  const { mode, document, template, panel } = form;
  if (mode === "design" || !panel) return;
  const tableKey = button.get("batchPluckKey") as string | undefined;
  const rows = tableKey ? document.getDataNested(tableKey) : [];
  if (tableKey && rows.length === 0) {
    UI.ghostMsg("No rows found to select.");
    return;
  }

  const { formId, templateId } = document;
  const pluckKey = tableKey || button.keyPath || undefined;
  const forms = [{ formId, templateId }];
  const options = await getNewFormOptions(panel, { forms, pluckKey, animateTarget: button.element });
  if (!options) return;
  if (!tableKey) {
    // null stands for a button outside of rows, which has no row to pluck.
    const result = await createFromOptions({ ...options, plucks: button.keyPath ? [button.keyPath] : null });
    if (result) panel.openMerged(result);
    return;
  }

  const { fieldMappings } = options;
  const plucks = await panel.open("vexo-pluckmerge-dialog", {
    fieldMappings,
    pluckKey: tableKey,
    records: rows,
    template,
  });
  // No answer or an empty choice makes nothing and leaves the panel as it is.
  const mergeResult = plucks?.length ? await createFromOptions({ ...options, plucks }) : undefined;
  if (mergeResult) await panel.exit([{ type: "newForm", mergeResult }]);
}
