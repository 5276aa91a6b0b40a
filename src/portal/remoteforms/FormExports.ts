import { nanoId } from "../../base/values/ids";
import { Request } from "../../core/requests/Request";
import { Account } from "../../core/session/Account";
import { Config } from "../../core/settings/Config";
import type { FormIO } from "../../data/remoteForms/FormIO";
import { FormsRemote } from "../../data/remoteForms/FormsRemote";
import { findTemplate } from "../../data/templates/findTemplate";
import { open } from "../../ui/screens";
import type { Inputs } from "../../ui/screens/directory";
import { UI } from "../../ui/UI";
import type { RemoteFormsController } from "./RemoteFormsController";

type ExportJob = Inputs<"downloads">["jobs"][number];
type EmailData = Parameters<Inputs<"email">["send"]>[0];

export interface ExcelTemplateChoice {
  templateId: string;
  excelTemplateName: string;
}

/** So many documents fit into one spreadsheet. */
export const MOST_IN_EXCEL = 1000;

/** Has the server make files of the ticked documents, to be fetched or sent by e-mail. */
export class FormExports {
  constructor(readonly browser: RemoteFormsController) {}

  /** Shows the exports, with these as new ones. Their window outlives the portal. */
  openDownloads(jobs: readonly ExportJob[] = []): void {
    Account.ensureLogin({ success: () => void open("downloads", { jobs }) });
  }

  getPdf(): void {
    this.#exportEach({ kind: "pdf", icon: "file-pdf", body: { language: Config.locale } });
  }

  getMediaFiles(): void {
    this.#exportEach({ kind: "file", icon: "file-image", body: {} });
  }

  /** The ticked documents; without any, all that the list stands for: those beside the search, or the search itself. */
  get meant(): { forms: readonly FormIO[]; formQuery?: object } {
    const { selected, search } = this.browser;
    const forms = selected.length ? selected : this.#beyondSearch;
    return forms.length ? { forms } : { forms, formQuery: search.getFormQuery() };
  }

  getExcel({ flat }: { flat: boolean }): void {
    const { forms, formQuery } = this.meant;
    if (forms.length > MOST_IN_EXCEL) {
      UI.ghostMsg("Select 1-1000 documents. Use Excel data connection for more documents.");
      return;
    }
    const count = forms.length || (this.isListed && Math.min(FormsRemote.total ?? 0, MOST_IN_EXCEL));
    const body = { formQuery, formIds: idsOf(forms), ...(flat && { flat }) };
    this.openDownloads([
      { kind: "xls", body, icon: "file-excel", description: count ? `${count}x Excel` : "Excel" },
    ]);
  }

  /** Whether the list shows what a spreadsheet holds for which none are ticked: not while another search is under way. */
  get isListed(): boolean {
    return this.#beyondSearch.length > 0 || this.browser.loader.showsSearch;
  }

  getExcelTemplateExport(choice: ExcelTemplateChoice): void {
    const forms = this.#selectedUpTo(100);
    if (!forms) return;
    const body = { formIds: idsOf(forms), ...choice };
    this.openDownloads([
      { kind: "excel/forms", body, icon: "file-excel", description: `${forms.length}x Excel` },
    ]);
  }

  async emailPdf(): Promise<void> {
    const forms = this.#selectedUpTo(10);
    if (!forms) return;
    const templates = [...new Set(forms.map(({ templateId }) => findTemplate(templateId)))];
    if (!templates.every((template) => template !== undefined)) return UI.ghostMsg("Template not available.");
    await this.browser.signedIn();
    const windowKey = nanoId();
    const isOne = forms.length === 1;
    await this.browser.open("email", {
      title: `Send ${forms.length} PDF${isOne ? "" : "s"}`,
      subject: isOne ? forms[0].title : "Vexo Pdf Reports",
      forms,
      templates,
      send: (email) => sendEmail(email, forms, windowKey),
    });
  }

  /** The documents that are shown in place of those of the search: related or linked ones. */
  get #beyondSearch(): readonly FormIO[] {
    const { tree, loader } = this.browser;
    if (tree.isShown) return tree.documents;
    return loader.showsLinked ? FormsRemote.records : [];
  }

  #exportEach({ body, ...job }: Omit<ExportJob, "description">): void {
    const jobs = this.#selectedUpTo(100)?.map(({ formId, title }) => ({
      ...job,
      body: { formIds: [formId], ...body },
      description: title,
    }));
    if (jobs) this.openDownloads(jobs);
  }

  /** The ticked documents. A notice says when there are none, or too many. */
  #selectedUpTo(most: number): readonly FormIO[] | undefined {
    const { selected } = this.browser;
    if (selected.length && selected.length <= most) return selected;
    UI.ghostMsg(`Select 1-${most} documents.`);
  }
}

/** In milliseconds: the server writes the prints first. */
const LONGEST_MAIL = 10 * 60_000;

/** The same mail from the same window goes out once, however often its answer is lost. */
async function sendEmail(
  { printRangePageIds: pages, ...email }: EmailData,
  forms: readonly FormIO[],
  windowKey: string,
): Promise<void> {
  const printRangePageIds = pages.length ? { [forms[0].templateId ?? ""]: pages } : {};
  const jsonData = { formIds: idsOf(forms), email, language: email.language, printRangePageIds };
  const once = `${windowKey} ${JSON.stringify(jsonData)}`;
  await Request.send("POST", { url: "export/emailpdf/", jsonData, once, timeout: LONGEST_MAIL });
}

function idsOf(forms: readonly FormIO[]): string[] {
  return forms.flatMap(({ formId }) => formId ?? []);
}
