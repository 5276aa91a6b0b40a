import type { DataEntry } from "../base/entries/DataEntry";
import type { FormIO } from "../data/remoteForms/FormIO";
import type { Template } from "../data/templates/Template";
import type { NewFormChoice } from "../forms/newDocuments/getNewFormOptions";
import type { IconName } from "../ui/icons";
import type { Directory } from "../ui/screens";
import type { AccessInputs } from "./access/AccessController";
import type { ErrorLogInputs } from "./access/ErrorLog";
import type { DownloadsInputs } from "./exports/DownloadsController";
import type { FormGroupSelectInputs } from "./groups/FormGroupSelectController";
import type { HistoryInputs } from "./history/HistoryController";
import type { InboxInputs } from "./inbox/InboxController";
import type { NewFormInputs } from "./newform/NewFormController";
import type { PrefillEditorInputs } from "./newform/PrefillEditorController";
import type { RowPickerInputs } from "./newform/RowPickerController";
import type { BatchSharingInputs } from "./sharing/BatchSharingController";
import type { SharingInputs } from "./sharing/SharingController";

/** A file that the server is asked to make: the body goes to "export/", the kind and "/". */
export interface ExportJob {
  kind: "pdf" | "file" | "xls" | "excel/forms" | "excel/exportcolumnsdataview";
  body: object;
  icon: IconName;
  description?: string;
}

/** An e-mail as the user has composed it. */
export interface EmailData {
  from?: string;
  to: readonly string[];
  cc: readonly string[];
  bcc: readonly string[];
  subject?: string;
  message?: string;
  language?: string;
  /** The pages to print; all when empty. */
  printRangePageIds: readonly string[];
  attachmentIds: readonly string[];
}

export interface EmailInputs extends Partial<Pick<EmailData, "from" | "to" | "cc" | "subject" | "message">> {
  title?: string;
  forms: readonly FormIO[];
  /** Those of the documents, each once. */
  templates: readonly Template[];
  /** Fails when the server doesn't take the e-mail. */
  send(email: EmailData): Promise<void>;
}

/** What a notification is about. */
export interface NotificationTarget {
  targetType: string;
  formIds: readonly string[];
}

declare module "../ui/screens/directory" {
  interface Screens {
    /** Fills the panel at the portal's right edge, and lives as long as the portal, hidden or not. */
    "vexo-inbox": { inputs: InboxInputs; answer: undefined };
    /** There is one such window. Each opening brings the jobs that it is to create, if any. */
    downloads: { inputs: DownloadsInputs; answer: undefined };
    email: { inputs: EmailInputs; answer: undefined };
    "vexo-form-manage-access": { inputs: AccessInputs; answer: undefined };
    /** Returns whether to try again. */
    "vexo-access-errorlog": { inputs: ErrorLogInputs; answer: boolean };
    "vexo-form-sharing": { inputs: SharingInputs; answer: undefined };
    "vexo-form-batchsharing": { inputs: BatchSharingInputs; answer: undefined };
    /** One step of `NewForm.create`, which is the way to a new document. */
    "vexo-newform": { inputs: NewFormInputs; answer: NewFormChoice };
    /** Returns the values that all documents of a batch start with. */
    "vexo-mergeeditor": { inputs: PrefillEditorInputs; answer: DataEntry[] };
    /** Returns the key paths of the rows that the user picks. */
    "vexo-pluckmerge-dialog": { inputs: RowPickerInputs; answer: readonly string[] };
    "vexo-imports": { inputs: undefined; answer: undefined };
    "vexo-formgroupselect": { inputs: FormGroupSelectInputs; answer: undefined };
    /** Returns the time stamp of the version that the user wants to see. */
    "vexo-form-history": { inputs: HistoryInputs; answer: string };
  }
}

export const documentScreens = {
  "vexo-newform": () => import("./newform/NewForm"),
  "vexo-mergeeditor": () => import("./newform/PrefillEditor"),
  "vexo-pluckmerge-dialog": () => import("./newform/RowPicker"),
  "vexo-formgroupselect": () => import("./groups/FormGroupSelect"),
  "vexo-form-history": () => import("./history/History"),
  "vexo-form-manage-access": () => import("./access/AccessWindow"),
  "vexo-access-errorlog": () => import("./access/ErrorLog"),
  "vexo-form-sharing": () => import("./sharing/SharingWindow"),
  "vexo-form-batchsharing": () => import("./sharing/BatchSharingWindow"),
  "vexo-imports": () => import("./imports/ImportsWindow"),
  "vexo-inbox": () => import("./inbox/Inbox"),
  downloads: () => import("./exports/DownloadsWindow"),
  email: () => import("./email/EmailWindow"),
} satisfies Directory;
