import type { SentCaller } from "../session/Caller.ts";
import { findAside } from "../store/findAside.ts";
import type { FormAccess } from "./FormAccess.ts";

/** In bytes: longer documents are put together by a thread, as that takes more than a moment. */
export const MOST_HERE = 100_000;

export interface WorkOrder {
  /** That of the function that does it. */
  name: string;
  input: unknown;
  caller: SentCaller;
  /** The versions of the documents that are read, and of the company's templates. */
  states: (string | undefined)[];
}

/**
 * What a thread makes for the caller of documents as they are now. The request begins anew with it.
 * @param work one of those in `threadWork.ts`
 */
export function askThread<Input, Answer>(
  { store, caller }: FormAccess,
  work: (access: FormAccess, input: Input) => Answer,
  input: Input,
  formIds: readonly string[] = [],
  mostTime?: number,
): Answer {
  const documents = formIds.map((formId) => store.formVersions.lastOrder<string>("form", formId));
  // They say what is hidden from the caller, and what becomes of documents.
  const templates = store.templates
    .where(({ tenantId }) => tenantId === caller.tenantId)
    .map(({ lastChange }) => lastChange);
  const states = [...documents, templates.sort().at(-1)];
  const order: WorkOrder = { name: work.name, input, caller, states };
  return findAside(store, new URL("./threadWork.ts", import.meta.url), order, caller.tenantId, mostTime);
}
