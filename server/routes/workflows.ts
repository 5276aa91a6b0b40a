/*
 * Registers the routes for workflows, for the fixed choices their settings offer, and for
 * spreadsheet templates and imports. The eight kinds of workflow share one store, and the kind in
 * the path tells them apart: it is compared with a record's own kind and written onto every
 * workflow that is stored. A write passes the checks on ownership, target and fields before its
 * secrets are sealed. The lists of choices are constants and need no store.
 */
import { Type } from "typebox";
import { mustNameFields } from "../admin/mustNameFields.ts";
import { sealSecrets, withKnownMasks } from "../admin/sealSecrets.ts";
import { sentRestrictor } from "../admin/sentRestrictor.ts";
import { withPresentNames } from "../admin/tagsInFilters.ts";
import { Refusal } from "../base/Refusal.ts";
import { list, number, object, prose, some, text, texts, withOthers } from "../base/schemas.ts";
import type { Api } from "../http/Api.ts";
import type { Server } from "../http/Server.ts";
import type { Workflow } from "../records/records.ts";
import { mustBeOwn } from "../templates/handedOn.ts";
import { serveCollection } from "./serveCollection.ts";

const kinds = ["email", "notification", "watchlist", "tag", "taskmanagement", "sftp", "http", "translation"];

/**
 * Path, then label, then value. A request for workflows/tenantSharingMode gets two entries in the
 * order written here: name "None" with value 0, and name "Copy To Partners" with value 1.
 */
const choices: Record<string, Record<string, string | number>> = {
  "workflows/tenantSharingMode": { None: 0, "Copy To Partners": 1 },
  "workflows/trigger": {
    Create: "create",
    Edit: "edit",
    Delete: "delete",
    "Create Child": "createChild",
    Share: "share",
    Tag: "tag",
    Untag: "untag",
  },
  "workflows/recipient": {
    Owner: "owner",
    "Last Editor": "editor",
    Watchers: "watchers",
    Partner: "partner",
  },
  "workflows/environments": { All: 0, Production: 1, Test: 2 },
  "export/settings/formats": { Json: "json", Xml: "xml", Csv: "csv" },
  "export/settings/types": {
    Structured: "structured",
    "Key-Value List": "keyValue",
    "Custom Field Mapping": "mapping",
  },
};

const sentWorkflow = withOthers(
  some({
    targetType: Type.Enum(["client", "template", "tag"]),
    targetId: text,
    triggers: list(Type.Union([text, number])),
    restrictor: sentRestrictor,
    childTemplateIds: texts,
    tagIds: texts,
    userIds: texts,
    userRoleIds: texts,
    taskEventTypeId: text,
    exportMappingId: text,
    password: text,
    credentials: texts,
    headers: texts,
    message: prose,
  }),
);

/** What is to happen when documents change, and what its settings can be. This server only keeps them. */
export function workflowRoutes(app: Api, { store, vault }: Server): void {
  for (const kind of kinds)
    serveCollection<Workflow>(app, store.workflows, {
      path: `/task/${kind}`,
      body: sentWorkflow,
      readers: ["WorkflowAdmin"],
      writers: ["WorkflowAdmin"],
      hidden: ["kind", "secrets"],
      // Without a targetType in the query the kind alone decides. With one, both must match: under
      // /task/email, a query for "template" passes over an email workflow whose target is a
      // "client".
      concerns: (workflow, _caller, { targetType }) =>
        workflow.kind === kind && (!targetType || workflow.targetType === targetType),
      beforeMerging: (sent, stored) => withKnownMasks(vault, sent, stored),
      beforeStoring(workflow, caller, stored) {
        // An existing workflow is judged as it is stored, not as it was sent, so that a changed
        // field in the body cannot sway the check. A new one has only itself to go by.
        mustBeOwn(stored ?? workflow);
        // An empty string is refused like a missing value.
        if (!workflow.targetType || !workflow.targetId) throw new Refusal(400, "A workflow needs a target.");
        mustNameFields(store, caller, workflow, stored);
        const restrictor = withPresentNames(store, caller.tenant, workflow);
        // The spread comes first, so that the kind of the path and the restrictor from above win
        // over what was sent, and a sent syncInjectOriginId is dropped.
        return sealSecrets(vault, { ...workflow, restrictor, kind, syncInjectOriginId: undefined }, stored);
      },
      afterRemoving: mustBeOwn, // its refusal undoes the deletion
    });

  for (const [path, values] of Object.entries(choices))
    app.get(`/${path}`, async () => Object.entries(values).map(([name, value]) => ({ name, value })));

  serveCollection(app, store.excelTemplates, {
    path: "/exports/excel/templates",
    body: withOthers(
      some({ name: text, templateId: text, category: text, columns: list(object({ key: text, text })) }),
    ),
    writers: ["TemplateDesign"],
  });
  serveCollection(app, store.imports, {
    path: "/import",
    body: withOthers(some({ name: text, divs: texts, defaultTemplateId: text })),
    readers: ["ImportAdmin"],
    writers: ["ImportAdmin"],
    defaults: { divs: [] },
  });
}
