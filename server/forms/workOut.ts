import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import type { DocumentContent } from "../../src/base/entries/DocumentData.ts";
import { Refusal } from "../http/Refusal.ts";
import { askThread } from "./askThread.ts";
import type { FormAccess } from "./FormAccess.ts";
import { withResults } from "./refreshDerived.ts";

/** In milliseconds. */
const LONGEST_WORK = 10_000;

interface Input {
  templateId: string;
  documents: DocumentContent[];
}

/**
 * The values of documents with all that follows from them. A designer can write formulas that take for ever, so a thread
 * works them out. Where that takes too long, the results follow when somebody edits the document.
 */
export function workOut(access: FormAccess, input: Input): DataEntry[][] {
  try {
    return askThread(access, "workOut", input, [], LONGEST_WORK);
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    return input.documents.map(({ data }) => data);
  }
}

/** The same, in the thread. */
export function workOutAll({ store }: FormAccess, { templateId, documents }: Input): DataEntry[][] {
  const template = store.templates.get(templateId);
  return documents.map((document) => (template ? withResults(document, template) : document.data));
}
