import { mustBeOwn } from "../admin/handedOn.ts";
import type { Api } from "../http/Api.ts";
import { flag, some, text, texts } from "../http/schemas.ts";
import { serveCollection } from "../http/serveCollection.ts";
import type { Server } from "../Server.ts";
import type { Store } from "../store/openStore.ts";
import type { Tag } from "../store/records.ts";

const sentTag = some({
  name: text,
  group: text,
  bgColor: text,
  icon: text,
  clearOnEdit: flag,
  clearOnSync: flag,
  lockForm: flag,
  authorizeAll: flag,
  syncInject: flag,
  divs: texts,
  templateIds: texts,
  userRoleIds: texts,
  authorizations: texts,
});

/** The labels that users set on documents. */
export function tagRoutes(app: Api, { store }: Server): void {
  serveCollection(app, store.tags, {
    path: "/tag",
    body: sentTag,
    writers: ["WorkflowAdmin"],
    defaults: { name: "", divs: [], templateIds: [], userRoleIds: [], authorizations: [] },
    beforeStoring(tag, _caller, stored) {
      mustBeOwn(stored ?? tag);
      return { ...tag, syncInjectOriginId: undefined };
    },
    afterRemoving: (tag) => forget(store, tag),
  });
}

/** A deleted tag leaves documents and workflows; those that it set off go with it. */
function forget({ forms, workflows }: Store, { tagId, tenantId }: Tag): void {
  const others = (tagIds: string[]) => tagIds.filter((each) => each !== tagId);
  for (const form of forms.each("tag", tagId))
    forms.change(form, { content: { ...form.content, tags: others(form.content.tags) } });
  for (const workflow of workflows.where((each) => each.tenantId === tenantId)) {
    if (workflow.targetId === tagId) workflows.remove(workflow.taskId);
    else if (workflow.tagIds?.includes(tagId))
      workflows.change(workflow, { tagIds: others(workflow.tagIds) });
  }
}
