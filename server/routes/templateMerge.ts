import { clock } from "../../src/base/dates/clock.ts";
import { Const } from "../../src/base/reference/Const.ts";
import type { Api, ApiRequest } from "../http/Api.ts";
import { jsonText } from "../http/jsonText.ts";
import { Refusal } from "../http/Refusal.ts";
import { takes } from "../http/schemas.ts";
import { withDefaults } from "../http/withDefaults.ts";
import { withoutLocalFlags } from "../http/withoutLocalFlags.ts";
import type { Server } from "../Server.ts";
import { mustKnowIds } from "../session/mustKnowIds.ts";
import { noRelation } from "../templates/noRelation.ts";
import { sentMergeSettings, sentMergeTemplate } from "../templates/sentTemplate.ts";
import type { MergeTemplate, Template } from "../templates/Template.ts";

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

/** Which documents can be made from those of a template, and how. Kept apart from the designer's own changes. */
export function templateMergeRoutes(app: Api, { store }: Server): void {
  for (const [name, values] of Object.entries(choices))
    app.get(`/template/merge/${name}`, async () =>
      Object.entries(values).map(([name, value]) => ({ name, value })),
    );

  app.get("/template/:templateId/merge/settings", async (request) => origin(request).mergeSettings);

  app.put("/template/:templateId/merge/settings", takes(sentMergeSettings), async (request) => {
    const mergeSettings = withDefaults(withoutLocalFlags(request.body), { ...noRelation, target: 0 });
    const { lastChange } = change(request, { mergeSettings });
    return { ...mergeSettings, lastChange };
  });

  app.get("/template/:templateId/merge/templates", async (request) => origin(request).mergeTemplates);

  app.put("/template/:templateId/merge/templates/:targetId", takes(sentMergeTemplate), async (request) => {
    const { targetId } = request.params;
    mustKnowIds(store, request.caller, request.body);
    const sent = { ...withoutLocalFlags(request.body), targetId };
    const relation: MergeTemplate = withDefaults(sent, { ...noRelation, targetId, templateId: "" });
    const others = origin(request).mergeTemplates;
    const isKnown = others.some((each) => each.targetId === targetId);
    const mergeTemplates = isKnown
      ? others.map((each) => (each.targetId === targetId ? relation : each))
      : [...others, relation];
    return { ...relation, lastChange: change(request, { mergeTemplates }).lastChange };
  });

  app.delete("/template/:templateId/merge/templates/:targetId", async (request, reply) => {
    const others = origin(request).mergeTemplates.filter((each) => each.targetId !== request.params.targetId);
    return jsonText(reply, change(request, { mergeTemplates: others }).lastChange);
  });

  function origin({ caller, params }: ApiRequest): Template {
    caller.mustHave("TemplateDesign");
    const template = store.templates.get(params.templateId);
    if (template?.tenantId !== caller.tenantId || !template)
      throw new Refusal(404, "This template doesn't exist any more.");
    return template;
  }

  /** Other devices fetch the template again; the one that sent the change learns the new time from the answer. */
  function change(request: ApiRequest, members: Partial<Template>): Template {
    const template = origin(request);
    // Whoever designs it would send the relations of before.
    if (template.lockedBy && template.lockedBy !== request.caller.userId) throw new Refusal(423);
    return store.templates.change(template, {
      ...members,
      lastChange: new Date(clock.now()).toISOString(),
    });
  }
}
