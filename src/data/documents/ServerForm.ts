import { loaded } from "../../base/records/records";
import type { FileRef } from "../files/FileRef";
import { Form } from "./Form";

/** A document as the server sends it. */
export interface ServerForm {
  formId?: string;
  files?: FileRef[];
  templateId?: string;
  templateChange?: string;
  begunWith?: string;
  /** Of a new one that goes on with the results of another: when these were worked out. */
  resultsAsOf?: string;
  [member: string]: unknown;
}

/** A new record of a document, which is in no collection yet. The storage of this device gives it an id of its own. */
export function toLocalForm({ id, heldFor, ...document }: ServerForm): Form {
  return new Form(loaded(Form, document).getData());
}
