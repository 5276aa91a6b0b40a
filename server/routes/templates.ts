import type { Static } from "typebox";
import { fieldName } from "../../src/base/templates/fieldName.ts";
import { followKey, idsIn, movedKeys, withOtherTexts } from "../../src/base/templates/movedKeys.ts";
import { placeFault } from "../../src/base/templates/placeFault.ts";
import { designFault } from "../../src/base/templates/schemaFault.ts";
import { awaitedPartners } from "../admin/awaitedPartners.ts";
import { Refusal } from "../base/Refusal.ts";
import { count, list, MEGABYTE, manyIds, object, takes, text } from "../base/schemas.ts";
import { FormAccess } from "../forms/FormAccess.ts";
import { FormWriter } from "../forms/FormWriter.ts";
import { nameForms } from "../forms/nameForms.ts";
import { mustSeeFiles } from "../forms/VisibleFiles.ts";
import { templateState, viewTemplate } from "../forms/viewTemplate.ts";
import type { Api, ApiRequest } from "../http/Api.ts";
import { asLongAsStored } from "../http/asLongAsStored.ts";
import { jsonText } from "../http/jsonText.ts";
import { onTopOf } from "../http/onTopOf.ts";
import type { Server } from "../http/Server.ts";
import { sendEach } from "../http/sendLong.ts";
import { withoutLocalFlags } from "../http/withoutLocalFlags.ts";
import { visibleLists } from "../lists/visibleLists.ts";
import type { Item } from "../records/Item.ts";
import type { Place, Template } from "../records/Template.ts";
import type { Caller } from "../session/Caller.ts";
import { describeUser } from "../session/describeUser.ts";
import { partnersOf } from "../session/profileOf.ts";
import { laterThan } from "../store/laterThan.ts";
import { newId } from "../store/newId.ts";
import { partnerNotes } from "../store/partnerNotes.ts";
import { formerSettings } from "../store/restrictionFor.ts";
import { removableTags } from "../templates/authorizedTags.ts";
import { followFields } from "../templates/followFields.ts";
import { mustBeFree } from "../templates/mustBeFree.ts";
import { sentTemplate } from "../templates/sentTemplate.ts";
import { settingsOf } from "../templates/settingsOf.ts";
import { appliesTo } from "../templates/sharedTags.ts";
import { stayRestricted } from "../templates/stayRestricted.ts";
import { syncTargets } from "../templates/syncTargets.ts";
import { templateContent } from "../templates/templateContent.ts";
import { givenBack } from "../templates/timeOfChange.ts";
import { isVisibleTo, visibleTemplates } from "../templates/visibleTemplates.ts";
import { noPast } from "../templates/withPast.ts";

const sentOrder = list(object({ templateId: text, index: count }, { group: text }), { maxItems: 10_000 });
const templateLimits = { bytes: 10 * MEGABYTE, depth: 128 };

type SentTemplate = Static<typeof sentTemplate>;
type Parts = Pick<Template, "files" | "attachments" | "lists" | "keyMap" | "pages">;

/** Templates, and the lock that a designer holds while working on one. */
export function templateRoutes(app: Api, { store }: Server): void {
  app.get("/template/status", async ({ caller }) =>
    visibleTemplates(store, caller).map((template) => {
      const { templateId, lastChange } = template;
      return { templateId, lastChange, ...templateState(store, caller, template) };
    }),
  );

  app.get("/template/:templateId", async (request) => viewTemplate(store, request.caller, visible(request)));

  app.post("/template", takes(sentTemplate, templateLimits), async ({ caller, body }) => {
    caller.mustHave("TemplateDesign");
    const earlier = store.templates.find((template) => isRepeated(template, caller, body));
    if (earlier) mustBeFree(earlier, caller);
    return save(caller, body, earlier?.templateId ?? newId(), earlier);
  });

  /** An order is no change of a design: locks don't stand in its way. Templates that are gone are passed over. */
  app.put("/template/sort", takes(sentOrder, manyIds), async ({ caller, body }) => {
    caller.mustHave("TemplateDesign");
    const visible = new Map(visibleTemplates(store, caller).map((each) => [each.templateId, each]));
    for (const sent of body) {
      const template = visible.get(sent.templateId);
      if (!template) continue;
      const { group = "", index } = onTopOf(templateState(store, caller, template), sent);
      place(template, caller.tenantId, { group, index });
    }
    return {};
  });

  const edit = {
    ...takes(sentTemplate, templateLimits),
    ...asLongAsStored(templateLimits.bytes, (templateId) => store.templates.lengthOf(templateId)),
  };
  app.put("/template/:templateId", edit, async (request) => {
    const { caller, body } = request;
    const template = designed(request);
    mustBeFree(template, caller);
    if ((body.lastChange ?? "") < template.lastChange && !isRepeated(template, caller, body))
      throw new Refusal(
        409,
        "This template has been changed elsewhere. Your changes are still on this device: copy the template to keep them.",
      );
    return save(caller, body, template.templateId, template);
  });

  app.delete("/template/:templateId", async (request) => {
    const template = designed(request);
    const { templateId } = template;
    mustBeFree(template, request.caller);
    if (store.forms.hasAny("template", templateId))
      throw new Refusal(409, "There are documents of this template. Unpublish it instead.");
    store.templates.remove(templateId);
    store.deletedTemplates.put({
      ...template,
      published: false,
      hidden: true,
      lockedBy: undefined,
      syncSettings: [],
      formerSyncSettings: formerSettings(template),
    });
    return {};
  });

  const publish = (published: boolean) => async (request: ApiRequest) => {
    store.templates.change(designed(request), { published, hidden: !published });
    return {};
  };
  app.post("/template/publish/:templateId", publish(true));
  app.delete("/template/publish/:templateId", publish(false));

  app.post("/template/lock/:templateId", async (request) => {
    const template = designed(request);
    const { userId } = request.caller;
    mustBeFree(template, request.caller);
    if ((request.query.lastChange ?? "") < template.lastChange)
      throw new Refusal(409, "The template has been changed. Refresh the templates first.");
    store.templates.change(template, { lockedBy: userId });
    return {};
  });

  /** A device that only gives its own lock back leaves a colleague's alone. Breaking one takes `override`. */
  app.delete("/template/lock/:templateId", async (request) => {
    if (!request.caller.has("TemplateDesign")) throw new Refusal(423);
    const template = designed(request);
    if (request.query.override !== "true") mustBeFree(template, request.caller);
    store.templates.change(template, givenBack(template));
    return {};
  });

  app.get("/template/lock/:templateId", async (request, reply) => {
    const { lockedBy } = visible(request);
    return jsonText(reply, lockedBy ? describeUser(store, request.caller, lockedBy) : "");
  });

  app.get("/template/:templateId/sync", async (request) => {
    const template = visible(request);
    const { tenantId: ownId } = request.caller;
    // A partner can send its documents to the owner, and must not learn who the owner's other partners are.
    const targets =
      template.tenantId === ownId
        ? syncTargets(store, template)
        : partnersOf(ownId, store).filter(({ tenantId }) => tenantId === template.tenantId);
    const open = targets.filter(({ disabled }) => !disabled);
    const awaited = awaitedPartners(store, ownId);
    return open.map(({ tenantId, name }) => ({
      tenantId,
      clientId: tenantId,
      name,
      isAwaited: awaited.has(tenantId),
      defaultMatchValues: partnerNotes(store, ownId, tenantId).defaultTemplateMatches ?? [],
    }));
  });

  /** Those that documents have already can be taken off them, also where they apply to other templates by now. */
  app.get("/tag/authorized", async ({ caller, query: { template = "", present = "" } }, reply) => {
    const tags = removableTags(store, caller).filter(
      (tag) => appliesTo(tag, template) || present.split(",").includes(tag.tagId),
    );
    return sendEach(reply, store, tags, ({ formerNames, ...tag }) => tag);
  });

  app.get("/billing/modules", async () =>
    ["None", "Quality", "Sourcing", "Laboratory"].map((name) => ({ name, value: name })),
  );

  /** A partner has an order of its own for the templates that are shared with it. */
  function place(template: Template, tenantId: string, wanted: Place): void {
    if (template.tenantId !== tenantId)
      store.templates.change(template, { partnerPlaces: { ...template.partnerPlaces, [tenantId]: wanted } });
    else if (template.group !== wanted.group || template.index !== wanted.index)
      store.templates.change(template, wanted);
  }

  function visible({ caller, params }: ApiRequest): Template {
    const template = store.templates.get(params.templateId);
    if (!template || !isVisibleTo(store, caller)(template))
      throw new Refusal(404, "This template doesn't exist any more.");
    return template;
  }

  function designed(request: ApiRequest): Template {
    request.caller.mustHave("TemplateDesign");
    const template = visible(request);
    if (template.tenantId !== request.caller.tenantId)
      throw new Refusal(403, "This template belongs to a partner.");
    return template;
  }

  function mustOwnParts(caller: Caller, template: Parts, old?: Template): void {
    const { files, attachments, lists } = template;
    mustSeeFiles(
      new FormAccess(store, caller),
      [...files, ...attachments],
      old && [...old.files, ...old.attachments],
    );
    const offered = new Set(visibleLists(store, caller).map(({ listId }) => listId));
    const added = lists.filter(({ listId }) => !old?.lists.some((each) => each.listId === listId));
    if (added.some(({ listId }) => store.lists.get(listId) && !offered.has(listId)))
      throw new Refusal(403, "One of these lists belongs to another company.");
    const gone = added.find(({ type, listId }) => type === "user" && !store.lists.get(listId));
    const field = gone && idsIn(template.pages).find(({ itemId }) => itemId === gone.key);
    if (field)
      throw new Refusal(
        409,
        `The list of "${fieldName(template, field.id)}" was deleted. Choose another one.`,
      );
  }

  function originOf({ tenantId }: Caller, templateId: unknown): Template | undefined {
    const origin = store.templates.get(String(templateId)) ?? store.deletedTemplates.get(String(templateId));
    return origin?.tenantId === tenantId ? origin : undefined;
  }

  /** The answer is what the designer's device takes over. */
  function save(caller: Caller, body: SentTemplate, templateId: string, old?: Template): Item {
    const sent = { ...old, ...withoutLocalFlags(body), ...(old && settledElsewhere(old, body)) };
    const { accessRestriction, copiedFrom, ...content } = templateContent(sent);
    mustOwnParts(caller, content, old);
    // The device lacks a restriction that didn't concern the designer when it got the template.
    const known = old ?? originOf(caller, copiedFrom);
    const [copy, lastChange] = [copyOf(caller, body), laterThan(old?.lastChange)];
    const changed: Template = {
      ...content,
      ...noPast,
      accessRestriction: accessRestriction ? Object(accessRestriction) : (known?.accessRestriction ?? null),
      templateId,
      tenantId: caller.tenantId,
      partnerPlaces: old?.partnerPlaces,
      lastChange,
      lastUpload: copy ? { copy, lastChange } : undefined,
      lockedBy: undefined,
      isNewer: undefined,
    };
    const fault = designFault(changed) ?? placeFault(changed.pages);
    if (fault) throw new Refusal(400, fault);
    const made = known ? stayRestricted(changed, known) : changed;
    const template = store.templates.put(old ? followFields(store, changed, old) : made);
    if (old && template.titleTpl !== old.titleTpl)
      nameForms(new FormWriter(new FormAccess(store, caller)), template, old);
    return viewTemplate(store, caller, template);
  }
}

/**
 * Whether the template's last change came from this very copy, which may never have got the answer. Pages of an older
 * version call their copy by the template's own id, as the user's other devices do: that tells nothing.
 */
function isRepeated(
  { templateId, lastUpload, lastChange }: Template,
  caller: Caller,
  sent: SentTemplate,
): boolean {
  if (sent.id?.startsWith(templateId)) return false;
  return lastUpload?.lastChange === lastChange && lastUpload.copy === copyOf(caller, sent);
}

/** What a design doesn't decide: it may have changed since the designer got the template. Files go on to belong to fields. */
function settledElsewhere(template: Template, sent: SentTemplate) {
  const { mergeSettings, mergeTemplates, published, hidden, index, attachments } = template;
  const keysOf = new Map(sent.attachments?.map(({ attachmentId, keys }) => [attachmentId, keys]));
  const { pages }: Parts = templateContent(sent);
  const moved = movedKeys(idsIn(template.pages), idsIn(pages)) ?? new Map();
  return {
    ...settingsOf(template),
    ...{ mergeSettings, mergeTemplates, published, hidden, index },
    // The list of templates has a cell for it.
    group: sent.changedFrom?.group === undefined ? template.group : sent.group,
    attachments: attachments.map((each) => {
      const keys = keysOf.get(String(each.attachmentId));
      return keys
        ? { ...each, keys }
        : withOtherTexts(each, (text, name) => (name === "keys" ? followKey(moved, text) : text));
    }),
  };
}

function copyOf({ tenantId, userId }: Caller, { id }: SentTemplate): string | undefined {
  return id && [tenantId, userId, id].join();
}
