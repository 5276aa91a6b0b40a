/*
 * Registers the routes that change what hangs on a document: tags, groups and watchers, and one
 * that tells who set a tag. Each request gets its own access from formServicesFor and fetches the
 * document through it before anything else happens. Tags are written by the writer and answered
 * with the new tags and whether the document is still editable. Groups and watchers are lists of
 * ids that go straight to the store and are answered with an empty object.
 */
import { Refusal } from "../base/Refusal.ts";
import { asks, text } from "../base/schemas.ts";
import type { FormAccess } from "../forms/FormAccess.ts";
import { tagInfoOf } from "../forms/FormViews.ts";
import { formServicesFor } from "../forms/formServicesFor.ts";
import { unseenDecisions } from "../forms/unseenDecisions.ts";
import { tagsKeptAway, withTag } from "../forms/withTag.ts";
import type { Api, ApiRequest } from "../http/Api.ts";
import { jsonText } from "../http/jsonText.ts";
import type { Server } from "../http/Server.ts";
import type { Form } from "../records/Form.ts";
import type { Tag } from "../records/records.ts";
import { describeUser } from "../session/describeUser.ts";
import { knownGroups } from "../session/groupsOf.ts";
import { tagsOn } from "../store/tagsOn.ts";
import { authorizedTags, removableTags } from "../templates/authorizedTags.ts";

/** The document as whoever tags it has it on the screen: its version, its tags' ids, and when its attachments last changed. */
const seenBefore = { lastChange: text, tags: text, attachedAt: text };

/** What users put on documents without taking them for editing: tags, groups, and their own watching. */
export function formMarkRoutes(app: Api, { store }: Server): void {
  app.put("/form/:formId/tag/:tagId", asks(seenBefore), async (request) => {
    const { access, writer } = formServicesFor(store, request);
    const form = access.get(request.params.formId);
    // Which tags may be set depends on the document's template, so the document has to be fetched
    // first. Removing a tag asks removableTags instead, which takes no template.
    const tag = oneOf(authorizedTags(store, request.caller, form.content.templateId), request);
    const { lastChange, tags = "", attachedAt } = request.query;
    const isOutdated = lastChange !== form.content.lastChange;
    const seen = { tags: tags.split(","), isOutdated, attachedAt };
    // A request without lastChange skips this comparison. With it, a newer version alone doesn't
    // refuse the tag: unseenDecisions has to find something that the caller hasn't seen.
    if (lastChange && unseenDecisions(access, form, [tag.tagId], seen).length)
      // Names no document: of many that are tagged together, one box tells.
      throw new Refusal(409, "This has changed since you loaded it. Look at it again, then decide.");
    const tagged = writer.setTags(form, withTag(access, form, tag));
    // Asks about the document that setTags returned, so it can't move before that call. If several
    // reasons come back, the first one is the answer.
    const [refusal] = tagsKeptAway(access, tagged, [tag.tagId]);
    if (refusal) throw new Refusal(409, refusal);
    return answerFor(tagged, access);
  });

  app.delete("/form/:formId/tag/:tagId", async (request) => {
    const { access, writer } = formServicesFor(store, request);
    const form = access.get(request.params.formId);
    const { tagId } = oneOf(removableTags(store, request.caller), request);
    // A tag that isn't on the document leaves the list as it was, so removing it twice is no
    // error.
    const others = form.content.tags.filter((each) => each !== tagId);
    return answerFor(writer.setTags(form, others), access);
  });

  app.get("/userinfo/form/:formId/tag/:tagId", async (request, reply) => {
    const { taggedBy } = formServicesFor(store, request).access.get(request.params.formId);
    return jsonText(reply, describeUser(store, request.caller, taggedBy[request.params.tagId]));
  });

  app.put("/form/:formId/watch", async (request) => watch(request, true));
  app.delete("/form/:formId/watch", async (request) => watch(request, false));

  app.post("/form/:formId/group/:groupId", async (request) => group(request, true));
  app.delete("/form/:formId/group/:groupId", async (request) => group(request, false));

  function oneOf(tags: Tag[], { params }: ApiRequest): Tag {
    const tag = tags.find(({ tagId }) => tagId === params.tagId);
    if (!tag) throw new Refusal(403, "You have no right to set or remove this tag.");
    return tag;
  }

  function watch(request: ApiRequest, watching: boolean) {
    const form = formServicesFor(store, request).access.get(request.params.formId);
    store.forms.change(form, { watchers: withMember(form.watchers, request.caller.userId, watching) });
    return {};
  }

  function group(request: ApiRequest, isIn: boolean) {
    const { formId, groupId } = request.params;
    const form = formServicesFor(store, request).access.get(formId);
    // This holds for taking a document out of a group as well as for putting it in.
    if (!knownGroups(store, request.caller, [groupId]).length)
      throw new Refusal(404, "This group doesn't exist any more.");
    store.forms.change(form, { groupIds: withMember(form.groupIds, groupId, isIn) });
    return {};
  }
}

function withMember(list: string[], member: string, isIn: boolean): string[] {
  // The member is taken out before it is put in front, so the list never holds it twice and a
  // repeated request changes nothing: adding "b" to ["a", "b"] gives ["b", "a"], and adding it
  // again gives the same.
  const others = list.filter((each) => each !== member);
  return isIn ? [member, ...others] : others;
}

/** A tag can lock the document. */
function answerFor(form: Form, access: FormAccess) {
  // Both the tags and isEditable are read from the given form, so callers pass the one that
  // setTags returned, not the one they fetched.
  const tags = tagsOn(access.store, form, access.caller.tenantId);
  return {
    tagIds: tags.map(({ tagId }) => tagId),
    tagInfo: tagInfoOf(tags),
    editable: access.isEditable(form),
  };
}
