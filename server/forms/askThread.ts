import { findAside } from "../store/findAside.ts";
import type { FormAccess } from "./FormAccess.ts";
import type { ThreadWork, WorkOrder } from "./threadWork.ts";

/** In bytes: longer documents are put together by a thread, as that takes more than a moment. */
export const MOST_HERE = 100_000;

/** What a thread makes for the caller of documents as they are now. The request begins anew with it. */
export function askThread<Name extends keyof ThreadWork>(
  { store, caller }: FormAccess,
  name: Name,
  input: Parameters<ThreadWork[Name]>[1],
  formIds: readonly string[] = [],
  mostTime?: number,
): ReturnType<ThreadWork[Name]> {
  const documents = formIds.map((formId) => store.formVersions.lastOrder<string>("form", formId));
  // They say what is hidden from the caller, and what becomes of documents.
  const templates = store.templates
    .where(({ tenantId }) => tenantId === caller.tenantId)
    .map(({ lastChange }) => lastChange);
  const order: WorkOrder = { name, input, caller, states: [...documents, templates.sort().at(-1)] };
  return findAside(store, new URL("./threadWork.ts", import.meta.url), order, caller.tenantId, mostTime);
}
