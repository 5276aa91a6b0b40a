/*
 * Serves tags through serveCollection and hooks into its writes, because forms, filters, roles and
 * workflows refer to a tag by its id or its name. Before a tag is stored, the change is checked
 * and its effects are carried out, and the record to store is returned. After a deletion, settings
 * are closed and the tag is taken out of forms and workflows. Both paths share forget, which gets
 * a writer made for the caller.
 */
import { isMongoObjectId } from "../../src/base/values/ids.ts";
import { mustHoldTag } from "../admin/mustHold.ts";
import { mustBeDispensable, mustBeDispensableAtPartners } from "../admin/references.ts";
import { isAwaitedByRole, renameTagInFilters } from "../admin/tagsInFilters.ts";
import { Refusal } from "../base/Refusal.ts";
import { flag, some, text, texts } from "../base/schemas.ts";
import { FormAccess } from "../forms/FormAccess.ts";
import { FormWriter } from "../forms/FormWriter.ts";
import { removeMark } from "../forms/removeMark.ts";
import { catchUp } from "../forms/updateFollowers.ts";
import type { Api } from "../http/Api.ts";
import type { Server } from "../http/Server.ts";
import type { Form } from "../records/Form.ts";
import type { Tag } from "../records/records.ts";
import type { Caller } from "../session/Caller.ts";
import { beginWith } from "../store/inPortions.ts";
import { not } from "../store/sql.ts";
import { closeSettings } from "../templates/closeSettings.ts";
import { mustBeOwn } from "../templates/handedOn.ts";
import { sharedTags } from "../templates/sharedTags.ts";
import { serveCollection } from "./serveCollection.ts";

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
    shared: (caller) => sharedTags(store, caller.tenant),
    hidden: ["formerNames"],
    beforeStoring(sent, caller, stored) {
      // Filters call it by its name, and nobody sees a blank at the end.
      const tag: Tag = { ...sent, name: sent.name.trim() };
      if (isMongoObjectId(tag.name)) throw new Refusal(400, "This name could be taken for another tag's id.");
      // For a change, the stored tag is tested rather than the sent one, so the request can't
      // decide whose tag it is.
      mustBeOwn(stored ?? tag);
      if (stored) mustHoldTag(store, caller, tag, stored);
      // Only the step from shared to no longer shared does this. The check has to come first,
      // before settings, forms and workflows are changed.
      if (stored?.syncInject && !tag.syncInject) {
        mustBeDispensableAtPartners(store, caller, tag.tagId);
        closeSettings(store, tag.tagId, tag.tenantId);
        forget(writerFor(caller), tag.tagId, tag.tenantId);
      }
      // Once it is stored, what was locked catches up with its origins.
      const catchUpFree = (form: Form) => void catchUp(writerFor(caller), form);
      if (stored?.lockForm && !tag.lockForm)
        beginWith(store, store.forms.each("tag", tag.tagId), catchUpFree, 0);
      // A new tag has no stored name, so the default makes both names equal and the next line
      // returns without a rename.
      const { formerNames = [], name = tag.name } = stored ?? {};
      // The undefined comes after the spread, so an origin id in the sent tag doesn't count.
      if (name === tag.name) return { ...tag, formerNames, syncInjectOriginId: undefined };
      if (!caller.has() && isAwaitedByRole(store, caller.tenant, tag.name))
        throw new Refusal(403, "A role goes by this name. Only a Global Admin can give it to a tag.");
      // The filters still know the tag by its old name, so it is passed under that one, with the
      // new name beside it.
      renameTagInFilters(store, { ...tag, name }, tag.name);
      // Renamed from A to B, back to A and on to C, a tag has the former names [A], then [A, B],
      // and still [A, B], because the Set drops the second A.
      return { ...tag, formerNames: [...new Set([...formerNames, name])], syncInjectOriginId: undefined };
    },
    afterRemoving({ tagId, name }, caller) {
      mustBeDispensable(store, caller, tagId, name); // its refusal undoes the deletion
      closeSettings(store, tagId);
      // No keeper is passed here, so the workflows of every tenant are gone through.
      forget(writerFor(caller), tagId);
    },
  });

  function writerFor(caller: Caller): FormWriter {
    return new FormWriter(new FormAccess(store, caller));
  }
}

/**
 * A deleted tag leaves documents and workflows; those that it set off go with it. One that is only withdrawn from
 * partners stays with its keeper.
 */
function forget(writer: FormWriter, tagId: string, keeperId?: string): void {
  const { store } = writer.access;
  const { forms, workflows } = store;
  removeMark(store, "tag", tagId, keeperId ? [not(forms.has("tenant", [keeperId]))] : [], writer);
  for (const workflow of workflows.where(({ tenantId }) => tenantId !== keeperId)) {
    // A workflow that targets the tag goes as a whole. One that merely lists it loses that entry
    // and stays, even with an empty list.
    if (workflow.targetId === tagId) workflows.remove(workflow.taskId);
    else if (workflow.tagIds?.includes(tagId))
      workflows.change(workflow, { tagIds: workflow.tagIds.filter((each) => each !== tagId) });
  }
}
