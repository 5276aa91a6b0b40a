import type { AbstractForm } from "../../data/documents/AbstractForm";
import type { Template } from "../../data/templates/Template";

/** What the window of attachments is opened for. */
export interface AttachmentsInputs {
  /** None for the template's own attachments. */
  form?: AbstractForm;
  /** The document's template unless given. */
  template?: Template;
  /** The data key of the field that the window is for; without one, all attachments are shown. */
  key?: string;
  /** Nothing can be uploaded or deleted. */
  readOnly?: boolean;
  /** The document is open to be filled in. */
  isFormEditingMode?: boolean;
  /** The designer works on the template's own attachments. */
  isDesignMode?: boolean;
  /** Who else sees what is uploaded, until the user decides otherwise. */
  passToChildren?: boolean;
  passToPartners?: boolean;
  /** Fetches the document's attachments from the server in place of reading them in the document. */
  fetchFromServer?: boolean;
  /** Called at once when files came or went, with the data keys of the fields that they belong to. */
  onChanged?: (keys: readonly string[]) => unknown;
}
