import type { DocumentContent } from "../../src/base/entries/DocumentData.ts";
import type { CalculatedDocument } from "../../src/base/templates/formulaTimes.ts";
import type { FormContent } from "../contents/FormContent.ts";
import { withResults } from "../contents/refreshDerived.ts";
import { Refusal } from "../http/Refusal.ts";
import { askThread } from "./askThread.ts";
import type { FormAccess } from "./FormAccess.ts";

/** In milliseconds. */
const LONGEST_WORK = 10_000;

interface Input {
  templateId: string;
  documents: (DocumentContent & CalculatedDocument)[];
  /** The only formulas to work out, with those that follow from them. */
  changed?: readonly string[];
}

type Values = Pick<FormContent, "data" | "calculated">;

/**
 * The values of documents with all that follows from them. A designer can write formulas that take for ever, so a thread
 * works them out. Where that takes too long, the results follow when somebody edits the document.
 */
export function workOut(access: FormAccess, input: Input): Values[] {
  try {
    return askThread(access, "workOut", input, [], LONGEST_WORK);
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    return input.documents.map(({ data }) => ({ data }));
  }
}

/** The same, in the thread. */
export function workOutAll({ store }: FormAccess, { templateId, documents, changed }: Input): Values[] {
  const template = store.templates.get(templateId);
  return documents.map((document) => {
    return template ? withResults(document, template, changed) : { data: document.data };
  });
}
