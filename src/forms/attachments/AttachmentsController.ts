/*
 * Runs the window of attachments from loading to closing. `#start` loads the types first and the
 * entries after them, and `#show` makes rows of both the document's and the template's entries.
 * The model's list holds those rows and feeds the grid; uploading, deleting and editing change the
 * same rows once the owner has done its part. After files came or went, `tell` passes the keys of
 * the fields concerned to the opener.
 */
import { reaction, runInAction } from "mobx";
import { reportFailure } from "../../base/events/reportFailure";
import { ensureStoresLoaded } from "../../base/records/ensureStoresLoaded";
import { html } from "../../base/text/html";
import { getFileExtension } from "../../base/transfer/files";
import { Config } from "../../core/settings/Config";
import { AttachmentTypes } from "../../data/attachmentTypes/AttachmentTypes";
import type { AttachmentEntry } from "../../data/documents/AttachmentEntry";
import { Partners } from "../../data/partners/Partners";
import { UserProfiles } from "../../data/users/UserProfiles";
import { phoneShell } from "../../platform/phoneShell";
import { GridModel } from "../../ui/grid/GridModel";
import { type AnyController, ViewController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { Attachment } from "./Attachment";
import { AttachmentEditing } from "./AttachmentEditing";
import type { AttachmentOwner } from "./AttachmentOwner";
import type { AttachmentsInputs } from "./AttachmentsInputs";
import { AttachmentsModel } from "./AttachmentsModel";
import { attachmentColumns } from "./attachmentColumns";
import { DocumentAttachments } from "./DocumentAttachments";
import { downloadToPhone } from "./downloadToPhone";
import { showFile } from "./showFile";
import { TemplateAttachments } from "./TemplateAttachments";

/** In bytes. Nothing smaller is a file that any program has written. */
const SMALLEST = 67;
/**
 * 100 × 1024 × 1024; a file of exactly this size is still accepted.
 */
const LARGEST = 104_857_600;
/** The server takes no more files with one request. */
const MOST_AT_ONCE = 100;

/** Uploads, shows and deletes the attachments of a document or template. */
export class AttachmentsController extends ViewController<AttachmentsInputs> {
  /**
   * The fields are set from top to bottom and build on each other: the document and the grid read
   * the model, and the editing listens to the grid's events. Another order would read fields that
   * aren't set yet.
   */
  override readonly model = new AttachmentsModel(this.inputs);
  readonly document = this.model.form && new DocumentAttachments(this.model.form);
  readonly grid = new GridModel<Attachment>({
    source: this.model.attachments.view,
    columns: [],
    trackOver: true,
    emptyText: "No attachments",
    rowClass: ({ deletedAt }) => (deletedAt ? "deleted-attachment" : undefined),
    // "1|On this document" is shown as "On this document".
    groupHeader: ({ value }) => String(value).split("|")[1],
  });
  readonly editing = new AttachmentEditing(this);

  constructor(inputs: AttachmentsInputs, parent?: AnyController) {
    super(inputs, parent);
    // Columns depend on the model, so they are built again when something they read changes. The
    // first run fills the empty list above, and the signal stops it all with the window.
    reaction(
      () => attachmentColumns(this),
      (columns) => this.grid.columns.replace(columns),
      { fireImmediately: true, signal: this.ended },
    );
    void this.#start();
  }

  /** What the rows belong to that can be changed here. */
  get owner(): AttachmentOwner | undefined {
    const { template, isDesignMode } = this.model;
    return isDesignMode ? template && new TemplateAttachments(template) : this.document;
  }

  /**
   * Deleted rows are hidden with each switch: while the selection is managed, the button that
   * hides them isn't offered.
   */
  toggleKeySelection = (): void =>
    runInAction(() => {
      this.model.isEditKeySelectionMode = !this.model.isEditKeySelectionMode;
      this.model.showDeleted = false;
    });

  /** Tips say who has deleted what, so the users' names must be there first. */
  toggleDeleted = async (): Promise<void> => {
    const { showDeleted } = this.model;
    if (!showDeleted) await ensureStoresLoaded(UserProfiles);
    this.model.showDeleted = !showDeleted;
  };

  upload = async (files: readonly File[]): Promise<void> => {
    const { owner, model, inputs } = this;
    // One refused file stops the whole upload, and only the first reason is shown.
    const refusal = files.map(refusalOf).find((text) => text !== undefined);
    if (refusal) UI.ghostMsg(refusal);
    if (refusal || !files.length || !owner) return;
    const { key, attachmentTypeFilter: attachmentTypeId = "" } = model;
    const { passToChildren = false, passToPartners = false } = inputs;
    const settings = { key, attachmentTypeId, passToChildren, passToPartners };
    await this.attempt(async () => {
      // 250 files go as 100, 100 and 50. Each batch is shown before the next is sent, so what has
      // arrived stays when a later one fails.
      for (let next = 0; next < files.length; next += MOST_AT_ONCE) {
        const entries = await owner.upload(files.slice(next, next + MOST_AT_ONCE), settings);
        this.tell(key === undefined ? [] : [key]);
        runInAction(() => {
          const rows = entries.map((entry) => this.#rowFor(entry, { isNew: true, selected: true }));
          // An entry may come back for a row that is listed already; the old row goes first, so
          // that none stands twice.
          model.attachments.remove(rows.flatMap((row) => model.attachments.find(row.getId()) ?? []));
          model.attachments.add(...rows);
        });
      }
      runInAction(() => {
        // Shows the template's other attachments again. A filter that was set for the only type
        // stays, as `isTypeChosen` is false for it.
        if (model.isDesignMode && model.isTypeChosen) model.attachmentTypeFilter = undefined;
      });
    }, "Uploading...");
  };

  remove = async (row: Attachment): Promise<void> => {
    const { owner, model } = this;
    if (!owner || !(await UI.confirmWarning("Delete Attachment?", html`${row.name}`))) return;
    await this.attempt(async () => {
      const left = await owner.remove(row);
      // What is left is loaded into the same row, which then stands among the deleted ones if it
      // has a `deletedAt`.
      if (left) row.load(left);
      else model.attachments.remove(row);
      this.tell(row.keys);
    }, "Deleting...");
  };

  view = async (row: Attachment): Promise<void> => {
    const findAddress = () => this.#addressOf(row, true);
    const extension = getFileExtension(row.name);
    if (extension !== ".glb") return showFile(findAddress, extension);
    const src = await findAddress();
    if (src) await this.open("vexo-viewer3d", { src });
  };

  download = async (row: Attachment): Promise<void> => {
    const address = await this.#addressOf(row);
    if (!address) return;
    if (phoneShell())
      await this.attempt(
        () => downloadToPhone(address, row.name, this.document?.isPhantom),
        "Downloading...",
      );
    else location.assign(address);
  };

  /** Notifies the opener which fields have got or lost attachments. */
  tell(keys: readonly string[]): void {
    this.inputs.onChanged?.(keys);
  }

  async #start(): Promise<void> {
    const { model } = this;
    if (!model.template) {
      UI.ghostMsg("Template not found. Please refresh the application.");
      this.end();
      return;
    }
    const load = async () => {
      await this.#loadTypes();
      this.#show(await this.#readEntries());
    };
    if (!(await this.loadOrClose(load))) return;
    // Tips name who uploaded a file.
    void ensureStoresLoaded(UserProfiles, Partners).catch(reportFailure);
    // A read-only window without visible or deleted rows has nothing to offer, so it closes before
    // the message appears.
    if (!model.readOnly || model.hasDeletedAttachments || model.shown.length) return;
    this.end();
    await UI.alert("No Attachments Found", "Edit the form with access rights to upload attachments.");
  }

  /** A partner's template comes with the partner's types. */
  async #loadTypes(): Promise<void> {
    const { syncFrom } = this.model.template ?? {};
    if (syncFrom) {
      // The partner's types replace those in the shared store, so they must be dropped when the
      // window ends. This is set up before loading, to hold even if loading fails.
      this.ended.addEventListener("abort", () => AttachmentTypes.reset());
      await AttachmentTypes.load({ params: { tenantId: syncFrom.clientId } });
    }
    await ensureStoresLoaded(AttachmentTypes);
  }

  async #readEntries(): Promise<readonly AttachmentEntry[]> {
    const { form, isDesignMode } = this.model;
    // The template's own entries are added by `#show`; read here as well, they would be listed
    // twice.
    if (isDesignMode || !form) return [];
    return this.inputs.fetchFromServer ? (this.document?.fetch() ?? []) : form.attachments;
  }

  #show(entries: readonly AttachmentEntry[]): void {
    const { model, grid } = this;
    const { template, isDesignMode, attachments } = model;
    const rows = [
      ...entries.map((entry) => this.#rowFor(entry)),
      ...(template?.attachments ?? []).map((entry) => this.#rowFor(entry, { type: "template" })),
    ];
    const [type, ...otherTypes] = AttachmentTypes.records;
    // Holds if the single type is a default one and every row that isn't deleted has it. One row
    // without a type is enough to make it false, while a window without rows passes.
    const isOnlyType =
      type?.isDefault &&
      !otherTypes.length &&
      rows.every(({ attachmentTypeId, deletedAt }) => deletedAt || attachmentTypeId === type.id);
    runInAction(() => {
      attachments.add(...rows);
      if (!isDesignMode && rows.some((row) => !row.isOwn))
        grid.rows.grouping = { id: "groupBy", value: (row) => row.groupBy };
      if (isOnlyType) {
        // Here the filter hides nothing, because the flag below makes `isTypeChosen` false. It
        // still decides whose custom fields are shown and which type uploads get.
        model.attachmentTypeFilter = type.id;
        model.hasSingleDefaultAttachmentType = true;
      }
    });
  }

  #rowFor(entry: AttachmentEntry, facts: Partial<Attachment> = {}): Attachment {
    const { key, form, isDesignMode } = this.model;
    // What waits for a document that the server doesn't have belongs to that one.
    const formId = entry.attachmentId ? entry.formId : form?.formId;
    // The order counts: `facts` come last and win, as when a template's entry is shown in a
    // document's window and must have the type "template".
    return new Attachment({
      ...entry,
      type: isDesignMode ? "template" : "form",
      formId,
      startFormId: form?.formId,
      selected: !key || Boolean(entry.keys?.includes(key)),
      ...facts,
    });
  }

  /** Whole, with its host: a phone opens it outside of the page. */
  async #addressOf(row: Attachment, inline?: true): Promise<string | undefined> {
    const { template } = this.model;
    // The row decides and not `owner`, since a document's window lists the template's files, too.
    const holder = row.type === "template" ? template && new TemplateAttachments(template) : this.document;
    const address = await this.underMask(() => holder?.addressOf(row, inline), "Downloading...");
    return address && new URL(address, Config.apiUrl).href;
  }
}

function refusalOf({ size }: File): string | undefined {
  if (size < SMALLEST) return "File size too small. This indicates a corrupt file.";
  if (size > LARGEST) return "File size too large. Up to 100 MB is currently supported.";
  return undefined;
}
