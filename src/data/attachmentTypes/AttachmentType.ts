import { flag, list, text } from "../../base/records/fields";
import { record } from "../../base/records/record";
import type { CustomField } from "../lists/CustomField";

/** Something that is noted of each attachment of a type. */
export interface AttachmentField extends CustomField {
  /** What partners may do with it: "none" hides it from them, "readOnly" shows it only. */
  partnerAccessLevel?: string;
}

/** A kind of file that is attached to documents. */
export class AttachmentType extends record({
  id: text(),
  name: text(),
  /** The type that attachments have unless another one is chosen. */
  isDefault: flag(),
  customFields: list<AttachmentField>(),
}) {}
