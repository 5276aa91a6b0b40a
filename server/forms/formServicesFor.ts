import type { FastifyRequest } from "fastify";
import type { Store } from "../store/openStore.ts";
import { FormViews } from "./FormViews.ts";
import { FormWriter } from "./FormWriter.ts";

/** What a request about documents needs: the caller's rights, and the means to read and write within them. */
export function formServicesFor(store: Store, request: FastifyRequest) {
  const views = new FormViews(store, request);
  return { access: views.access, views, writer: new FormWriter(views.access) };
}
