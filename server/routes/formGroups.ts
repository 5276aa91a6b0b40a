/*
 * Serves the same store of groups under two paths: one where callers manage the groups that
 * concern them, and one that two administrator roles read and write. Both hand serveCollection the
 * same body and defaults and differ in their hooks. On the first path the hooks refuse changes to
 * managed groups and hold back the fields that share a group; on the second those fields pass
 * through. Both finish a group with completed before it is stored.
 */
import { Type } from "typebox";
import { Refusal } from "../base/Refusal.ts";
import { flag, some, text, texts } from "../base/schemas.ts";
import { removeMark } from "../forms/removeMark.ts";
import type { Api } from "../http/Api.ts";
import type { Server } from "../http/Server.ts";
import type { FormGroup } from "../records/records.ts";
import type { Caller } from "../session/Caller.ts";
import { isFor } from "../session/groupsOf.ts";
import { serveCollection } from "./serveCollection.ts";

const administrators = ["TemplateDesign", "WorkflowAdmin"];

const body = some({
  name: Type.String({ pattern: "\\S" }),
  description: text,
  isPublic: flag,
  isManagedByAdmin: flag,
  templateIds: texts,
  userIds: texts,
  userRoleIds: texts,
});

/** Groups of documents: everybody manages the own ones, administrators all of them. */
export function formGroupRoutes(app: Api, { store }: Server): void {
  const defaults = {
    name: "",
    isPublic: false,
    isManagedByAdmin: false,
    templateIds: [],
    userIds: [],
    userRoleIds: [],
  };
  const afterRemoving = ({ formGroupId }: FormGroup) => removeMark(store, "group", formGroupId);

  serveCollection(app, store.formGroups, {
    path: "/formGroups/currentUser/manage",
    most: 500,
    body,
    defaults,
    // A managed group still shows up here for those it is meant for, though mustBeUnmanaged then
    // refuses to change or delete it.
    concerns: (group, caller) =>
      group.isManagedByAdmin ? isFor(group, caller) : group.createdByUserId === caller.userId,
    beforeStoring(group, caller, stored) {
      mustBeUnmanaged(stored);
      // Sharing with some people, and taking a group over, is for administrators.
      const { userIds, userRoleIds, isManagedByAdmin } = stored ?? defaults;
      // The three fields come after the spread, so what the request sent for them is dropped: a
      // new group gets the defaults, a changed one keeps what is stored.
      return completed(caller, { ...group, userIds, userRoleIds, isManagedByAdmin }, stored);
    },
    afterRemoving(group) {
      mustBeUnmanaged(group); // its refusal undoes the deletion
      afterRemoving(group);
    },
  });

  serveCollection(app, store.formGroups, {
    path: "/formGroups",
    readers: administrators,
    writers: administrators,
    body,
    defaults,
    beforeStoring: (group, caller, stored) => completed(caller, group, stored),
    afterRemoving,
  });
}

function mustBeUnmanaged(group?: FormGroup): void {
  if (group?.isManagedByAdmin) throw new Refusal(403, "This group is managed by an administrator.");
}

function completed({ userId }: Caller, group: FormGroup, stored?: FormGroup): FormGroup {
  if (!group.name) throw new Refusal(400, "A group needs a name.");
  // A stored creator wins over the caller. An administrator who edits somebody's group therefore
  // doesn't take it away from its creator, whom the first path compares with the caller.
  return { ...group, createdByUserId: stored?.createdByUserId ?? userId };
}
