/*
 * Puts together the columns of the attachments window from the state of its model. Which columns
 * there are depends on the mode, on the types that are loaded and on whether the document comes
 * from a partner, so the list has to be built anew when these change. Cells read the attachment,
 * and what the user does in them goes to `editing`, to the model or to the window's own actions.
 */
import { untracked } from "mobx";
import type { ReactNode } from "react";
import { MOMENT_FORMAT } from "../../base/dates/dates";
import { formatDate } from "../../base/dates/formatDate";
import { html } from "../../base/text/html";
import type { AttachmentField } from "../../data/attachmentTypes/AttachmentType";
import { AttachmentTypes } from "../../data/attachmentTypes/AttachmentTypes";
import { Partners } from "../../data/partners/Partners";
import { UserProfiles } from "../../data/users/UserProfiles";
import { Glyph } from "../../ui/Glyph";
import type { ColumnSettings } from "../../ui/grid/columns/ColumnSettings";
import { actionColumn } from "../../ui/grid/columns/kinds/actionColumn";
import { dateColumn } from "../../ui/grid/columns/kinds/dateColumn";
import { listColumn } from "../../ui/grid/columns/kinds/listColumn";
import { pageSize } from "../../ui/pageSize";
import { getCustomFieldColumnConfig } from "../customFields/getCustomFieldColumnConfig";
import type { Attachment } from "./Attachment";
import type { AttachmentsController } from "./AttachmentsController";
import { attachmentCheckColumn } from "./attachmentCheckColumn";

type AttachmentColumn = ColumnSettings<Attachment>;

/** On a narrower page the names get what room there is. */
const SMALL_SCREEN = 640;
/** What the actions take there, and enough of the next column to show that there is one. */
const BESIDE_NAMES = 156;
const QUESTION_MARK = "circle-question";

/** The columns that the window has at present. */
export function attachmentColumns(window: AttachmentsController): AttachmentColumn[] {
  // Choosing attachments for a field puts its boxes first. The columns for sharing are missing
  // while a template is designed and in a partner's document.
  const { isEditKeySelectionMode, isDesignMode, isFromPartner } = window.model;
  const isSmall = pageSize.width < SMALL_SCREEN;
  return [
    ...(isEditKeySelectionMode ? [fieldColumn(window)] : []),
    nameColumn(isSmall),
    ...(AttachmentTypes.records.length ? [typeColumn(window)] : []),
    keysColumn(window),
    dateColumn({
      dataIndex: "createdAt",
      text: "Date Added",
      format: MOMENT_FORMAT,
      width: 150,
      filter: false,
      sortValue: (row) => row.get("createdAt"),
    }),
    ...(isDesignMode || isFromPartner ? [] : shareColumns(window)),
    ...customFieldColumns(window),
    actions(window),
  ];
}

function fieldColumn(window: AttachmentsController): AttachmentColumn {
  return attachmentCheckColumn(window, {
    dataIndex: "selected",
    text: withHelp("Add To", "Field"),
    label: "Add to field",
    tooltip: "Adds other attachments to this field.",
    width: 110,
  });
}

function nameColumn(isSmall: boolean): AttachmentColumn {
  // On a page 400 pixels wide the names get at least 400 - 156 = 244 pixels and may wrap; from 640
  // on the minimum is 300.
  return {
    dataIndex: "name",
    text: "Name",
    flex: 1,
    minWidth: isSmall ? pageSize.width - BESIDE_NAMES : 300,
    cellWrap: isSmall,
    filter: false,
    // Being deleted goes before being new, so a new attachment that was deleted just says
    // "(deleted)". The tip is read as markup, which is why the description is made as such.
    render: (_name, row) => (
      <span className="attachment-name" data-tip-markup={describeAttachment(row)}>
        {row.name} {row.deletedAt ? <i>(deleted)</i> : row.isNew && <i>(new)</i>}
      </span>
    ),
  };
}

function typeColumn({ editing }: AttachmentsController): AttachmentColumn {
  const field = "attachmentTypeId";
  return listColumn<Attachment>({
    dataIndex: field,
    text: withHelp("Type"),
    tooltip: "Select the type of this attachment if applicable.",
    width: 150,
    filter: false,
    store: AttachmentTypes,
    displayField: "name",
    valueField: "id",
    editor: { clearable: true },
    // The order matters: a deleted attachment shows no type even if it has one. A type that isn't
    // among the loaded ones appears as its id, and the invitation to select one is for rows where
    // the user can do so.
    render: (typeId: string | undefined, row) => {
      if (row.deletedAt) return "";
      if (typeId) return AttachmentTypes.find(typeId)?.name ?? typeId;
      return editing.canEdit(row, field) && <span className="grid-blank">Select type</span>;
    },
  });
}

/** The one column that users may show or hide. It stays as they left it when others come or go. */
function keysColumn({ grid, model }: AttachmentsController): AttachmentColumn {
  // A key that the template has no name for is shown as it is.
  const nameOf = (key: string) => model.template?.nameOfField(key) ?? key;
  // The columns are built again and again, so `hidden` is taken over from the column that the grid
  // has now; the first time there is none, and it starts hidden. Reading it untracked keeps a mere
  // showing or hiding from causing another build.
  return {
    dataIndex: "keys",
    text: "Fields",
    width: 120,
    cellWrap: true,
    hideable: true,
    hidden: untracked(() => grid.columns.find("keys")?.hidden ?? true),
    filter: false,
    // Two keys become one text, their names separated by a comma.
    toText: (keys: readonly string[]) => keys.map(nameOf).join(", "),
  };
}

function shareColumns(window: AttachmentsController): AttachmentColumn[] {
  return [
    attachmentCheckColumn(window, {
      dataIndex: "passToChildren",
      text: withHelp("Share", "To Children"),
      label: "Share to children",
      tooltip: "Makes file visible to all child documents under the selected parent document.",
    }),
    attachmentCheckColumn(window, {
      dataIndex: "passToPartners",
      text: withHelp("Share To", "To Partners"),
      label: "Share to partners",
      tooltip: "Makes file visible to all partners who can see the selected document.",
    }),
  ];
}

function customFieldColumns({ model }: AttachmentsController): AttachmentColumn[] {
  // Custom fields belong to a type, so without a shown type there are none.
  const fields = model.shownType?.customFields ?? [];
  // The access level counts for partners alone: "none" takes the column away from them, and others
  // still see it.
  const visible = fields.filter((field) => !model.isFromPartner || field.partnerAccessLevel !== "none");
  // "readOnly" leaves a partner the column without its editor. The `undefined` has to come after
  // the field's own settings to replace the editor in them; where the condition is false,
  // spreading it adds nothing.
  const columnOf = (field: AttachmentField) => ({
    ...getCustomFieldColumnConfig<Attachment>(field),
    ...(model.isFromPartner && field.partnerAccessLevel === "readOnly" && { editor: undefined }),
  });
  // Without a visible field the group is left out too, or its header would stand over nothing.
  return visible.length
    ? [{ id: "custom-fields", text: "Custom Fields", columns: visible.map(columnOf) }]
    : [];
}

function actions(window: AttachmentsController): AttachmentColumn {
  const { model } = window;
  const isDeleted = ({ deletedAt }: Attachment) => Boolean(deletedAt);
  return actionColumn<Attachment>(
    [
      { glyph: "eye", label: "View", isHidden: isDeleted, press: window.view },
      { glyph: "download", label: "Download", isHidden: isDeleted, press: window.download },
      {
        glyph: "trash",
        // The reason for a refusal takes the place of the label, so that the user learns from the
        // disabled button why it is disabled.
        label: (row) => model.refusalToDelete(row) ?? "Delete this attachment",
        // Two different answers: a row that isn't deletable has no button, while one that is
        // deletable but refused at present keeps it, disabled.
        isHidden: (row) => !model.isDeletable(row),
        isDisabled: (row) => model.refusalToDelete(row) !== undefined,
        press: window.remove,
      },
    ],
    { id: "actions", align: "left" },
  );
}

/** A header of one or two lines with the sign that it explains itself. */
function withHelp(first: string, second?: string): ReactNode {
  // With one line given, neither the break nor the second line appears, and the sign follows the
  // first.
  return (
    <>
      {first}
      {second && <br />}
      {second} <Glyph code={QUESTION_MARK} />
    </>
  );
}

/** Where an attachment comes from and what became of it, as markup. */
function describeAttachment(row: Attachment): string {
  // The parts stay plain text until the last line, where `html` makes markup of them. Escaping
  // them earlier would do it twice.
  const { name, createdAt, owner, partnerId, deletedAt, deletedBy } = row;
  const partner = partnerId ? ` from partner ${Partners.find(partnerId)?.shortName ?? ""}` : "";
  const created = `Created${at(createdAt)}${by(owner)}${partner}`;
  // A list of one line or none, so that spreading it leaves no empty line for an attachment that
  // still exists.
  const deleted = deletedAt ? [`Deleted${at(deletedAt)}${by(deletedBy)}`] : [];
  return html`${[name, "", created, ...deleted]}`;
}

function at(time: string | undefined): string {
  // Without a time the whole phrase goes, with its leading space: lacking time, owner and partner,
  // the text is just "Created".
  return time ? ` at ${formatDate(new Date(time), MOMENT_FORMAT)}` : "";
}

function by(userId: string | null | undefined): string {
  // An id that isn't among the loaded profiles is left out like a missing one.
  const user = userId && UserProfiles.find(userId);
  return user ? ` by ${user.description}` : "";
}
