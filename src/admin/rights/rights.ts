import { isEmpty } from "../../base/values/isEmpty";
import type { Role } from "../../data/roles/Role";
import { Names } from "../../ui/grid/columns/Names";

export const rights = ["view", "create", "edit", "delete", "permit"] as const;

/** What can be done to documents. */
export type Right = (typeof rights)[number];

const levels = [
  { t: "", v: "" },
  { t: "All", v: "All" },
  { t: "Own", v: "Own" },
  { t: "Ownerless", v: "Ownerless" },
  { t: "Assigned", v: "Permit" },
];
const withoutAssigned = levels.slice(0, 4);

/** What each right is called, and the levels at which it can be given. */
export const rightDetails = {
  view: { text: "View", help: "View documents", levels },
  create: { text: "Create", help: "Create new documents", levels: levels.slice(0, 2) },
  edit: { text: "Edit", help: "Edit documents", levels },
  delete: { text: "Delete", help: "Delete documents", levels: withoutAssigned },
  permit: { text: "Assign", help: "Manage access to documents", levels: withoutAssigned },
};

export function labelOf(level: string | undefined): string {
  return levels.find(({ v }) => v === level)?.t ?? level ?? "";
}

/** The level that roles give together. Those for some templates only don't count, nor do changes that the server lacks. */
export function combinedLevel(roles: readonly Role[], right: Right): string {
  const given = roles
    .filter((role) => isEmpty(role.savedValue("templateIds")))
    .map((role) => String(role.savedValue(right) ?? ""));
  if (given.includes("All")) return "All";
  const owned = ["Own", "Ownerless"].filter((level) => given.includes(level));
  return owned.join(" & ") || (given.find(Boolean) ?? "");
}

/** The fixed roles, which open the administrators' windows. */
export const adminRoleNames = new Names(() => [
  { value: "Admin", name: "Global Admin" },
  { value: "ImportAdmin", name: "Import Admin" },
  { value: "InsightsAdmin", name: "Insights Admin" },
  { value: "ListAdmin", name: "List Admin" },
  { value: "PartnerAdmin", name: "Partner Admin" },
  { value: "TaskAdmin", name: "Task Admin" },
  { value: "TemplateDesign", name: "Template Admin" },
  { value: "UserAdmin", name: "User Admin" },
  { value: "WorkflowAdmin", name: "Workflow Admin" },
]);
