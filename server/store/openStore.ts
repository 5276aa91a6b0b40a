import { mkdirSync } from "node:fs";
import { join } from "node:path";
import type { StoredFile } from "../files/StoredFile.ts";
import type { Attachment, Form, FormVersion } from "../forms/Form.ts";
import type { List, ListChange } from "../lists/List.ts";
import type { Template } from "../templates/Template.ts";
import { Collection, type Item } from "./Collection.ts";
import type {
  AttachmentType,
  FormGroup,
  Notification,
  Owned,
  Partnership,
  Password,
  PasswordReset,
  Role,
  SavedFilter,
  Session,
  StoredDataView,
  Tag,
  Tenant,
  User,
  Workflow,
} from "./records.ts";

/** Everything the server keeps, one file for each collection. */
export type Store = ReturnType<typeof openStore>;

export function openStore(folder: string) {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const collections: { write(): Promise<void> }[] = [];

  function open<T extends Item>(name: string, idName: keyof T & string): Collection<T> {
    const collection = new Collection<T>(join(folder, `${name}.json`), idName);
    collections.push(collection);
    return collection;
  }

  return {
    tenants: open<Tenant>("tenants", "tenantId"),
    partnerships: open<Partnership>("partnerships", "partnershipId"),
    users: open<User>("users", "userId"),
    passwords: open<Password>("passwords", "userId"),
    passwordResets: open<PasswordReset>("passwordResets", "userId"),
    sessions: open<Session>("sessions", "sessionId"),
    clientErrors: open<Item>("clientErrors", "errorId"),

    files: open<StoredFile>("files", "fileId"),
    forms: open<Form>("forms", "formId"),
    formVersions: open<FormVersion>("formVersions", "versionId"),
    /** Attachments of documents that exist only on a device so far. */
    waitingAttachments: open<Attachment>("waitingAttachments", "fileId"),
    templates: open<Template>("templates", "templateId"),
    lists: open<List>("lists", "listId"),
    listChanges: open<ListChange>("listChanges", "changeId"),
    tags: open<Tag>("tags", "tagId"),
    roles: open<Role>("roles", "roleId"),
    formGroups: open<FormGroup>("formGroups", "formGroupId"),
    taskEventTypes: open<Owned>("taskEventTypes", "id"),
    attachmentTypes: open<AttachmentType>("attachmentTypes", "id"),
    notifications: open<Notification>("notifications", "notificationId"),
    dataViews: open<StoredDataView>("dataViews", "dataViewId"),
    savedFilters: open<SavedFilter>("savedFilters", "queryId"),
    workflows: open<Workflow>("workflows", "taskId"),
    exportMappings: open<Owned>("exportMappings", "exportMappingId"),
    excelTemplates: open<Owned>("excelTemplates", "fileName"),
    imports: open<Owned>("imports", "importId"),
    watchlistRules: open<Owned>("watchlistRules", "watchlistRuleId"),
    reports: open<Owned>("reports", "fileId"),
    reportAccess: open<Owned>("reportAccess", "embeddedBiAccessId"),

    /** Resolves when everything is on the disk. */
    async write(): Promise<void> {
      await Promise.all(collections.map((collection) => collection.write()));
    },
  };
}
