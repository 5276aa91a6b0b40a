/*
 * Reads and stores the account settings that are sent as JSON: general settings, database exports,
 * and the mappings for imports and exports. The first two share one record per tenant, so each PUT
 * spreads the stored record before its own part and leaves the other part as it was. Passwords in
 * connection strings are replaced by masks before storing, and the secrets behind them go into the
 * same record. The mappings are separate collections with routes of their own from
 * `serveCollection`.
 */
import type { FastifyReply } from "fastify";
import { Type } from "typebox";
import { SecretMasks } from "../admin/sealSecrets.ts";
import { list, object, raw, some, takes, text, texts, withOthers } from "../base/schemas.ts";
import type { Api } from "../http/Api.ts";
import { jsonText } from "../http/jsonText.ts";
import type { Server } from "../http/Server.ts";
import type { AccountSettings } from "../records/records.ts";
import type { Caller } from "../session/Caller.ts";
import { mustKnowIds } from "../templates/mustKnowIds.ts";
import { serveCollection } from "./serveCollection.ts";

const sentExports = withOthers(list(some({ connectionString: text, templateIds: texts })));
/** As long as the body lets it be. */
const encodedFile = Type.String({ maxLength: 256 * 1024 });
const mapping = { name: text, templateId: text, map: list(object({ sourceKey: text, targetKey: text })) };

/** In a connection string: bare, in braces or in quotes. The limits end the search for a mark that never comes. */
const PASSWORD =
  /(\b(?:pwd|password)\s*=\s*)(\{(?:[^}]|\}\}){0,999}\}|"(?:[^"]|""){0,999}"|'(?:[^']|''){0,999}'|[^;]*)/gi;

/** Settings of an account that its administrators write as JSON. */
export function rawSettingRoutes(app: Api, { store, vault }: Server): void {
  app.get("/tenant/settings", async ({ caller }, reply) => sendGeneral(reply, settingsOf(caller)));

  app.put("/tenant/settings", takes(raw), async ({ caller, body, headers }, reply) => {
    // A string that was sent as JSON is not bare text and is returned as JSON later. The mark is
    // written anew with each PUT, so it can't outlive the text it was set for.
    const isBareText = typeof body === "string" && !headers["content-type"]?.includes("json");
    return sendGeneral(
      reply,
      store.accountSettings.put({ ...settingsOf(caller), general: body, isBareText }),
    );
  });

  app.get("/account/odbcexports", async ({ caller }) => settingsOf(caller).databaseExports);

  app.put("/account/odbcexports", takes(sentExports), async ({ caller, body }) => {
    const stored = settingsOf(caller);
    // Starts from the stored secrets and gathers those of each export in turn, so `masks.secrets`
    // must be read only after the mapping below.
    const masks = new SecretMasks(vault, stored.secrets);
    const templatesOf = (exports: AccountSettings["databaseExports"]) => ({
      templateIds: exports.flatMap((each) => each.templateIds ?? []),
    });
    mustKnowIds(store, caller, templatesOf(body), templatesOf(stored.databaseExports));
    // In "Server=x;Pwd=abc;Db=y" just "abc" is replaced, since the first group keeps "Pwd=" as it
    // was typed. A value in braces or quotes may itself contain a semicolon. An export without a
    // connection string passes unchanged.
    const databaseExports = body.map((sent) => {
      const masked = sent.connectionString?.replace(
        PASSWORD,
        (_, name, secret) => name + masks.maskFor(secret),
      );
      return { ...sent, connectionString: masked };
    });
    return store.accountSettings.put({ ...stored, databaseExports, secrets: masks.secrets }).databaseExports;
  });

  serveCollection(app, store.imports, {
    path: "/import/mappings",
    body: withOthers(some({ ...mapping, divs: texts, defaultTemplateId: text })),
    readers: [],
    writers: [],
    defaults: { divs: [] },
    // A `templateId` goes before a `defaultTemplateId` that was sent with it; the latter counts
    // only when there is no `templateId`.
    beforeStoring: (item) => ({ ...item, defaultTemplateId: item.templateId ?? item.defaultTemplateId }),
  });

  /** Whoever sets up workflows chooses from these. */
  serveCollection(app, store.exportMappings, {
    path: "/export/mappings",
    body: withOthers(some({ ...mapping, xmlSchemasEncoded: list(encodedFile) })),
    readers: ["WorkflowAdmin"],
    writers: [],
  });

  function settingsOf(caller: Caller): AccountSettings {
    // The four routes on the settings record all come through here before they read or write, so
    // this one check guards them.
    caller.mustHave();
    const { tenantId } = caller;
    return store.accountSettings.get(tenantId) ?? { tenantId, general: {}, databaseExports: [] };
  }
}

function sendGeneral(reply: FastifyReply, { general, isBareText }: AccountSettings): FastifyReply {
  return isBareText ? reply.type("text/plain; charset=utf-8").send(general) : jsonText(reply, general);
}
