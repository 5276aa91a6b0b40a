import type { Api } from "../http/Api.ts";
import { Refusal } from "../http/Refusal.ts";
import { flag, some, text, texts } from "../http/schemas.ts";
import { serveCollection } from "../http/serveCollection.ts";
import type { Server } from "../Server.ts";
import type { Caller } from "../session/Caller.ts";
import type { FormGroup } from "../store/records.ts";

const administrators = ["TemplateDesign", "WorkflowAdmin"];

const body = some({
  name: text,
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
  const afterRemoving = ({ formGroupId }: FormGroup) => {
    for (const form of store.forms.each("group", formGroupId))
      store.forms.change(form, { groupIds: form.groupIds.filter((each) => each !== formGroupId) });
  };

  serveCollection(app, store.formGroups, {
    path: "/formGroups/currentUser/manage",
    body,
    defaults,
    concerns: (group, caller) => group.createdByUserId === caller.userId,
    beforeStoring(group, caller, stored) {
      if (stored?.isManagedByAdmin) throw new Refusal(403, "This group is managed by an administrator.");
      return createdBy(caller, group, stored);
    },
    afterRemoving,
  });

  serveCollection(app, store.formGroups, {
    path: "/formGroups",
    readers: administrators,
    writers: administrators,
    body,
    defaults,
    beforeStoring: (group, caller, stored) => createdBy(caller, group, stored),
    afterRemoving,
  });
}

function createdBy({ userId }: Caller, group: FormGroup, stored?: FormGroup): FormGroup {
  return { ...group, createdByUserId: stored?.createdByUserId ?? userId };
}
