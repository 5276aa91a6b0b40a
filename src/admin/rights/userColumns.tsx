/*
 * Builds the columns of the users' grid and draws the cells in which a user's own settings meet
 * those of the roles. Role ids are looked up in Roles and combined into one result per user, which
 * the cells for rights and dividers both read. An own level replaces the inherited one, whereas
 * own dividers are listed beside the inherited ones. A Global Admin skips all of this.
 */
import { computed, type IComputedValue } from "mobx";
import type { ReactNode } from "react";
import { email } from "../../base/records/checks";
import { idToDate } from "../../base/values/ids";
import { Roles } from "../../data/roles/Roles";
import { dividerNames, dividersColumn } from "../../data/tenants/dividers";
import type { ManageUser } from "../../data/users/ManageUser";
import type { ColumnSettings } from "../../ui/grid/columns/ColumnSettings";
import { actionColumn } from "../../ui/grid/columns/kinds/actionColumn";
import { checkColumn } from "../../ui/grid/columns/kinds/checkColumn";
import { dateColumn } from "../../ui/grid/columns/kinds/dateColumn";
import { idsColumn } from "../../ui/grid/columns/kinds/idsColumn";
import { rowNumberColumn } from "../../ui/grid/columns/kinds/rowNumberColumn";
import { textColumn } from "../../ui/grid/columns/kinds/textColumn";
import { emailColumn } from "../columns";
import { roleNames } from "../names";
import { levelColumn } from "./levelColumn";
import { adminRoleNames, combinedLevel, labelOf, type Right, rightDetails, rights } from "./rights";

/**
 * The callback is used by the "del" column alone, which stays hidden until deleted users are
 * listed.
 */
export function userColumns(recover: (user: ManageUser) => unknown): ColumnSettings<ManageUser>[] {
  const day = { format: "d M Y", width: 104, readOnly: true };
  return [
    rowNumberColumn({ width: 48 }),
    textColumn({ text: "User Id", dataIndex: "userId", width: 220, hidden: true, readOnly: true }),
    actionColumn([{ glyph: "trash", label: "Recover User", isHidden: (user) => !user.del, press: recover }], {
      id: "del",
      glyph: "trash",
      tooltip: "Deleted",
      locked: true,
      hidden: true,
      hideable: false,
    }),
    emailColumn({
      text: "Email*",
      dataIndex: "email",
      flex: 3,
      minWidth: 192,
      emptyCellText: "Enter Email...",
      validate: email,
    }),
    textColumn({
      text: "Name*",
      dataIndex: "name",
      flex: 2,
      minWidth: 130,
      emptyCellText: "Enter Name...",
      editor: {},
    }),
    textColumn({
      text: "Title",
      dataIndex: "title",
      flex: 2,
      minWidth: 96,
      cellWrap: true,
      editor: { xtype: "textfield", selectOnFocus: true },
    }),
    idsColumn({
      text: "Admin Roles",
      dataIndex: "roles",
      tooltip: "Fixed admin roles for system management.",
      width: 124,
      names: adminRoleNames,
      editor: {},
    }),
    idsColumn({
      text: "User Roles",
      dataIndex: "userRoleIds",
      tooltip: "Customizable user roles. The highest access rights of all roles apply.",
      width: 140,
      names: roleNames,
      // An id without a known name stays visible in brackets, such as "(r9)".
      unknown: (id) => `(${id})`,
      editor: {},
    }),
    dividersColumn({
      dataIndex: "divs",
      width: 90,
      tooltip: "User will be restricted to these dividers.\nGrey ones restrict only what their role gives.",
      // Drawn from the whole user, because the cell's own value lacks the dividers that come from
      // roles.
      render: (_, user) => drawDividers(user),
    }),
    ...rights.map((right) =>
      levelColumn<ManageUser>(right, {
        help: `${rightDetails[right].help}.\nPriority over rights given in user roles.`,
        width: right === "create" ? 80 : 94,
        cellWrap: true,
        cellTip: (_, user) => (isUnrestricted(user) ? "A Global Admin has all rights." : undefined),
        render: (_, user) => drawRight(user, right),
      }),
    ),
    checkColumn({
      text: "Default\nNotify",
      dataIndex: "defaultNotify",
      tooltip: "These users will be notified when there is no recipient available.",
      width: 72,
    }),
    dateColumn({
      ...day,
      id: "created",
      text: "Created",
      // There is no field for this: the date is worked out from the user's id.
      value: (user) => idToDate(user.userId),
      // Sorts by the id itself, so no date has to be worked out for sorting.
      sortValue: (user) => user.userId,
    }),
    textColumn({
      text: "Read\n-Only",
      dataIndex: "isReadOnly",
      width: 64,
      hidden: true,
      readOnly: true,
      toText: (is) => (is ? "X" : ""),
    }),
    dateColumn({ ...day, text: "Last Login", dataIndex: "lastLogin", hidden: true }),
    dateColumn({ ...day, text: "Last Updated", dataIndex: "updatedAt", hidden: true }),
  ];
}

function drawRight(user: ManageUser, right: Right): ReactNode {
  // Comes first, so that a level of their own can't make a Global Admin look limited: Cy's "Own"
  // still reads "All".
  if (isUnrestricted(user)) return <i className="grid-blank">All</i>;
  const own = labelOf(user[right]);
  if (!own) return <i className="grid-blank">{inheritedBy(user).levels.get(right)}</i>;
  // Set off only if the user has roles, as otherwise there is nothing it could take priority over.
  return user.userRoleIds.length ? <b className="own-right">{own}</b> : own;
}

/** Without dividers of their own, users go as far as their levels and other roles let them. */
function drawDividers(user: ManageUser): ReactNode {
  if (isUnrestricted(user)) return "";
  // Both lists of ids become names in the same way, and an empty list becomes an empty string,
  // which the checks below rely on.
  const [inherited, own] = [inheritedBy(user).dividers, user.divs].map((divs) =>
    dividerNames.namesOf(divs).join(", "),
  );
  if (!inherited) return own;
  if (!own) return <i className="grid-blank">{inherited}</i>;
  return (
    <>
      {inherited}, <b className="own-right">{own}</b>
    </>
  );
}

/** Neither levels nor dividers hold a Global Admin back. */
function isUnrestricted({ roles }: ManageUser): boolean {
  // These are the fixed admin roles, not the customizable ones in userRoleIds.
  return roles.includes("Admin");
}

/**
 * The map has an entry for each right, an empty string where the roles give nothing. No divider
 * occurs twice.
 */
interface Inherited {
  levels: ReadonlyMap<Right, string>;
  dividers: readonly string[];
}

/**
 * Held weakly, so that users who drop out of the list can be freed along with their results.
 */
const inherited = new WeakMap<ManageUser, IComputedValue<Inherited>>();

/** What a user's roles give, worked out once for all cells of the row. */
function inheritedBy(user: ManageUser): Inherited {
  // A computed value notes which records it has read. While a drawn cell observes it, it's worked
  // out again only when one of them changes, so an edited role shows in the rows of its users.
  const known = inherited.get(user) ?? computed(() => combineRoles(user));
  inherited.set(user, known);
  return known.get();
}

function combineRoles({ userRoleIds }: ManageUser): Inherited {
  // An id without a role in the collection is dropped, so roles that aren't loaded or no longer
  // exist give nothing.
  const roles = userRoleIds.flatMap((id) => Roles.find(id) ?? []);
  // For Ann, with "r1" and "r2", view becomes "Own & Ownerless" and edit becomes "All". Dividers
  // that several roles share are kept once.
  return {
    levels: new Map(rights.map((right) => [right, combinedLevel(roles, right)])),
    dividers: [...new Set(roles.flatMap((role) => role.divs))],
  };
}
