import type { Form } from "../records/Form.ts";
import type { Store } from "../store/openStore.ts";

const content = {
  templateId: "t",
  title: "",
  sortDate: "",
  lastChange: "",
  parentIds: [],
  tags: [],
  divs: [],
  files: [],
};
const blank = {
  tenantId: "c",
  watchers: [],
  grants: [],
  taggedBy: {},
  groupIds: [],
  attachments: [],
  shares: [],
};

/** A document with these texts in the rows of a table. */
export const documentOf = (texts: string[]): Form => ({
  ...blank,
  formId: "f",
  content: { ...content, data: texts.map((v, at) => ({ k: `rows.${at}.remark`, v })) },
});

/** Stores a document as its editors do. */
export function putWithVersion({ forms, formVersions }: Store, form: Form, timestamp: string): void {
  const { formId, tenantId, content } = form;
  formVersions.put({ versionId: timestamp, formId, tenantId, userId: "u", timestamp, content });
  forms.put(form);
}
