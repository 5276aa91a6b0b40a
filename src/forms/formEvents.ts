import type { Form } from "../data/documents/Form";
import type { MergeResult } from "../data/documents/mergeForms";

/** What follows when a form has been closed. */
export type FollowUpAction =
  | { type: "upload"; form: Form }
  | { type: "open"; formId: string }
  | { type: "newForm"; mergeResult: MergeResult };

export interface OpenOptions {
  /** The page to show first. */
  activePage?: number;
  /** Of values that are there twice, those that came from the server are chosen at first. */
  defaultSelectIncomingData?: boolean;
  noDataViews?: boolean;
  /** The document is shown as it was at this time. */
  version?: string;
}

declare module "../core/app" {
  interface AppEvents {
    /** A document, opened to read unless it lies on this device. */
    openform: [form: Form, options?: OpenOptions];
    /** A document of this device, opened to be filled in. */
    opensavedform: [form: Form, options?: OpenOptions];
    closeform: [actions?: readonly FollowUpAction[]];
  }
}
