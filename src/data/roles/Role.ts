import { present } from "../../base/records/checks";
import { flag, list, text } from "../../base/records/fields";
import { record } from "../../base/records/record";
import { restrictor } from "../restrictor";

/** Rights on documents that several users share. */
export class Role extends record(
  {
    roleId: text(undefined, { readOnly: true }),
    /** The dividers that the role is restricted to; all when empty. */
    divs: list<string>(),
    lastChange: text(),
    name: text(undefined, { checks: [present()] }),
    view: text(),
    create: text(),
    edit: text(),
    delete: text(),
    /** Managing who else has access. */
    permit: text(),
    /** The rights hold for documents that meet it, */
    restrictor: restrictor(),
    /** of these templates; of all when empty. */
    templateIds: list<string>(),
    /** Partners get the role together with templates, */
    syncInject: flag(),
    /** and theirs names the one that it was made from. */
    syncInjectOriginId: text(),
  },
  { id: "roleId" },
) {}
