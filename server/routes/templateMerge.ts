import { createHash } from "node:crypto";
import { Const } from "../../src/base/reference/Const.ts";
import { Refusal } from "../base/Refusal.ts";
import { asks, MEGABYTE, takes, text } from "../base/schemas.ts";
import type { Api, ApiRequest } from "../http/Api.ts";
import { isOutdated } from "../http/isOutdated.ts";
import { jsonText } from "../http/jsonText.ts";
import { onTopOf } from "../http/onTopOf.ts";
import type { Server } from "../http/Server.ts";
import { withDefaults } from "../http/withDefaults.ts";
import { withoutLocalFlags } from "../http/withoutLocalFlags.ts";
import type { MergeTemplate, Template } from "../records/Template.ts";
import { designedTemplate } from "../templates/designedTemplate.ts";
import { mustKnowIds } from "../templates/mustKnowIds.ts";
import { noRelation } from "../templates/relationOf.ts";
import { sentMergeSettings, sentMergeTemplate } from "../templates/sentTemplate.ts";
import { timeOfChange } from "../templates/timeOfChange.ts";

const choices = {
  action: {
    "Create As Child": Const.MERGE_ACTION_CREATE_AS_CHILD,
    "Create As Parent": Const.MERGE_ACTION_CREATE_AS_PARENT,
    Copy: Const.MERGE_ACTION_COPY,
    Replace: Const.MERGE_ACTION_REPLACE,
    Populate: Const.MERGE_ACTION_POPULATE,
  },
  target: { "Same Template": 1, "Other Templates": 2 },
  "source-restrictions": { None: 0, "Only 1 Selected Document": 1, "Only Several Selected Documents": 2 },
  "target-restrictions": {
    None: 0,
    "Create Document For Each Selected": 1,
    "Merge Selected Into 1 Document": 2,
  },
  operation: {
    "Write Conflict": Const.MERGE_RULES_WRITE_CONFLICT,
    Sum: Const.MERGE_RULES_SUM,
    Max: Const.MERGE_RULES_MAX,
    Min: Const.MERGE_RULES_MIN,
    Join: Const.MERGE_RULES_JOIN,
  },
};

/** In characters of JSON: all targets of a template, which every device has with it. */
const MOST_TARGETS = 2 * MEGABYTE;

const noDefaults = { ...noRelation, target: 0 };

/** Which documents can be made from those of a template, and how. Kept apart from the designer's own changes. */
export function templateMergeRoutes(app: Api, { store }: Server): void {
  /** The last write to the relations of each template, and the time that it gave the template. */
  const lastWrites = new Map<string, { writeKey: string; lastChange: string }>();

  for (const [name, values] of Object.entries(choices))
    app.get(`/template/merge/${name}`, async () =>
      Object.entries(values).map(([name, value]) => ({ name, value })),
    );

  app.get("/template/:templateId/merge/settings", async (request) => {
    const { mergeSettings, lastChange } = designedTemplate(store, request);
    return { ...noDefaults, ...mergeSettings, lastChange };
  });

  app.put("/template/:templateId/merge/settings", takes(sentMergeSettings), async (request) => {
    const { lastChange, ...sent } = request.body;
    const stored = designedTemplate(store, request).mergeSettings ?? {};
    const mergeSettings = withDefaults(withoutLocalFlags(onTopOf(stored, sent)), noDefaults);
    return { ...mergeSettings, lastChange: change(request, { mergeSettings }, lastChange) };
  });

  app.get("/template/:templateId/merge/templates", async (request) => {
    const { mergeTemplates, lastChange } = designedTemplate(store, request);
    return mergeTemplates.map((relation) => ({ ...relation, lastChange }));
  });

  app.put("/template/:templateId/merge/templates/:targetId", takes(sentMergeTemplate), async (request) => {
    const { targetId } = request.params;
    const { lastChange, ...body } = request.body;
    const others = designedTemplate(store, request).mergeTemplates;
    const known = others.find((each) => each.targetId === targetId);
    if (!known && "changedFrom" in body)
      throw new Refusal(409, "Somebody else has removed this target meanwhile.");
    mustKnowIds(store, request.caller, body, known);
    if (!body.templateId) throw new Refusal(400, "A target needs a template.");
    const sent = { ...withoutLocalFlags(onTopOf(known ?? {}, body)), targetId };
    const formerValues = known?.filterValue === sent.filterValue ? known?.formerValues : undefined;
    const relation: MergeTemplate = {
      ...withDefaults(sent, { ...noRelation, targetId, templateId: "" }),
      ...(formerValues && { formerValues }),
    };
    const mergeTemplates = known
      ? others.map((each) => (each === known ? relation : each))
      : [...others, relation];
    const length = lengthOf(mergeTemplates);
    if (length > MOST_TARGETS && length > lengthOf(others))
      throw new Refusal(400, "The targets of this template have too many rows. Remove some first.");
    return { ...relation, lastChange: change(request, { mergeTemplates }, lastChange) };
  });

  app.delete(
    "/template/:templateId/merge/templates/:targetId",
    asks({ lastChange: text }),
    async (request, reply) => {
      const mergeTemplates = designedTemplate(store, request).mergeTemplates.filter(
        (each) => each.targetId !== request.params.targetId,
      );
      return jsonText(reply, change(request, { mergeTemplates }, request.query.lastChange));
    },
  );

  /**
   * Returns the time of the template as the sender's device has it now. One that lacks what others have changed keeps the
   * time that it sent, and fetches the template with its next synchronization.
   */
  function change(request: ApiRequest, members: Partial<Template>, lastChange: string | undefined): string {
    const template = designedTemplate(store, request);
    // Whoever designs it would send the relations of before.
    if (template.lockedBy && template.lockedBy !== request.caller.userId) throw new Refusal(423);
    const write = JSON.stringify([request.caller.userId, request.url, lastChange, members]);
    const writeKey = createHash("sha256").update(write).digest("base64");
    const last = lastWrites.get(template.templateId);
    // The same write again, because its answer was lost, and nothing has happened to the template since.
    const isRepeated = last?.writeKey === writeKey && last.lastChange === template.lastChange;
    const changed = store.templates.change(template, {
      ...members,
      ...timeOfChange(template),
    });
    store.afterCommit(() =>
      lastWrites.set(template.templateId, { writeKey, lastChange: changed.lastChange }),
    );
    // While its designer has it, nobody else changes it; with an old time, the design would be refused.
    const isComplete = isRepeated || template.lockedBy || !isOutdated(lastChange, template);
    return isComplete || !lastChange ? changed.lastChange : lastChange;
  }
}

function lengthOf(relations: MergeTemplate[]): number {
  return JSON.stringify(relations).length;
}
