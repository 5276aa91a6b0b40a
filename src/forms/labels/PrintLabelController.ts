/*
 * Holds the state of the label window and takes a job from the typed pages to the printer. The
 * shared list of printers is loaded on construction and its first row selected. Edit mode unlocks
 * the grid and keeps an empty row at its end; leaving it drops blank rows, saves and selects
 * again. Printing checks the number of labels, makes sure of the document's id, sends the markup
 * and closes the window on success.
 */
import { computed, observable, runInAction } from "mobx";
import { html } from "../../base/text/html";
import type { Form } from "../../data/documents/Form";
import { FormService } from "../../data/documents/FormService";
import type { Template } from "../../data/templates/Template";
import { PrinterError, type PrinterProblem, sendLabels } from "../../platform/sendLabels";
import { RowSelection } from "../../ui/grid/selection/RowSelection";
import { type AnyController, ViewController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { labelJob } from "./labelJob";
import { Printer } from "./Printer";
import { Printers } from "./Printers";
import { MOST_LABELS, pagesToPrint } from "./pagesToPrint";
import { printerGrid } from "./printerGrid";

export const MOST_COPIES = 50;

const problemTexts: Readonly<Record<PrinterProblem, string>> = {
  coverOpen: "Cover open",
  offline: "Printer offline",
  compulsionSwitchClosed: "CompulsionSwitchClose",
  etbCommandExecuted: "EtbCommandExecute",
  highTemperatureStop: "HighTemperatureStop",
  nonRecoverableError: "NonRecoverableError",
  autoCutterError: "AutoCutterError",
  blackMarkError: "BlackMarkError",
  paperEnd: "Paper end",
  paperNearEnd: "Paper near end",
};

export interface PrintLabelInputs {
  form: Form;
  template: Template;
  /** Lines of text; null for none. */
  labelContent: string | null;
  pagesTotal: number;
  /** What the window grows out of. */
  origin?: Element;
}

/** Prints labels that lead to a document, and keeps the list of printers. */
export class PrintLabelController extends ViewController<PrintLabelInputs> {
  /** Such as "1-3,5"; empty for all. */
  @observable accessor pages = "";
  /**
   * Null when the field is empty, which counts as one copy.
   */
  @observable accessor copies: number | null = 1;
  /** The list of printers is being edited. */
  @observable accessor editMode = false;
  readonly selection = new RowSelection<Printer>();
  /**
   * Needs the selection above, so the order of these fields matters. The arrow function looks up
   * remove when it is pressed, as that field is not yet set here.
   */
  readonly grid = printerGrid(this.selection, (printer) => this.remove(printer));

  constructor(inputs: PrintLabelInputs, parent?: AnyController) {
    super(inputs, parent);
    this.grid.events.on("edit", () => this.#offerRow(), this.ended);
    void Printers.load().then(() => this.#selectFirst());
  }

  /**
   * An unfinished edit, a running job, copies outside 1 to 50 or a missing selection each rule out
   * printing.
   */
  @computed get canPrint(): boolean {
    const { copies, editMode, isBusy, selection } = this;
    const hasCopies = copies === null || (copies >= 1 && copies <= MOST_COPIES);
    return hasCopies && !editMode && !isBusy && selection.record !== undefined;
  }

  toggleEdit = async (): Promise<void> => {
    if (!this.editMode) {
      this.#setEditMode(true);
      this.#offerRow();
      return;
    }
    // An open cell whose input cannot be accepted is given up, so that it does not hold the list
    // in edit mode.
    if (!this.grid.editing.complete()) this.grid.editing.cancel();
    // A row with just a name or just an address keeps edit mode on; wholly blank rows do not
    // count.
    if (Printers.records.some((printer) => !printer.isBlank && !printer.isComplete)) {
      UI.ghostMsg("Printer name and address required.");
      return;
    }
    // Has to happen before saveAll, or the empty row would be stored with the others.
    Printers.remove(Printers.records.filter((printer) => printer.isBlank));
    this.#setEditMode(false);
    await Printers.saveAll();
    this.#selectFirst();
  };

  remove = async (printer: Printer): Promise<void> => {
    this.selection.select(printer);
    const question = html`Do you want to delete "${printer.name}"?`;
    if (!(await UI.confirmWarning("Confirm Delete Printer", question))) return;
    await Printers.erase(printer);
    // The erased row may have been the last one, which would leave nothing to type into.
    if (this.editMode) this.#offerRow();
  };

  print = async (): Promise<void> => {
    const printer = this.selection.record;
    if (!printer || !this.canPrint) return;
    const { pages, copies, inputs } = this;
    // A huge range is cut to 10001 pages by pagesToPrint, so "1-999999" still exceeds the limit of
    // 10000 and is refused rather than printed in part.
    if (pagesToPrint(pages, inputs.pagesTotal).length * (copies ?? 1) > MOST_LABELS) {
      UI.ghostMsg(`At most ${MOST_LABELS} labels can be printed at once. Name some of the pages.`);
      return;
    }
    await this.attempt(() => this.#send(printer.url ?? ""), "Printing...");
  };

  async #send(address: string): Promise<void> {
    try {
      // Comes before #createJob, which reads the form's id for the link in the code.
      await FormService.ensureServerFormId(this.inputs.form);
      const { isPrinted, problems } = await sendLabels(address, this.#createJob());
      UI.ghostMsg(isPrinted ? "Printed." : printerMessage(problems));
      if (isPrinted) await this.close();
    } catch (error) {
      // Other errors are left to attempt(), which runs this method.
      if (!(error instanceof PrinterError)) throw error;
      // The message can be the printer's own words, so html escapes it before it is shown as
      // markup.
      UI.ghostMsg(html`${error.message || "Cannot connect to printer."}`);
    }
  }

  #createJob(): string {
    const { form, labelContent, pagesTotal } = this.inputs;
    const link = FormService.getFormLinkUrl(form.formId ?? "");
    return labelJob({
      content: labelContent,
      link,
      pagesTotal,
      pages: this.pages,
      copies: this.copies ?? 1,
    });
  }

  /** There is always an empty row to go on with. */
  #offerRow(): void {
    // A last row that is blank or half filled is enough to go on with, so repeated calls add no
    // second empty row.
    const last = Printers.records.at(-1);
    if (!last || last.isComplete) Printers.add(new Printer());
  }

  #selectFirst(): void {
    const [first] = Printers.records;
    // Leaves an existing choice alone.
    if (first && !this.selection.record) this.selection.select(first);
  }

  #setEditMode(isOn: boolean): void {
    // One action for all three changes, so observers do not see edit mode on while the grid is
    // still read-only.
    runInAction(() => {
      this.editMode = isOn;
      this.grid.readOnly = !isOn;
      this.grid.columns.find("delete")?.change({ hidden: !isOn });
    });
  }
}

/** What keeps a printer from printing, as markup. */
function printerMessage(problems: readonly PrinterProblem[]): string {
  // With both paper problems reported, just "Paper end" is told, as the milder one adds nothing.
  const told = problems.filter((problem) => problem !== "paperNearEnd" || !problems.includes("paperEnd"));
  if (told.length === 0) return "The label was not printed.";
  return told.map((problem) => `${problemTexts[problem]}<br>`).join("");
}
