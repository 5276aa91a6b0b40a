import { list, text, value } from "../../base/records/fields";
import type { RestStorage } from "../../base/records/RestStorage";
import { record } from "../../base/records/record";
import { apiStorage } from "../apiStorage";

/** A way to make documents of other data. */
export class Import extends record(
  {
    importId: text(),
    divs: list<string>(),
    name: text(),
    /** The template of the documents that it makes. */
    defaultTemplateId: text(),
    logs: value<unknown>(),
  },
  { id: "importId", undeclared: "keep" },
) {
  static storage(): RestStorage<Import> {
    return apiStorage("import/");
  }
}
