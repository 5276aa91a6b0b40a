/*
 * Adds an outside inspector with a role that names no templates and views and edits by permit,
 * then grants access to one audit. Two notifications follow, one for the new user and one for the
 * admin. The role and the user are stored even if the forms are missing, so seedForms should run
 * first.
 */
import { notify } from "../forms/notify.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import type { Templates } from "./seedTemplates.ts";
import { addUser, type Users } from "./seedUsers.ts";

/** An inspector from outside who sees only the documents that she is let in to: one audit so far. */
export function seedFreelancer(
  store: Store,
  { admin, inspector }: Users,
  { audit, inspection }: Templates,
): void {
  const { tenantId } = admin;
  const { roleId } = store.roles.put({
    roleId: newId(),
    tenantId,
    name: "Freelance Inspector",
    divs: [],
    templateIds: [],
    view: "Permit",
    edit: "Permit",
  });
  const freelancer = addUser(store, {
    tenantId,
    userName: "freelancer@vexo.example",
    name: "Nguyễn Thị Hồng",
    title: "Freelance Inspector",
    country: "VN",
    userRoleIds: [roleId],
  });

  const audited = store.forms.first("template", audit.templateId);
  const inspected = store.forms.last("template", inspection.templateId);
  if (!audited || !inspected) return;
  // Allows viewing but not editing, and sets neither an end date nor an end count.
  const grant = { userId: freelancer.userId, view: true, edit: false, endDate: null, endCount: null };
  // The earlier grants are spread in, since a list with the new one alone would drop them.
  store.forms.change(audited, { grants: [...audited.grants, grant] });
  notify(store, freelancer, audited, `${admin.name} gave you access`);
  notify(store, admin, inspected, `Changed by ${inspector.name}`);
}
