import { clock } from "../../src/base/dates/clock.ts";
import { withDefaults } from "../http/withDefaults.ts";
import { withoutLocalFlags } from "../http/withoutLocalFlags.ts";
import type { DataEntry, FileRef, FormContent } from "./Form.ts";

/** What clients get with a document and send back, but the server alone decides. */
const decidedHere = new Set([
  ...["formId", "lockedBy", "editable", "permissible", "permitted", "watching", "formGroupIds"],
  ...["templateName", "thumbnail", "tagInfo", "accessRestriction", "attachments", "partners", "sync"],
  ...["hasTree", "children", "leaf"],
]);

/** The content of a document as a client sent it. */
export function contentFrom(body: unknown): FormContent {
  const now = new Date(clock.now()).toISOString();
  const members = Object.entries(withoutLocalFlags(body)).filter(([member]) => !decidedHere.has(member));
  const sent = withDefaults(Object.fromEntries(members), {
    templateId: "",
    title: "",
    lastChange: now,
    sortDate: now,
    parentIds: [] as string[],
    divs: [] as string[],
    tags: [] as string[],
    data: [] as DataEntry[],
    files: [] as FileRef[],
  });
  return {
    ...sent,
    data: sent.data.filter((entry) => typeof entry?.k === "string"),
    files: sent.files.filter((file) => typeof file?.key === "string").map(withoutAddress),
  };
}

/** Addresses of files are made anew for everybody who reads the document. */
function withoutAddress({ url, ...file }: FileRef): FileRef {
  return file;
}
