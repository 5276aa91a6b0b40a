/*
 * Builds the grid in which users are chosen and their access is edited, on top of the rows in
 * AccessMembers. Columns say through `changes` which fields an edit writes, so one click or pick
 * can set several together; nothing is sent from here. One rule, mayEdit, decides both whether an
 * edit may begin and whether a cell is drawn as disabled, so the two can't disagree.
 */
import { MOMENT_FORMAT } from "../../base/dates/dates";
import type { FormAccessMember } from "../../data/sharing/FormAccessMember";
import { UserProfiles } from "../../data/users/UserProfiles";
import { classNames } from "../../ui/classNames";
import "../../ui/fields/ComboBox";
import { Glyph } from "../../ui/Glyph";
import type { ColumnSettings } from "../../ui/grid/columns/ColumnSettings";
import { actionColumn } from "../../ui/grid/columns/kinds/actionColumn";
import { checkColumn } from "../../ui/grid/columns/kinds/checkColumn";
import { dateColumn } from "../../ui/grid/columns/kinds/dateColumn";
import { triCheckColumn } from "../../ui/grid/columns/kinds/triCheckColumn";
import { GridModel } from "../../ui/grid/GridModel";
import { RowSelection } from "../../ui/grid/selection/RowSelection";
import { glyphOf } from "../../ui/icons";
import { type AccessMembers, describeMember } from "./AccessMembers";
import { APPLIED, isUnsaved, VARIES, withAccess } from "./grants";

type Member = FormAccessMember;

/** A list can't hold null as a value. */
const UNLIMITED = "unlimited";
/**
 * The used-up count 0 has an entry without text; the cell itself draws it as "Expired".
 */
const oneTimeChoices = [
  { t: "On", v: 1 },
  { t: "Off", v: UNLIMITED },
  { t: "", v: 0 },
];

const applyHelp = [
  "Check to add user to all selected documents.",
  `"${glyphOf("minus")}": User access varies for selected documents`,
  `"${glyphOf("check")}": User has equal access to all documents`,
].join("\n");

export function accessGrid(members: AccessMembers): GridModel<Member> {
  // Columns can't be sorted unless they say so themselves, as the user column does, while
  // filtering is off whatever a column says.
  const grid = new GridModel<Member>({
    source: members,
    selection: new RowSelection({ mode: "none" }),
    rowClass,
    columns: [
      { id: "unsaved", width: 16, minWidth: 16, cellClass: unsavedClass },
      applyColumn(members.forms.length),
      userColumn(members),
      checkColumn<Member>({
        text: "View",
        dataIndex: "view",
        help: "Enabled by default.",
        width: 76,
        readOnly: true,
      }),
      checkColumn<Member>({ text: "Edit", dataIndex: "edit", cellClass: disabledIn("edit") }),
      oneTimeColumn(),
      expiryColumn(),
      revertColumn(members),
      { id: "hint", width: 36, align: "center" as const, render: drawHint },
    ].map((column: ColumnSettings<Member>) => ({ sortable: false, ...column, filter: false })),
  });
  grid.events.on("beforeedit", ({ record, field }) => mayEdit(record, field));
  // Clearing the user is refused: the row would otherwise keep its access settings with nobody to
  // give them to.
  grid.events.on("validateedit", (change) => {
    change.cancel = change.field === "userId" && !change.value;
    return !change.cancel;
  });
  // Choosing a user fills the empty row, so another is needed. After other edits one is still
  // there and nothing is added.
  grid.events.on("edit", () => members.ensureNewRow());
  return grid;
}

/**
 * The order of the tests matters. The user can be chosen only in a new row and "Apply" ticked only
 * in a stored one; the rest needs a user and equal access everywhere. An end date also needs
 * editing of some kind: with edit off, an endCount of 1 allows it and null doesn't.
 */
function mayEdit({ isNew, userId, applyToAll, edit, endCount }: Member, field: string | undefined): boolean {
  if (field === "userId") return isNew;
  if (field === "applyToAll") return !isNew;
  if (!userId || applyToAll !== APPLIED) return false;
  return field !== "endDate" || edit || endCount !== null;
}

function disabledIn(field: string) {
  return (_value: unknown, member: Member) => (mayEdit(member, field) ? undefined : "access-disabled");
}

function rowClass(member: Member): string | undefined {
  // Expiry is tested first, so a row both expired and revoked looks expired.
  if (!member.notExpired) return "access-expired";
  return member.delete ? "access-revoked" : undefined;
}

function unsavedClass(_value: unknown, member: Member): string {
  return classNames(isUnsaved(member) && "access-unsaved");
}

function applyColumn(documents: number): ColumnSettings<Member> {
  // With a single document access can't vary, so the help leaves out the signs for that.
  const help = documents > 1 ? applyHelp : "Check to apply settings to selected form";
  return triCheckColumn<Member>({
    text: "Apply",
    dataIndex: "applyToAll",
    width: 80,
    help,
    cellTip: (state, { isNew }) => (isNew ? undefined : state === APPLIED ? "Uncheck to remove user." : help),
    cellClass: disabledIn("applyToAll"),
    // The clicked value is ignored, because a tick must never lead back to "varies": 0 becomes 1,
    // 1 becomes -1, and -1 becomes 1.
    changes: (_value, { applyToAll }) => withAccess(applyToAll !== APPLIED),
  });
}

function userColumn(members: AccessMembers): ColumnSettings<Member> {
  return {
    text: "User",
    dataIndex: "userId",
    flex: 1,
    minWidth: 170,
    sortable: true,
    // Rows without a value come last in both directions.
    sortValue: (member) => (member.isNew ? undefined : describeMember(member)),
    render: drawUser,
    editor: {
      xtype: "combo",
      valueField: "userId",
      displayField: "description",
      forceSelection: true,
      openOnFocus: true,
    },
    endsOnPick: true,
    // Filled for each edit, since users picked in other rows meanwhile may no longer be offered.
    prepareEditor: (field, member) => field.set({ items: members.eligibleFor(member) }),
    // Picking a user also applies the row and lets the user view, which is what opens its other
    // cells for editing.
    changes: (userId) => ({ userId, ...withAccess(true) }),
  };
}

/**
 * A user without a profile is still drawn, with the id, so that the access can be seen and
 * revoked.
 */
function drawUser(_value: unknown, { userId, isNew }: Member) {
  if (!userId) return <span className="grid-blank">Select user</span>;
  return (
    <>
      {isNew && <span className="access-new">New</span>}
      {UserProfiles.find(userId)?.description ?? `Not Found (${userId})`}
    </>
  );
}

function oneTimeColumn(): ColumnSettings<Member> {
  return {
    text: "One-Time Editing",
    dataIndex: "endCount",
    help: "Allows a single edit. Using it will revoke access for all other one-time users.",
    width: 156,
    cellClass: disabledIn("endCount"),
    // Only null and undefined become the list's word for unlimited; 0 stays 0 and is drawn as used
    // up.
    value: ({ endCount }) => endCount ?? UNLIMITED,
    render: (count) => {
      if (count === UNLIMITED) return <span className="grid-blank">Unlimited</span>;
      return count === 0 ? "Expired" : "On";
    },
    editor: { xtype: "combo", items: oneTimeChoices, valueField: "v", editable: false, openOnFocus: true },
    endsOnPick: true,
    // The way back: 1 is stored as 1, while the word "unlimited" is no number and becomes null.
    changes: (count) => ({ endCount: typeof count === "number" ? count : null }),
  };
}

function expiryColumn(): ColumnSettings<Member> {
  return dateColumn<Member>({
    text: "Expiry",
    dataIndex: "endDate",
    format: MOMENT_FORMAT,
    help: "The expiry time is synchronized across your local time zone.",
    width: 180,
    cellClass: disabledIn("endDate"),
    render: (date, member, { column }) => (
      <div data-tip-markup={expiryTip(member)} className={date ? undefined : "grid-blank"}>
        {date ? column.textFor(date, member) : "Unlimited"}
      </div>
    ),
    editor: { isEnd: true },
  });
}

/**
 * The first reason that fits wins, and a row whose date can be edited gets no tip. Where documents
 * differ, the date comes from mergeGrants, which picks the earliest.
 */
function expiryTip({ userId, edit, endCount, endDate, applyToAll }: Member): string | undefined {
  if (userId && endCount === null && !edit)
    return "You can only set an expiry date when <b>Edit/One-time editing</b> is enabled";
  if (applyToAll !== APPLIED && endDate)
    return "This shows the earliest expiry date among all seleceted forms";
}

function revertColumn(members: AccessMembers): ColumnSettings<Member> {
  return actionColumn<Member>([
    {
      glyph: ({ isNew }) => (isNew ? "trash" : "rotate-left"),
      label: ({ isNew }) => (isNew ? "Remove User" : "Revert Changes"),
      isHidden: ({ userId }) => !userId,
      // An added row with a user always counts as unsaved, so its trash can is never disabled.
      isDisabled: (member) => !isUnsaved(member),
      press: (member) => members.revert([member]),
    },
  ]);
}

function drawHint(_value: unknown, member: Member) {
  // Tested first, so a row that varies shows this sign alone, even if it is overriding as well.
  if (member.applyToAll === VARIES)
    return (
      <Glyph
        code="circle-info"
        data-tip="Settings are disabled due to different setting across selected forms"
      />
    );
  return (
    member.isOverriding && (
      <Glyph
        code="triangle-exclamation"
        className="access-warning"
        data-tip="Applying this will replace the setting for all selected form(s)"
      />
    )
  );
}
