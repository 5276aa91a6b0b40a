/*
 * Stores the error reports that devices post, and trims the store after each post.
 */
import { anyObject, list, takes } from "../base/schemas.ts";
import type { Api } from "../http/Api.ts";
import type { Server } from "../http/Server.ts";
import { withoutLocalFlags } from "../http/withoutLocalFlags.ts";
import { newId } from "../store/newId.ts";

const reports = takes(list(anyObject, { maxItems: 10 }), { bytes: 256 * 1024 });
const KEPT = 1000;

/** Keeps the failures that devices report. */
export function clientErrorRoutes(app: Api, { store }: Server): void {
  app.post("/error", { ...reports, config: { open: true } }, async ({ body }) => {
    // The errorId is set last, so it replaces one that a device sends.
    for (const error of body) store.clientErrors.put({ ...withoutLocalFlags(error), errorId: newId() });
    // In descending order, skip passes over the 1000 to keep. With 1003 stored, the loop removes
    // 3.
    for (const old of store.clientErrors.each("all", "", { descending: true, skip: KEPT }))
      store.clientErrors.remove(String(old.errorId));
    return {};
  });
}
