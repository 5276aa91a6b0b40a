import { computed, observable } from "mobx";
import { RecordList } from "../../base/records/RecordList";
import type { AttachmentType } from "../../data/attachmentTypes/AttachmentType";
import { AttachmentTypes } from "../../data/attachmentTypes/AttachmentTypes";
import type { AbstractForm } from "../../data/documents/AbstractForm";
import type { Template } from "../../data/templates/Template";
import { Templates } from "../../data/templates/Templates";
import { Attachment } from "./Attachment";
import type { AttachmentsInputs } from "./AttachmentsInputs";

/** What the window of attachments shows, and which of its parts. */
export class AttachmentsModel {
  readonly form: AbstractForm | undefined;
  readonly template: Template | undefined;
  readonly key: string | undefined;
  readonly readOnly: boolean;
  readonly isFormEditingMode: boolean;
  readonly isDesignMode: boolean;
  readonly attachments = new RecordList<Attachment>(Attachment, {
    sort: [{ by: "createdAt", descending: true }],
    filter: (row) => this.isShown(row),
  });

  @observable accessor showDeleted = false;
  /** The user decides which of the document's attachments belong to the field, too. */
  @observable accessor isEditKeySelectionMode = false;
  /** The id of the type that the window is about: only its attachments and custom fields are shown. */
  @observable accessor attachmentTypeFilter: string | undefined;
  /** There is nothing to choose: every attachment has the only type. */
  @observable accessor hasSingleDefaultAttachmentType = false;

  constructor({ form, template, key, readOnly, isFormEditingMode, isDesignMode }: AttachmentsInputs) {
    this.form = form;
    this.template = template ?? Templates.findBy("templateId", form?.templateId);
    this.key = key;
    this.readOnly = readOnly ?? false;
    this.isFormEditingMode = isFormEditingMode ?? false;
    this.isDesignMode = isDesignMode || !form;
  }

  /** The template comes from a partner, and its types with it. */
  get isFromPartner(): boolean {
    return Boolean(this.template?.syncFrom);
  }

  @computed get hasOwnAttachments(): boolean {
    return this.attachments.records.some((row) => row.isOwn && !row.deletedAt);
  }

  @computed get hasDeletedAttachments(): boolean {
    return this.attachments.records.some((row) => row.deletedAt);
  }

  /** What users see of the attachments at present, from the newest on. */
  get shown(): readonly Attachment[] {
    return this.attachments.shown;
  }

  /** Whose custom fields are shown. */
  get shownType(): AttachmentType | undefined {
    return AttachmentTypes.find(this.attachmentTypeFilter);
  }

  get isTypeChosen(): boolean {
    return Boolean(this.attachmentTypeFilter) && !this.hasSingleDefaultAttachmentType;
  }

  get offersTypeFilter(): boolean {
    if (this.showDeleted || this.hasSingleDefaultAttachmentType) return false;
    return this.isTypeChosen || (AttachmentTypes.records.length > 0 && this.attachments.records.length > 0);
  }

  get offersKeySelection(): boolean {
    return !this.readOnly && this.isFormEditingMode && Boolean(this.key);
  }

  get offersDeleted(): boolean {
    return (
      this.hasDeletedAttachments && !this.isEditKeySelectionMode && !this.isTypeChosen && !this.isDesignMode
    );
  }

  /** Attachments of other documents and of the template are deleted there. */
  isDeletable(row: Attachment): boolean {
    return !row.deletedAt && (this.isDesignMode || row.isOwn);
  }

  /** Why the user can't delete an attachment; nothing when that is possible. */
  refusalToDelete({ readOnly, keys }: Attachment): string | undefined {
    const { isFormEditingMode, isDesignMode } = this;
    if (this.readOnly && isFormEditingMode) return "Cannot delete because field is locked.";
    if (this.readOnly) return "Open the form in editing mode to delete this attachment.";
    if (readOnly) return "No access rights to delete this attachment.";
    if (keys.length && !isFormEditingMode && !isDesignMode)
      return "You can delete this attachment by opening the form in edit mode.";
    return undefined;
  }

  isShown(row: Attachment): boolean {
    if (this.isTypeChosen && row.attachmentTypeId !== this.attachmentTypeFilter) return false;
    if (row.deletedAt && !this.showDeleted) return false;
    return this.isEditKeySelectionMode ? row.type === "form" : row.selected;
  }
}
