import type { Form } from "../forms/Form.ts";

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
