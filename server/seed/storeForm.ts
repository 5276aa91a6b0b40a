/*
 * Turns a short example into a stored document. The values become data entries first, because the
 * title is made from them, and a writer for the author and time then creates the form.
 */
import { expandTemplate } from "../contents/expandTemplate.ts";
import type { Form } from "../records/Form.ts";
import type { FormContent } from "../records/FormContent.ts";
import type { User } from "../records/records.ts";
import type { Template } from "../records/Template.ts";
import type { Store } from "../store/openStore.ts";
import { dataEntries, type Values } from "./dataEntries.ts";
import { writerFor } from "./writerFor.ts";

/**
 * Whatever else an example sets, such as tags or files, replaces the empty defaults.
 */
export interface Example extends Partial<FormContent> {
  author: User;
  template: Template;
  /** When it was written. */
  time: number;
  values: Values;
}

/** Stores an example document. */
export function storeForm(store: Store, { author, template, time, values, ...content }: Example): Form {
  const data = dataEntries(values);
  const sortDate = new Date(time).toISOString();
  // The same moment serves the writer, the sortDate and the lastChange. A template without a
  // titleTpl has an empty pattern expanded.
  return writerFor(store, author, time).create({
    templateId: template.templateId,
    title: expandTemplate(template.titleTpl ?? "", data)[0],
    sortDate,
    lastChange: sortDate,
    parentIds: [],
    divs: [],
    tags: [],
    data,
    files: [],
    ...content,
  });
}
