import { titleOf } from "../../src/base/calculation/applyTpl.ts";
import { ClosedForm } from "../../src/base/calculation/ClosedForm.ts";
import type { DocumentContent } from "../../src/base/entries/DocumentData.ts";
import type { Template } from "../records/Template.ts";
import { beginWith } from "../store/inPortions.ts";
import { copyWith } from "../store/LongMembers.ts";
import type { FormWriter } from "./FormWriter.ts";

/** What a template calls a document, by the results that it holds: a designer can write formulas that take for ever. */
export function titleBy(template: Template, document: DocumentContent): string {
  return titleOf(new ClosedForm(document, { ...template, calculations: [], conditionalStyles: [] })).trim();
}

/** Names the documents that were made before their template said how. Those that have a title keep it. */
export function nameForms(writer: FormWriter, template: Template, before: Template): void {
  const { store, caller } = writer.access;
  beginWith(store, store.forms.each("template", template.templateId, { descending: true }), (form) => {
    const { content, attachments } = form;
    // Those that the server has made are called like their template.
    const title = ["", before.name].includes(content.title) && titleBy(template, content);
    if (title) writer.follow(form, copyWith(content, { title }), attachments, caller.userId);
  });
}
