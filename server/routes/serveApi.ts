/*
 * Puts together the API on one Fastify instance: first the steps that concern requests in general,
 * such as sessions, checks, transactions and limits, then the routes family by family. Fastify
 * runs hooks of the same phase in the order in which they were added, so the order of the calls is
 * part of the behaviour. The families share one `server` object, through which they reach the same
 * store.
 */
import type { FastifyInstance } from "fastify";
import type { Api, SchemaTypes } from "../http/Api.ts";
import { checkRequests } from "../http/checkRequests.ts";
import { limitRequests } from "../http/limitRequests.ts";
import { queueLongBodies } from "../http/queueLongBodies.ts";
import type { Server } from "../http/Server.ts";
import { transactRequests } from "../http/transactRequests.ts";
import { requireSession } from "../session/requireSession.ts";
import { carryOutRequests } from "../watch/carryOut.ts";
import { accountRoutes } from "./account.ts";
import { attachmentRoutes } from "./attachments.ts";
import { categoryRoutes } from "./categories.ts";
import { chatRoutes } from "./chat.ts";
import { clientErrorRoutes } from "./clientErrors.ts";
import { dataViewRoutes } from "./dataViews.ts";
import { exportRoutes } from "./exports.ts";
import { fileRoutes } from "./files.ts";
import { formGroupRoutes } from "./formGroups.ts";
import { formMarkRoutes } from "./formMarks.ts";
import { formMergeRoutes } from "./formMerge.ts";
import { formSharingRoutes } from "./formSharing.ts";
import { formRoutes } from "./forms.ts";
import { importRoutes } from "./imports.ts";
import { listRoutes } from "./lists.ts";
import { mapRoutes } from "./maps.ts";
import { notificationRoutes, watchlistRoutes } from "./notifications.ts";
import { partnerRoutes } from "./partners.ts";
import { rawSettingRoutes } from "./rawSettings.ts";
import { reportFileRoutes } from "./reportFiles.ts";
import { reportRoutes } from "./reports.ts";
import { roleRoutes } from "./roles.ts";
import { savedFilterRoutes } from "./savedFilters.ts";
import { sharedCollectionRoutes } from "./sharedCollections.ts";
import { tagRoutes } from "./tags.ts";
import { taskStatusRoutes, taskTypeRoutes } from "./taskSettings.ts";
import { taskRoutes } from "./tasks.ts";
import { templateMergeRoutes } from "./templateMerge.ts";
import { templateSettingRoutes } from "./templateSettings.ts";
import { templateRoutes } from "./templates.ts";
import { tenantRoutes } from "./tenants.ts";
import { userSettingRoutes } from "./userSettings.ts";
import { userInfoRoutes, userRoutes } from "./users.ts";
import { workflowRoutes } from "./workflows.ts";

/**
 * A family is served only when it is on this list; the import alone does nothing. Some return
 * nothing and others may return a promise, hence `unknown`: the loop awaits either.
 */
const families: ((app: Api, server: Server) => unknown)[] = [
  accountRoutes,
  attachmentRoutes,
  categoryRoutes,
  chatRoutes,
  clientErrorRoutes,
  dataViewRoutes,
  exportRoutes,
  fileRoutes,
  formGroupRoutes,
  formMarkRoutes,
  formMergeRoutes,
  formRoutes,
  formSharingRoutes,
  importRoutes,
  listRoutes,
  mapRoutes,
  notificationRoutes,
  partnerRoutes,
  reportFileRoutes,
  rawSettingRoutes,
  reportRoutes,
  roleRoutes,
  savedFilterRoutes,
  sharedCollectionRoutes,
  tagRoutes,
  taskRoutes,
  taskStatusRoutes,
  taskTypeRoutes,
  templateMergeRoutes,
  templateRoutes,
  templateSettingRoutes,
  tenantRoutes,
  userInfoRoutes,
  userRoutes,
  userSettingRoutes,
  watchlistRoutes,
  workflowRoutes,
];

/** Everything under /api/. Nothing of it is kept by browsers. */
export async function serveApi(api: FastifyInstance, server: Server): Promise<void> {
  // Added first, so that a request which a later step turns down has the header, too. The `void`
  // matters: a Fastify reply can be awaited and is done only when the response is, so a hook that
  // returned it would wait for an answer that nobody gets to send.
  api.addHook("onRequest", async (_request, reply) => void reply.header("cache-control", "no-store"));
  requireSession(api, server.store);
  queueLongBodies(api, server.files.folder);
  checkRequests(api);
  transactRequests(api, server.store);
  carryOutRequests(api, server.holdUps);
  limitRequests(api);
  // Families are added one at a time, and an error in one rejects the whole call.
  // `withTypeProvider` changes only the types; the routes land on the same instance.
  for (const addRoutes of families) await addRoutes(api.withTypeProvider<SchemaTypes>(), server);
}
