import { textColor } from "../../base/colors/textColor";
import { present } from "../../base/records/checks";
import { derived, flag, list, text } from "../../base/records/fields";
import { record } from "../../base/records/record";

/** A mark that users set on documents. */
export class Tag extends record(
  {
    tagId: text(undefined, { readOnly: true }),
    /** The company whose tag it is. */
    tenantId: text(undefined, { readOnly: true }),
    /** The dividers that the tag is restricted to; all when empty. */
    divs: list<string>(),
    lastChange: text(),
    name: text(undefined, { checks: [present()] }),
    /** Shown in place of the name. */
    icon: text(),
    /** Of the tags of one group, a document has one at most. */
    group: text(),
    /** "#" and three or six hexadecimal digits. */
    bgColor: text(),
    color: derived(({ bgColor }: { bgColor?: string }) => textColor(bgColor)),
    /** The tag goes when the document is edited, */
    clearOnEdit: flag(),
    /** or when it has come from a partner. */
    clearOnSync: flag(),
    /** Nobody can edit a document while it has the tag. */
    lockForm: flag(),
    /** Everybody may set the tag; otherwise users with one of these roles, and these users. */
    authorizeAll: flag(),
    userRoleIds: list<string>(),
    authorizations: list<string>(),
    /** The templates that the tag applies to; all when empty. */
    templateIds: list<string>(),
    /** Partners get the tag together with templates, */
    syncInject: flag(),
    /** and theirs names the one that it was made from. */
    syncInjectOriginId: text(),
  },
  { id: "tagId" },
) {}
