import type { Api } from "../http/Api.ts";
import { anything, list, some, text, texts } from "../http/schemas.ts";
import { serveCollection } from "../http/serveCollection.ts";
import type { Server } from "../Server.ts";
import type { Item } from "../store/Collection.ts";
import type { Workflow } from "../store/records.ts";

const kinds = ["email", "notification", "watchlist", "tag", "taskmanagement", "sftp", "http", "translation"];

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

const mask = "*****";

/** What is to happen when documents change, and what its settings can be. This server only keeps them. */
export function workflowRoutes(app: Api, { store }: Server): void {
  for (const kind of kinds)
    serveCollection(app, store.workflows, {
      path: `/task/${kind}`,
      body: some({
        targetType: text,
        targetId: text,
        password: text,
        credentials: list(anything),
        headers: texts,
      }),
      readers: ["WorkflowAdmin"],
      writers: ["WorkflowAdmin"],
      defaults: { targetType: "", targetId: "" },
      concerns: (workflow, _caller, { targetType }) =>
        workflow.kind === kind && (!targetType || workflow.targetType === targetType),
      beforeStoring: (workflow) => withoutSecrets({ ...workflow, kind }),
    });

  for (const [path, values] of Object.entries(choices))
    app.get(`/${path}`, async () => Object.entries(values).map(([name, value]) => ({ name, value })));

  serveCollection(app, store.exportMappings, {
    path: "/export/mappings",
    body: some({ name: text }),
    writers: ["WorkflowAdmin"],
  });
  serveCollection(app, store.excelTemplates, {
    path: "/exports/excel/templates",
    body: some({ name: text }),
    writers: ["TemplateDesign"],
  });
  serveCollection(app, store.imports, {
    path: "/import",
    body: some({ name: text, divs: texts }),
    readers: ["ImportAdmin"],
    writers: ["ImportAdmin"],
    defaults: { divs: [] },
  });
  serveCollection(app, store.watchlistRules, {
    path: "/watchlist/rules",
    body: some({ name: text }),
    concerns: (rule, caller) => rule.userId === caller.userId,
    beforeStoring: (rule, { userId }) => ({ ...rule, userId }),
  });
}

/** Nothing is ever sent from here, so that there is a password is all that has to be known. */
function withoutSecrets({ password, credentials, headers, ...workflow }: Workflow): Workflow {
  return {
    ...workflow,
    ...(password ? { password: mask } : {}),
    ...(Array.isArray(credentials) ? { credentials: credentials.map((text) => text && mask) } : {}),
    ...(Array.isArray(headers) ? { headers: headers.map(maskHeader) } : {}),
  } as Item & Workflow;
}

function maskHeader(header: unknown): string {
  return `${String(header).split(":")[0].replace(/\*+$/, "")}: ${mask}`;
}
