/*
 * Keeps the list of report files and carries out uploads, replacements, deletions and downloads.
 * Files are checked for extension and size before they are sent, and new uploads also for a name
 * that is already listed. Requests run inside `attempt`, whose result tells the caller whether
 * they went through. Stored files are marked as fresh, and `onResourceChange` tells the opener
 * that its own data may be out of date.
 */
import { reportFailure } from "../../base/events/reportFailure";
import { Collection } from "../../base/records/Collection";
import { html } from "../../base/text/html";
import { FilesModel } from "../../data/reports/FilesModel";
import { Insights } from "../../data/reports/Insights";
import { actionColumn } from "../../ui/grid/columns/kinds/actionColumn";
import { textColumn } from "../../ui/grid/columns/kinds/textColumn";
import { GridModel } from "../../ui/grid/GridModel";
import type { MenuEntry } from "../../ui/menus/MenuEntry";
import { saveFile } from "../../ui/saveFile";
import { type AnyController, ViewController } from "../../ui/screens";
import { UI } from "../../ui/UI";

export interface FilesInputs {
  /** What the window grows out of. */
  origin?: Element;
  /** Called after every upload, replacement and deletion. */
  onResourceChange(): void;
}

/**
 * Compared with case, so `a.PBIX` is refused. The file dialogs use it as their filter too.
 */
export const EXTENSION = ".pbix";
/**
 * A file of exactly 1,073,741,824 bytes still passes; one byte more is refused.
 */
const MOST_BYTES = 1024 ** 3;
const NOT_READY = "This can happen if the workspace is not ready.<br>Please try again in 10 minutes.";

/** The files that the company's reports are made of. */
export class FilesController extends ViewController<FilesInputs> {
  readonly files = new Collection(FilesModel, {
    storage: FilesModel.storage(),
    sort: [{ by: "fileName" }],
  });
  readonly grid = new GridModel<FilesModel>({
    source: this.files,
    emptyText: "No files. Drop some here.",
    columnLines: true,
    columns: [
      textColumn({ text: "Name", dataIndex: "fileName", flex: 1, render: (_, file) => drawName(file) }),
      actionColumn([{ glyph: "ellipsis", label: "File menu", menu: (file) => this.#menu(file) }]),
    ],
  });

  constructor(inputs: FilesInputs, parent?: AnyController) {
    super(inputs, parent);
    void this.#load();
  }

  /**
   * An arrow function, because the window takes it off the controller and passes it on by itself.
   */
  upload = async (chosen: File[]) => {
    // The disabled button doesn't stop a drop on the window, so files that arrive while the screen
    // is busy are ignored here.
    if (this.isBusy || !canUpload(chosen, this.files.records)) return;
    await this.attempt(async () => {
      // After a failed request some files may be stored all the same, so the list is searched for
      // them before the error goes on to `attempt`. If that search fails too, its error is only
      // reported and the first one is still thrown.
      const stored = await Insights.getUploadPbixFile(formOf("files", chosen)).catch(async (error) => {
        await this.#lookForArrivals().catch(reportFailure);
        throw error;
      });
      // With two files sent and one returned, the alert opens and the one is still listed. The
      // alert isn't awaited, so the list doesn't wait for the user.
      if (stored.length < chosen.length) void UI.alert("Upload Error", NOT_READY);
      this.#addFresh(stored);
    }, "Uploading...");
  };

  async replace(file: FilesModel, [chosen]: File[]): Promise<void> {
    const { fileName = "" } = file;
    // The listed names are left out of the check, because a file of the same name is welcome here.
    if (!chosen || !canUpload([chosen], [])) return;
    const question = html`Do you want to replace content of "${fileName}"<br> with the content of "${chosen.name}"?`;
    // The same name needs no question; the upload starts directly.
    if (chosen.name !== fileName && !(await UI.confirm("Confirm Replace", question))) return;
    await this.attempt(async () => {
      const stored = await Insights.getReplacePbixFile(fileName, formOf("file", [chosen]));
      UI.ghostMsg(html`File "${fileName}" is replaced.`);
      // The listed record takes over the answer, instead of a second one being added for the same
      // file.
      file.load({ ...stored, isFresh: true });
      this.inputs.onResourceChange();
    }, "Uploading...");
  }

  async delete(file: FilesModel): Promise<void> {
    const question = html`Deleting "${file.fileName}" may break your Insights setup.<br>Are you sure you want to proceed?`;
    if (!(await UI.confirmWarning("Delete File?", question))) return;
    // The opener hears of the deletion only if it went through.
    if (await this.attempt(() => this.files.erase(file))) this.inputs.onResourceChange();
  }

  async download({ fileName = "", fileId = "" }: FilesModel): Promise<void> {
    await this.attempt(async () => saveFile((await Insights.getDownloadPbixFile(fileName, fileId)).url));
  }

  async #load(): Promise<void> {
    if (await this.attempt(() => this.files.load())) return;
    // Without a list there is nothing to work on, so the screen ends first and the alert follows
    // on its own.
    this.end();
    await UI.alert("Loading Error", NOT_READY);
  }

  /** A line that breaks during an upload leaves some files stored, or all of them. */
  async #lookForArrivals(): Promise<void> {
    // Reads the storage directly instead of loading `files` again, so that unlisted files can be
    // told apart and marked as new.
    const { data } = await FilesModel.storage().read({ silent: true });
    this.#addFresh(data.filter(({ fileId }) => !this.files.find(String(fileId))));
  }

  #addFresh(stored: readonly object[]): void {
    // If nothing arrived, the opener isn't told of a change.
    if (!stored.length) return;
    this.files.loadData(
      stored.map((file) => ({ ...file, isFresh: true })),
      { add: true },
    );
    this.inputs.onResourceChange();
  }

  #menu(file: FilesModel): MenuEntry[] {
    return [
      { text: "Download", glyph: "download", run: () => this.download(file) },
      {
        text: "Replace",
        glyph: "upload",
        files: { accept: EXTENSION, pick: (chosen) => this.replace(file, chosen) },
      },
      { text: "Delete", glyph: "trash-can", run: () => this.delete(file) },
    ];
  }
}

/** Whether all the chosen files may be sent. If not, the user is told why. */
function canUpload(chosen: File[], listed: readonly FilesModel[]): boolean {
  const refusal = refusalOf(chosen, listed);
  if (refusal) UI.ghostMsg(refusal);
  // An empty choice is refused without a message.
  return chosen.length > 0 && !refusal;
}

/**
 * Gives the first reason that applies, in the order extension, size, name. One unfit file is
 * enough to refuse them all.
 */
function refusalOf(chosen: File[], listed: readonly FilesModel[]): string | undefined {
  if (chosen.some(({ name }) => !name.endsWith(EXTENSION))) return "Only .pbix files are supported.";
  if (chosen.some(({ size }) => size > MOST_BYTES))
    return "File size is too large. Only 1 GB is currently supported.";
  const known = chosen.find(({ name }) => listed.some(({ fileName }) => fileName === name));
  // Through `html` a name such as `<b>Sales.pbix` is shown as plain text. If no name matches, the
  // result is undefined, which means no refusal.
  return known && html`File "${known.name}" exists already.`;
}

/**
 * All files share one part name: `files` for an upload, `file` for a replacement.
 */
function formOf(part: string, files: File[]): FormData {
  const form = new FormData();
  for (const file of files) form.append(part, file);
  return form;
}

function drawName({ fileName, isFresh }: FilesModel) {
  return (
    <>
      {fileName} {isFresh && <i className="grid-blank">(new)</i>}
    </>
  );
}
