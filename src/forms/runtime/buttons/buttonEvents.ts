/*
 * Maps each type of button to its handlers by event name; a handler gets the open form first, then
 * the component. Links, merges and labels read values through the button's keyPath, so the same
 * button in another row finds another document or prints another text. Their handlers stop in
 * design mode, check what they need, explain a gap with a ghost message, and last open a window or
 * leave the panel. Buttons for rows work otherwise: they are handed to their target once rendered.
 */
import { applyTpl } from "../../../base/calculation/applyTpl";
import { namesIn } from "../../../base/calculation/namesIn";
import { keyInRow } from "../../../base/calculation/rowsOfKeys";
import { withShownAgain } from "../../../base/entries/rowNames";
import { html } from "../../../base/text/html";
import { DataViewInfo } from "../../../data/dataViews/DataViewInfo";
import { FormService } from "../../../data/documents/FormService";
import type { NestedRows } from "../../../data/documents/getDataNested";
import { hiddenIn } from "../../../data/documents/hiddenIn";
import type { Component } from "../../../ui/Component";
import { UI } from "../../../ui/UI";
import type { ActionButton } from "../../controls/buttons/ActionButton";
import { DynamicPanel } from "../../controls/rows/DynamicPanel";
import { Table } from "../../controls/tables/Table";
import { createFromOptions } from "../../newDocuments/createFromOptions";
import { getNewFormOptions } from "../../newDocuments/getNewFormOptions";
import { destinationOf } from "../destinationOf";
import type { FormEvents } from "../events";
import type { OpenForm } from "../OpenForm";
import { underMask } from "../underMask";
import { paintShortcut, takeShortcut } from "./takeShortcut";

const rowButton = { afterrender: registerButton };

/**
 * Buttons that lead to other places of the form, to other documents or windows, and those for the rows of another
 * part. A button in the row of a table has that row's key path, as a button in any other row has.
 */
export const buttonEvents: FormEvents = {
  "vexo-formlink": { click: openLink },
  shortcut: {
    afterrender: (form, button: Component) => paintShortcut(form, button),
    click: (form, button: Component) => takeShortcut(form, button),
  },
  shortcutcol: {
    // The event brings the column before the button, while the shortcut functions take the button
    // first and the column as an extra.
    buttonrender: (form, column: Component, button: Component) => paintShortcut(form, button, column),
    buttonclick: (form, column: Component, button: Component) => takeShortcut(form, button, column),
  },
  mergeform: { mergeform: onMergeForm },
  invitepartner: {
    invitepartner(form) {
      if (form.mode !== "design") void form.panel?.open("vexo-invite-partner", {});
    },
  },
  printlabel: { printlabel: onPrintLabel },
  addbutton: rowButton,
  movebutton: rowButton,
  removebutton: rowButton,
  photobutton: rowButton,
};

/** Opens the document that a link button finds by the values of its own row, or a data view of this document. */
async function openLink(form: OpenForm, link: Component): Promise<void> {
  if (form.mode === "design") return;
  form.takeTyped();
  if (link.get("linkType") === "dataview") await openDataViewLink(form, link);
  else await openFormLink(form, link);
}

async function openFormLink(form: OpenForm, link: Component): Promise<void> {
  const templateId = link.get("foreignKeyTemplateId") as string | undefined;
  const keyTpl = String(link.get("foreignKeyTpl") ?? "");
  // The text is split before it is filled in, so a comma inside a value doesn't cut that value in
  // two. A part that lacks a value becomes "" and drops out: "{rows.no}, {name}" with "B" and no
  // name gives ["B"], and the search goes on with that.
  const values = keyTpl
    .split(",")
    .map(
      (text) => applyTpl(form, text.trim(), { requireAll: true, rowPath: link.keyPath, isKey: true }) || "",
    )
    .filter(Boolean);
  if (!templateId || values.length === 0) {
    askForFields(form, link, keyTpl);
    return;
  }

  const find = () => FormService.getFormsByPrimaryKey([{ templateId, values }]);
  // A second result is enough to refuse, as the link can't tell which document is meant.
  const [found, another] = await underMask(form, undefined, find);
  if (another) UI.ghostMsg("Multiple linked documents found.");
  else if (!found?.formId) UI.ghostMsg("No linked documents found.");
  else await form.panel?.exit([{ type: "open", formId: found.formId }]);
}

/** Names the fields whose values a button's text still lacks. */
function askForFields(form: OpenForm, button: Component, tpl = ""): void {
  const rowPath = button.keyPath;
  // Tries each name alone in the button's row, because the whole text only tells that something is
  // missing. A name without a field or a label adds nothing to the list.
  const labels = namesIn(tpl)
    .filter((name) => !applyTpl(form, `{${name}}`, { requireAll: true, rowPath }))
    .flatMap((name) => form.fields.getField(keyInRow(rowPath, name))?.get("fieldLabel") ?? []);
  // The result of html goes into a plain string below, so its line breaks stay markup.
  const named = labels.length > 0 ? html`<br><br>"${labels.join('", "')}"` : "";
  UI.ghostMsg(`Input required fields first.${named}`);
}

async function openDataViewLink(form: OpenForm, link: Component): Promise<void> {
  const { formId, templateId, phantom } = form.document;
  const dataViewId = link.get("dataViewId") as string | undefined;
  if (!dataViewId) UI.ghostMsg("Select linked DataView first.");
  else if (phantom || !formId || !templateId) UI.ghostMsg("Submit new form first.");
  else {
    const find = () => DataViewInfo.findFor({ templateIds: [templateId], dataViewIds: [dataViewId] });
    const [dataView] = await underMask(form, undefined, find);
    if (dataView) {
      const title = dataView.name ?? "";
      await form.panel?.open("vexo-dataview-grid", { title, dataView, formIds: [formId] });
    } else {
      UI.ghostMsg(html`Data view '${String(link.get("dataViewName") ?? "")}' not accessible`);
    }
  }
}

/** Makes new documents from this one: one from the button's own row, or one from each row that the user picks. */
async function onMergeForm(form: OpenForm, button: Component): Promise<void> {
  const { mode, document, template, panel } = form;
  if (mode === "design" || !panel) return;
  if (panel.isOldVersion) {
    UI.ghostMsg("New documents are made of the latest version only.");
    return;
  }
  const tableKey = button.get("batchPluckKey") as string | undefined;
  const rows = tableKey ? shownRows(form, tableKey) : [];
  // A hidden row leaves undefined in its place, so the length alone wouldn't show that there is
  // nothing to pick.
  if (tableKey && !rows.some(Boolean)) {
    UI.ghostMsg("No rows found to select.");
    return;
  }

  const { formId, templateId } = document;
  const rowNames = withShownAgain(document.rowNames, template.repeaters);
  // An empty key path has to become undefined as well, hence || and not ??.
  const pluckKey = tableKey || button.keyPath || undefined;
  const forms = [{ formId, templateId }];
  const options = await getNewFormOptions(panel, { forms, pluckKey, animateTarget: button.element });
  if (!options) return;
  // A button in a row plucks that one row, a button outside of rows passes null. The result goes
  // to openMerged, while the batch below leaves the panel through exit.
  if (!tableKey) {
    const result = await createFromOptions(panel, {
      ...options,
      rowNames,
      plucks: button.keyPath ? [button.keyPath] : null,
    });
    if (result) panel.openMerged(result);
    return;
  }

  // Hidden fields are left out of what the dialog shows; createFromOptions still gets the full
  // fieldMappings with the other options.
  const isHidden = hiddenIn(document, template);
  const shown = Object.entries(options.fieldMappings ?? {}).filter(([key]) => !isHidden(key));
  const plucks = await panel.open("vexo-pluckmerge-dialog", {
    fieldMappings: Object.fromEntries(shown),
    pluckKey: tableKey,
    records: rows,
    template,
  });
  // No answer from the dialog or an empty choice ends here, without a new document.
  const mergeResult = plucks?.length
    ? await createFromOptions(panel, { ...options, rowNames, plucks })
    : undefined;
  if (mergeResult) await panel.exit([{ type: "newForm", mergeResult }]);
}

/** The rows of a part that hold data, without those that a rule hides in a table. */
function shownRows({ document, fields }: OpenForm, key: string): NestedRows {
  const table = fields.getField(key);
  const rows = document.getDataNested(key);
  if (!(table instanceof Table)) return rows;
  const { records } = table.source;
  // Rows and records are matched by their place, and a hidden row becomes undefined rather than
  // being removed: with "Scrap" hidden, the rows are [undefined, { article: "Shirt" }]. A row
  // without a record stays.
  return rows.map((row, place) => (records[place] && table.rules.hides(records[place]) ? undefined : row));
}

/** Lets the user print labels with values of the button's own row. */
async function onPrintLabel(form: OpenForm, button: Component): Promise<void> {
  const { mode, document, template, panel } = form;
  if (mode === "design") return;
  form.takeTyped();
  const contentTpl = button.get("contentTpl") as string | undefined;
  // null means that the button has no text for the label, which is no reason to stop; false means
  // that a value is missing.
  const labelContent = contentTpl
    ? applyTpl(form, contentTpl, { requireAll: true, rowPath: button.keyPath })
    : null;
  const pagesTotal = countPages(form, button);
  if (labelContent === false) askForFields(form, button, contentTpl);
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
  // Number would turn null and "" into 0, and the caller stops only at NaN. "3" gives 3, and a
  // text that isn't a number gives NaN by itself.
  return value === null || value === "" ? Number.NaN : Number(value);
}

/** Hands a button to the repeated part or the table, in the button's own row, whose rows it is for. */
function registerButton(form: OpenForm, button: ActionButton): void {
  // With another kind of target, or none, the button isn't registered anywhere.
  const target = destinationOf(form, button);
  if (target instanceof DynamicPanel || target instanceof Table) target.registerButton(button);
}
