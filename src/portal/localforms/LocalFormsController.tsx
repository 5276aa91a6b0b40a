/*
 * Keeps the list of the documents on this device and carries out what its menus and buttons ask
 * for. Actions on the ticked documents and on a single row end in the same functions, which differ
 * only in the documents they are given. Submitting uploads the valid ones and tells the user what
 * came of it. Deleting asks first, then gives up the server's lock before the local copy goes.
 */
import { computed } from "mobx";
import { clock } from "../../base/dates/clock";
import { MOMENT_FORMAT } from "../../base/dates/dates";
import { formatDate } from "../../base/dates/formatDate";
import { firstValues } from "../../base/entries/firstContents";
import { isMark } from "../../base/entries/rowMarks";
import { reportFailure } from "../../base/events/reportFailure";
import { drawingNotes } from "../../base/templates/fieldMedia";
import { detailEnds, ownerOf } from "../../base/templates/fieldValues";
import { nameDataSets } from "../../base/templates/nameDataSets";
import { counted } from "../../base/text/counted";
import { html } from "../../base/text/html";
import { removeKeyIndices } from "../../base/text/strings";
import { RequestError } from "../../base/transfer/http";
import { copyDeep } from "../../base/values/copyDeep";
import { app } from "../../core/app";
import { withProgress } from "../../core/requests/withProgress";
import type { Form } from "../../data/documents/Form";
import { FormService } from "../../data/documents/FormService";
import { Forms } from "../../data/documents/Forms";
import { hiddenIn } from "../../data/documents/hiddenIn";
import { isOutdatedBy } from "../../data/remoteForms/FormsRemote";
import { findTemplate } from "../../data/templates/findTemplate";
import { tagMenu } from "../../forms/tags/tagMenu";
import { RecordMark } from "../../ui/grid/RecordMark";
import type { MenuEntry } from "../../ui/menus/MenuEntry";
import { type AnyController, ViewController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { DocumentList } from "../lists/DocumentList";
import { howToReturn } from "../lists/documentFacts";
import { LocalThumbnail } from "./LocalThumbnail";

const NOT_FOUND = 404;

/** The documents on this device: new ones, and those taken from the server to be edited. */
export class LocalFormsController extends ViewController {
  /**
   * Field initialisers run once `super` has returned, so `inherited` can be asked here, and the
   * list exists when the constructor restores its state. Without an inherited bookmark the list
   * gets one of its own.
   */
  readonly list = new DocumentList<Form>(this, {
    source: Forms,
    stateId: "lf",
    bookmark: this.inherited("localBookmark") ?? new RecordMark(),
    open: (form) => app.fire("opensavedform", form),
    menu: (form) => this.#menuOf(form),
    picture: (form) => this.#hasThumbnails && <LocalThumbnail form={form} />,
    emptyText: "No documents in progress.",
  });

  constructor(inputs: undefined, parent?: AnyController) {
    super(inputs, parent);
    this.list.restoreState((id) => Forms.find(id));
  }

  /**
   * Without an argument it takes the ticked documents; a row's menu passes its own. The promise
   * rejects when the upload fails.
   */
  submit = (forms: readonly Form[] = this.list.selected) => uploadForms(this, forms);

  /** What can be done with the ticked documents. */
  actionMenu = (): MenuEntry[] => {
    const { selected, singleTemplateSelected } = this.list;
    return [
      { text: "Tags", glyph: "tags", disabled: !singleTemplateSelected, menu: tagMenu(() => selected) },
      "-",
      {
        text: "Delete Selected",
        glyph: "trash",
        disabled: !selected.length,
        run: () => this.deleteSelected(),
      },
    ];
  };

  deleteForm(form: Form): Promise<void> {
    // `html` escapes the title, which may hold characters that mean something in markup.
    return this.#delete([form], html`Delete "${form.title}"`);
  }

  async deleteSelected(): Promise<void> {
    const { selected } = this.list;
    if (selected.length)
      await this.#delete(selected, `Delete ${counted(selected.length, "selected document")}?`);
    else UI.ghostMsg("Select document(s) to delete.");
  }

  /** Makes the document's values, but for the calculated ones, a set that new documents can start with. */
  copyToDefaultData(form: Form): void {
    const template = findTemplate(form.templateId);
    if (!template) return;
    // Results, and what fields fill in by themselves, belong to this document alone.
    const results = template.calculations.map(({ display }) => display?.slice(1, -1));
    const filled = template.keyMap.flatMap(({ key, properties }) => (properties?.autofill ? key : []));
    const own = new Set([...results, ...filled]);
    const name = `Created From Report (${formatDate(new Date(clock.now()), MOMENT_FORMAT)})`;
    const endOf = detailEnds(template.keyMap);
    // A set has no pictures that notes could lie on.
    const notes = drawingNotes(template.keyMap);
    // Keys arrive without row numbers, so "t.0.who" is tested as "t.who". A detail follows the
    // field it belongs to: "sum-display" is left out because "sum" is a result.
    const isOwn = (key: string) => own.has(key) || own.has(ownerOf(key, endOf)) || notes.has(key);
    const isHidden = hiddenIn(form, template);
    // Whether an entry is hidden is asked with its full key, row number included, unlike the test
    // before it.
    const entered = firstValues(form.data).filter(
      (entry) => !isMark(entry) && !isOwn(removeKeyIndices(entry.k)) && !isHidden(entry.k),
    );
    // A deep copy, or later edits of the document would change the template's default data as
    // well.
    const dataSet = { name, data: copyDeep(entered) };
    // The new set goes last, so the message can read its final name from there, which may differ
    // from `name`.
    const defaultData = nameDataSets([...template.defaultData, dataSet]);
    template.set({ defaultData, dirty: true });
    UI.ghostMsg(html`Successfully copied as<br>"${defaultData.at(-1)?.name ?? name}"`);
  }

  /**
   * One document whose template names a thumbnail is enough for every row to get a picture. Being
   * computed, the answer is shared by the rows that observe it instead of being searched for by
   * each.
   */
  @computed get #hasThumbnails(): boolean {
    return Forms.records.some(({ templateId }) => findTemplate(templateId)?.thumbnailKey);
  }

  #menuOf(form: Form): MenuEntry[] {
    // These entries act on this row's document, whatever is ticked.
    return [
      { text: "Submit", glyph: "cloud-arrow-up", disabled: !form.valid, run: () => this.submit([form]) },
      "-",
      { text: "Tags", glyph: "tags", menu: tagMenu(() => [form]) },
      { text: "Attachments", glyph: "paperclip", run: () => this.list.actions.showFormAttachments(form) },
      "-",
      {
        text: "Copy To Template Default Data",
        glyph: "table",
        hidden: !this.inherited("editMode"),
        disabled: !findTemplate(form.templateId),
        run: () => this.copyToDefaultData(form),
      },
      { text: "Delete", glyph: "trash", run: () => this.deleteForm(form) },
    ];
  }

  /**
   * The removals run side by side and each settles its own unlocking, so a refused one doesn't
   * hold back the rest: of four with one refused, three go.
   */
  async #delete(forms: readonly Form[], question: string): Promise<void> {
    if (await UI.confirmWarning("Confirm Delete", question))
      await this.attempt(() => Promise.all(forms.map(removeForm)));
  }
}

/** Sends those of the device's documents that are valid. */
async function uploadForms(host: AnyController, forms: readonly Form[]): Promise<void> {
  const valid = forms.filter((form) => form.valid);
  const notices = valid.length < forms.length ? ["Cannot upload invalid documents."] : [];
  // Shown at once, because nothing more follows when no document is valid.
  if (notices.length) UI.ghostMsg(html`${notices}`);
  if (!valid.length) return;
  // Set before the upload, so it takes effect even if that fails.
  if (valid.some(isOutdatedBy)) host.setInherited("refreshRemoteForms", true);
  const sent = await withProgress(host, (progress) => FormService.upload(valid, progress));
  // The count is that of the documents returned. One valid and one invalid document give "1
  // document submitted." and then the notice about the invalid one.
  const outcome = [`${counted(sent.length, "document")} submitted.`, ...howToReturn(sent), ...notices];
  UI.ghostMsg(html`${outcome}`); // it replaces the first
}

/** The copy of a server's document stays as long as the lock does. */
async function removeForm(form: Form): Promise<void> {
  // A phantom document skips the unlocking. For the others the order matters: were the copy
  // removed first, a failed unlock would leave the document locked with nothing here to edit.
  if (form.phantom || (await unlock(form))) await FormService.removeLocal(form);
  else UI.ghostMsg("Could not unlock uploaded document.");
}

/** A document that is gone from the server is locked no more. */
async function unlock(form: Form): Promise<boolean> {
  // A failed request is reported and turned into an answer instead of a rejection: 404 gives true,
  // while 503 or an error of another kind gives false.
  try {
    await FormService.unlock(form);
    return true;
  } catch (error) {
    reportFailure(error);
    return error instanceof RequestError && error.status === NOT_FOUND;
  }
}
