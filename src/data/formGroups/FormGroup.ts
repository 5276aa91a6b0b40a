import { list, text } from "../../base/records/fields";
import { record } from "../../base/records/record";

/** A group that the user may put documents into. */
export class FormGroup extends record(
  {
    formGroupId: text(undefined, { readOnly: true }),
    name: text(),
    description: text(),
    /** The templates whose documents it takes; all when empty. */
    templateIds: list<string>(),
  },
  { id: "formGroupId" },
) {}
