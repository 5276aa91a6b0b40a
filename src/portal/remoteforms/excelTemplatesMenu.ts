/*
 * Offers the server's spreadsheets for one template as menu entries. The documents must share that
 * template, or a greyed entry asks for a single one. Otherwise the caller gets a function that
 * makes sure of the login, fetches the list and turns it into entries, which pass their choice to
 * `choose`.
 */
import { Request } from "../../core/requests/Request";
import { Account } from "../../core/session/Account";
import type { AbstractForm } from "../../data/documents/AbstractForm";
import type { ExcelTemplate } from "../../data/exports/ExcelTemplate";
import type { MenuEntries } from "../../ui/menus/MenuEntry";

export interface ExcelTemplateChoice {
  templateId: string;
  excelTemplateName: string;
}

type Listed = Required<Pick<ExcelTemplate, "fileName" | "fileNameWithoutExtension" | "category">>;

/** The menu of the spreadsheets that the server can fill with these documents. */
export function excelTemplatesMenu(
  forms: readonly AbstractForm[],
  choose: (choice: ExcelTemplateChoice) => unknown,
): MenuEntries {
  const templateId = forms[0]?.templateId ?? "";
  if (forms.some((form) => form.templateId !== templateId))
    return [{ text: "(Please select one template only)", disabled: true }];
  return async () => {
    await Account.ensureLogin();
    const listed = await Request.get<Listed[]>(`export/excel/templates/${encodeURIComponent(templateId)}`);
    // Other categories are dropped here, so a list that isn't empty can still end in "(No matching
    // template)".
    const entries = listed
      .filter(({ category }) => category === "forms")
      .map(({ fileName = "", fileNameWithoutExtension }) => ({
        text: fileNameWithoutExtension,
        run: () => choose({ templateId, excelTemplateName: fileName }),
      }));
    return entries.length ? entries : [{ text: "(No matching template)", disabled: true }];
  };
}
