/*
 * Follows a link button along one of two ways, chosen by linkType. A data view is looked up by its
 * id and opened for this document; any other link searches for a document by key values and leaves
 * the panel for it. Both searches run through underMask, and an empty result ends in a message.
 */
import { html } from "../../../base/text/html";
import { DataViewInfo } from "../../../data/dataViews/DataViewInfo";
import { FormService } from "../../../data/documents/FormService";
import type { Component } from "../../../ui/Component";
import { UI } from "../../../ui/UI";
import { applyTpl } from "../applyTpl";
import type { OpenForm } from "../OpenForm";
import { underMask } from "../underMask";

/** Opens the document that a link button finds by the values of its own row, or a data view of this document. */
export async function openLink(form: OpenForm, link: Component): Promise<void> {
  if (form.mode === "design") return;
  form.takeTyped();
  if (link.get("linkType") === "dataview") await openDataViewLink(form, link);
  else await openFormLink(form, link);
}

async function openFormLink(form: OpenForm, link: Component): Promise<void> {
  const templateId = link.get("foreignKeyTemplateId") as string | undefined;
  // Each part between commas is filled in by itself. A part that lacks a value gives false,
  // becomes "" and is dropped; the remaining ones are enough for a search.
  const values = String(link.get("foreignKeyTpl") ?? "")
    .split(",")
    .map((text) => applyTpl(form, text.trim(), { requireAll: true, rowPath: link.keyPath }) || "")
    .filter(Boolean);
  if (!templateId || values.length === 0) {
    UI.ghostMsg("Input required fields first.");
    return;
  }

  const find = () => FormService.getFormsByPrimaryKey([{ templateId, values }]);
  const [found, another] = await underMask(form, undefined, find);
  if (another) UI.ghostMsg("Multiple linked documents found.");
  else if (!found?.formId) UI.ghostMsg("No linked documents found.");
  else await form.panel?.exit([{ type: "open", formId: found.formId }]);
}

async function openDataViewLink(form: OpenForm, link: Component): Promise<void> {
  const { formId, templateId, phantom } = form.document;
  const dataViewId = link.get("dataViewId") as string | undefined;
  // The data view is opened by formId, so a document that is still a phantom or has no id must be
  // submitted first.
  if (!dataViewId) UI.ghostMsg("Select linked DataView first.");
  else if (phantom || !formId || !templateId) UI.ghostMsg("Submit new form first.");
  else {
    const find = () => DataViewInfo.findFor({ templateIds: [templateId], dataViewIds: [dataViewId] });
    const [dataView] = await underMask(form, undefined, find);
    if (dataView) {
      const title = dataView.name ?? "";
      await form.panel?.open("vexo-dataview-grid", { title, dataView, formIds: [formId] });
    } else {
      // The name goes through html, so that "<b>" is shown as text and not taken as markup.
      UI.ghostMsg(html`Data view '${String(link.get("dataViewName") ?? "")}' not accessible`);
    }
  }
}
