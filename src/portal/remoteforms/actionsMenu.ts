/*
 * Builds the bottom bar's entries from what the controller holds at the moment of the call: the
 * ticked documents, the current list and the set that the exports are meant for. Entries hand
 * their work to the controller's actions and exports, or open a submenu. The Excel templates alone
 * come from the server here, and are fetched only when their menu asks for them.
 */
import { Request } from "../../core/requests/Request";
import { Account } from "../../core/session/Account";
import type { AbstractForm } from "../../data/documents/AbstractForm";
import { tagMenu } from "../../forms/tags/tagMenu";
import { phoneShell } from "../../platform/phoneShell";
import type { MenuEntries, MenuEntry } from "../../ui/menus/MenuEntry";
import { viewsEntry, watchEntry } from "./contextMenu";
import { type ExcelTemplateChoice, MOST_IN_EXCEL } from "./FormExports";
import type { RemoteFormsController } from "./RemoteFormsController";

/** A spreadsheet that the server fills with documents. */
interface ExcelTemplate {
  fileName: string;
  fileNameWithoutExtension: string;
  category: string;
}

/** The menu of the bottom bar: what can be done with the ticked documents. */
export function actionsMenu(browser: RemoteFormsController): MenuEntry[] {
  // `selected` is the selection of this moment, which most entries keep, while Tags reads
  // `browser.selected` again when its menu calls for it.
  const { actions, selected, current } = browser;
  const disabled = !selected.length;
  // Views takes the set meant for export and its query instead of `selected`, so it isn't greyed
  // by `disabled`.
  const { forms, formQuery } = actions.exports.meant;
  return [
    { text: "Work Offline", glyph: "cloud-arrow-down", disabled, run: () => actions.downloadForms(selected) },
    {
      text: "Tags",
      glyph: "tags",
      disabled: !current.singleTemplateSelected,
      menu: tagMenu(() => browser.selected),
    },
    watchEntry(selected, browser),
    {
      text: "Manage Access",
      glyph: "users",
      disabled,
      run: () => actions.manageAccess(),
    },
    "-",
    {
      text: "Share to Partners",
      glyph: "share",
      hidden: !actions.isValidForBatchSharing,
      run: () => actions.showBatchSharing(),
    },
    "-",
    viewsEntry(forms, browser, formQuery),
    {
      text: "Export",
      glyph: "download",
      hidden: Boolean(phoneShell()),
      menu: exportMenu(browser),
    },
    {
      text: "Email Pdf",
      glyph: "envelope",
      disabled,
      run: () => actions.exports.emailPdf(),
    },
    "-",
    { text: "Delete Selected", glyph: "trash", disabled, run: () => actions.onRemoveForms() },
  ];
}

function exportMenu(browser: RemoteFormsController): MenuEntry[] {
  const { selected, total = 0 } = browser;
  const { exports } = browser.actions;
  const disabled = !selected.length;
  // With nothing ticked, the Excel entries of a listed set say how much they cover: a total of 40
  // adds " (40 documents)" unless that exceeds MOST_IN_EXCEL, in which case the text names that
  // limit as the last documents. Ticked documents add nothing.
  const extent =
    disabled && exports.isListed
      ? ` (${total > MOST_IN_EXCEL ? `last ${MOST_IN_EXCEL}` : total} documents)`
      : "";
  // Unlike Pdf and Photos, these work without ticks as long as the total isn't zero.
  const excel = (text: string, flat: boolean): MenuEntry => ({
    text: text + extent,
    glyph: "file-excel",
    disabled: disabled && !total,
    run: () => exports.getExcel({ flat }),
  });
  return [
    { text: "Pdf", glyph: "file-pdf", disabled, run: () => exports.getPdf() },
    { text: "Photos", glyph: "file-image", disabled, run: () => exports.getMediaFiles() },
    excel("Excel Top Level", true),
    excel("Excel Deep", false),
    {
      text: "Excel Templates",
      glyph: "file-excel",
      disabled,
      hidden: !browser.inherited("enableExcelTemplates"),
      menuAlign: "tr-tl?",
      menu: excelTemplatesMenu(selected, (choice) => exports.getExcelTemplateExport(choice)),
    },
    { text: "Show Exports", glyph: "list-check", run: () => exports.openDownloads() },
  ];
}

/** The menu of the spreadsheets that the server can fill with these documents. */
function excelTemplatesMenu(
  forms: readonly AbstractForm[],
  choose: (choice: ExcelTemplateChoice) => unknown,
): MenuEntries {
  const templateId = forms[0]?.templateId ?? "";
  // One document of another template is enough to end here, before any request.
  if (forms.some((form) => form.templateId !== templateId))
    return [{ text: "(Please select one template only)", disabled: true }];
  // Being a function, the menu costs no request until it is called.
  return async () => {
    await Account.ensureLogin();
    const listed = await Request.get<ExcelTemplate[]>(
      `export/excel/templates/${encodeURIComponent(templateId)}`,
    );
    const entries = listed
      .filter(({ category }) => category === "forms")
      .map(({ fileName = "", fileNameWithoutExtension }) => ({
        text: fileNameWithoutExtension,
        // The label lacks the extension, but the choice carries the full file name.
        run: () => choose({ templateId, excelTemplateName: fileName }),
      }));
    return entries.length ? entries : [{ text: "(No matching template)", disabled: true }];
  };
}
