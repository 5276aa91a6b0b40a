import { list, text } from "../../base/records/fields";
import { record } from "../../base/records/record";
import { records } from "../../base/records/records";
import { ImportLog } from "./ImportLog";

/** A way to make documents of other data. */
export class Import extends record(
  {
    importId: text(),
    divs: list<string>(),
    name: text(),
    /** The template of the documents that it makes. */
    defaultTemplateId: text(),
    tenantId: text(),
    logs: records(() => ImportLog),
  },
  { id: "importId", undeclared: "keep" },
) {}
