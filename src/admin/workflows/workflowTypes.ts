/*
 * Binds each kind of workflow to what the admin pages need to show and edit it: the wording and
 * icon, the record class behind it, and the names of its columns. The column lists are put
 * together from shared groups, once, when the module loads. The compiler checks each entry against
 * the interface, and the names of the kinds are derived from the table, so it is the one place to
 * add a kind.
 */
import type { RestStorage } from "../../base/records/RestStorage";
import type { RecordClass } from "../../base/records/record";
import { EmailTask } from "../../data/workflows/EmailTask";
import { FileHook } from "../../data/workflows/FileHook";
import { NotificationTask } from "../../data/workflows/NotificationTask";
import { TagTask } from "../../data/workflows/TagTask";
import type { TaskBase } from "../../data/workflows/TaskBase";
import { TaskManagementTask } from "../../data/workflows/TaskManagementTask";
import { TranslationTask } from "../../data/workflows/TranslationTask";
import { WatchlistTask } from "../../data/workflows/WatchlistTask";
import { Webhook } from "../../data/workflows/Webhook";
import type { Icon } from "../../ui/icons";
import type { WorkflowColumns } from "./workflowColumns";

export interface WorkflowType {
  label: string;
  glyph: Icon;
  /** What its workflows do. */
  title: string;
  /**
   * The class itself, not an instance. Its static `storage()` must offer these four calls, so code
   * that goes through the table can treat all kinds alike.
   */
  Class: RecordClass<TaskBase> & {
    storage(): Pick<RestStorage<TaskBase>, "read" | "create" | "update" | "erase">;
  };
  /** After the row number and the target. */
  columns: readonly (keyof WorkflowColumns)[];
}

/**
 * Without `as const` these groups would be plain `string[]`, and spreading them into `columns`
 * would fail the check against the keys of `WorkflowColumns`.
 */
const occasion = ["trigger", "childTemplates", "filter"] as const;
const recipients = ["userTypes", "userRoles", "users"] as const;
const addresses = ["to", "toKeys", "cc", "ccKeys", "replyTo", "replyToKeys"] as const;
const content = ["subject", "htmlMessage", "includePdf", "includeAttachments", "pdfPages"] as const;
const dates = ["startKey", "startOffset", "dueKey", "dueOffset"] as const;
const format = ["dataFormat", "mapping", "exportFormat", "delimiter", "descriptiveKeys"] as const;
/**
 * Shares "pdfPages" with `content`; an entry that spreads both would list that column twice.
 */
const files = ["attachFiles", "attachPdf", "pdfPages"] as const;
/**
 * For kinds that have all three. The others write out what applies to them, such as "environments"
 * for the watchlist or "isTest" for webhooks.
 */
const scope = ["sharing", "environments", "isTest"] as const;

/** In the order of their buttons. */
export const workflowTypes = {
  notifications: {
    label: "Notifications",
    glyph: "bell",
    title: "Send Notifications",
    Class: NotificationTask,
    columns: [...occasion, ...recipients, "userKeys", "message", ...scope],
  },
  watchlist: {
    label: "Watchlist",
    glyph: "eye",
    title: "Add to Watchlist",
    Class: WatchlistTask,
    columns: [...occasion, ...recipients, "userKeys", "environments"],
  },
  emails: {
    label: "Emails",
    glyph: "envelope",
    title: "Send Emails",
    Class: EmailTask,
    columns: [...occasion, ...recipients, ...addresses, ...content, ...scope],
  },
  taskmanagement: {
    label: "Tasks",
    glyph: "calendar-days",
    title: "Create Tasks",
    Class: TaskManagementTask,
    columns: [...occasion, "taskType", ...recipients, "title", ...dates, "environments"],
  },
  webhook: {
    label: "Webhook",
    glyph: "server",
    title: "Send to REST API Endpoint",
    Class: Webhook,
    columns: [
      ...occasion,
      "url",
      "appendFormId",
      ...format,
      "entity",
      ...files,
      "certificate",
      "headers",
      "credentials",
      "isTest",
    ],
  },
  filehook: {
    label: "File Hook",
    glyph: "download",
    title: "Send to File Storage",
    Class: FileHook,
    columns: [
      ...occasion,
      "server",
      "port",
      ...format,
      ...files,
      "username",
      "password",
      "certificate",
      "isTest",
    ],
  },
  translations: {
    label: "Google Translate",
    glyph: "language",
    title: "Use Google Translate",
    Class: TranslationTask,
    columns: ["fromField", "toField", "language", "sharing", "isTest"],
  },
  tags: {
    label: "Tags",
    glyph: "tag",
    title: "Apply Tags",
    Class: TagTask,
    columns: [...occasion, "unset", "tags", ...scope],
  },
} satisfies Record<string, WorkflowType>;

/**
 * A union of the literal keys. It depends on `satisfies` above: annotating the table as a
 * `Record<string, WorkflowType>` would widen this to `string`.
 */
export type TypeName = keyof typeof workflowTypes;
