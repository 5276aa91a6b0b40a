import { list, text } from "../../base/records/fields";
import { record } from "../../base/records/record";
import type { CustomField } from "../lists/CustomField";

/** A kind of file that is attached to documents. */
export class AttachmentType extends record({
  id: text(),
  name: text(),
  /** What is noted of each attachment of this kind. */
  customFields: list<CustomField>(),
}) {}
