import type { News } from "../../src/base/calculation/Calculations.ts";
import type { DocumentContent } from "../../src/base/entries/DocumentData.ts";
import { Refusal } from "../base/Refusal.ts";
import { type Results, withResults } from "../contents/refreshDerived.ts";
import type { Template } from "../records/Template.ts";
import { askThread } from "./askThread.ts";
import type { FormAccess } from "./FormAccess.ts";

/** In milliseconds. */
const LONGEST_WORK = 10_000;

interface Input {
  documents: DocumentContent[];
  /** The only fields whose formulas are worked out. */
  targets?: readonly string[];
  /** What they are to follow; without it, everything. */
  news?: News;
}

/**
 * Documents with all that follows from their values. A designer can write formulas that take for ever, so a thread works them
 * out. Where that takes too long, what is missing follows when somebody edits the document.
 */
export function workOut(access: FormAccess, template: Template, input: Input): Results[] {
  try {
    return askThread(access, workOutAll, { ...input, templateId: template.templateId }, [], LONGEST_WORK);
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    const plain = { ...template, calculations: [], conditionalStyles: [] };
    return input.documents.map((each) => ({ data: each.data, title: withResults(each, plain).title }));
  }
}

/** The same, in the thread. */
export function workOutAll(
  { store }: FormAccess,
  { templateId, documents, targets, news }: Input & Pick<Template, "templateId">,
): Results[] {
  const template = store.templates.get(templateId);
  if (!template) throw new Refusal(404);
  return documents.map((document) => withResults(document, template, targets, news));
}
