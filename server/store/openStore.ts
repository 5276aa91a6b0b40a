/*
 * Declares the collections and tables that the server keeps in one database file, with their ids,
 * index keys and orders. Both openStore() and readStore() go through the same declaration, so the
 * server and its threads see the same parts. The server's way claims the folder, checks the
 * format, brings the tables' indexes up to date and then updates the format; its claim lasts until
 * close(). A key function gives one key or a list of them for a record, and whoever looks records
 * up must build the key in the same way.
 */
import { join } from "node:path";
import {
  type Channel,
  copyKey,
  type Message,
  memberKey,
  type ReadMarker,
  signatureOf,
} from "../records/Channel.ts";
import type { StoredDataView } from "../records/DataView.ts";
import type { Descent, GivenContent, OriginChange } from "../records/Descent.ts";
import type { ExcelTemplate, ExportJob, SentMail } from "../records/Export.ts";
import type { Attachment, DeletedForm } from "../records/Form.ts";
import type { Import, ImportJob } from "../records/Import.ts";
import type { Item } from "../records/Item.ts";
import type { List, ListChange } from "../records/List.ts";
import type { Report, ReportAccess } from "../records/Report.ts";
import type {
  AccountSettings,
  AttachmentType,
  FormerUser,
  FormGroup,
  Notification,
  Owned,
  Partnership,
  Password,
  PasswordReset,
  Role,
  SavedFilter,
  Session,
  Tag,
  Tenant,
  User,
  WatchlistRule,
  Workflow,
} from "../records/records.ts";
import type { StoredFile } from "../records/StoredFile.ts";
import type { BusinessCategory, Task, TaskStatus, TaskType } from "../records/Task.ts";
import { formsOfTask, ownFormKey } from "../records/Task.ts";
import type { Template } from "../records/Template.ts";
import { Collection } from "./Collection.ts";
import { claimFolder } from "./claimFolder.ts";
import { Database } from "./Database.ts";
import { FormTable } from "./FormTable.ts";
import { LongData } from "./LongData.ts";
import { LongMembers } from "./LongMembers.ts";
import { type Indexes, Table } from "./Table.ts";
import { mustKnowFormat, updateFormat } from "./updateFormat.ts";
import { VersionTable } from "./VersionTable.ts";

/** Everything the server keeps: what stays small in collections, what grows without bound in tables. */
export type Store = ReturnType<typeof declareStore>;

/**
 * Either gives a store that holds the claim on the folder, or gives the claim back and throws.
 */
export async function openStore(folder: string): Promise<Store> {
  // Stands before the try: if the claim itself fails, there is nothing to give back.
  const release = claimFolder(folder);
  try {
    const database = new Database(join(folder, "vexo.db"));
    // Comes before the parts are declared, so a format that is turned down leaves them untouched.
    mustKnowFormat(database, folder);
    const store = declareStore(database, release);
    await store.transaction(() => {
      // The store also holds plain functions such as close, so the tables are told apart by their
      // class. They share one transaction: if one fails, none is changed.
      for (const part of Object.values(store)) if (part instanceof Table) part.updateIndex();
    });
    // Gets the whole store, with the indexes already as they are declared below.
    await updateFormat(store, database);
    return store;
  } catch (error) {
    release();
    throw error;
  }
}

/** What a thread reads of the store. It keeps what it has read in memory, so it is for one piece of work. */
export function readStore(database: Database): Store {
  // Claims no folder, so there is nothing to release, and neither indexes nor format are brought
  // up to date here.
  return declareStore(database, () => {});
}

/**
 * Has no return type written out, since Store is derived from it: a part added here belongs to the
 * type at once.
 */
function declareStore(database: Database, release: () => void) {
  const longMembers = new LongMembers(database);
  const longData = new LongData(database);
  // The id's name must be a member of T, so a misspelt one fails the type check. The collections
  // share one LongMembers.
  const open = <T extends Item>(name: string, idName: keyof T & string) =>
    new Collection<T>(database, name, idName, longMembers);
  // Key names the indexes. Left out, it is never, and such a table declares no keys, as with
  // files.
  const table = <T extends Item, Key extends string = never>(
    name: string,
    idName: keyof T & string,
    indexes: Indexes<T, Key>,
  ) => new Table<T, Key>(database, name, idName, indexes);

  // Made before the rest, since the FormTable needs the same two objects that the store hands out.
  const templates = open<Template>("templates", "templateId");
  const lists = open<List>("lists", "listId");
  // The methods are bound because they get taken out of the store: findAside() picks runAside
  // alone, which would lose its object otherwise.
  return {
    transaction: database.transaction.bind(database),
    afterCommit: database.afterCommit.bind(database),
    afterRollback: database.afterRollback.bind(database),
    runAside: database.readers.run.bind(database.readers),
    watch: database.watch,
    // The folder is released only after the database has closed, and also when closing fails.
    close: () => database.close().finally(release),

    tenants: open<Tenant>("tenants", "tenantId"),
    accountSettings: open<AccountSettings>("accountSettings", "tenantId"),
    partnerships: open<Partnership>("partnerships", "partnershipId"),
    users: open<User>("users", "userId"),
    formerUsers: table<FormerUser, "address" | "tenant">("formerUsers", "userId", {
      keys: {
        // Whoever searches by address must lower its case too.
        address: ({ email }) => email?.toLowerCase(),
        // One key for each company: tenantId "a" with the others "b" and "c" gives three, and any
        // of them finds the user.
        tenant: ({ tenantId, otherTenantIds }) => [tenantId, ...otherTenantIds],
      },
    }),
    passwords: open<Password>("passwords", "userId"),
    passwordResets: open<PasswordReset>("passwordResets", "userId"),
    sessions: open<Session>("sessions", "sessionId"),
    clientErrors: table<Item, "all">("clientErrors", "errorId", { keys: { all: () => "" } }),

    files: table<StoredFile>("files", "fileId", { keys: {} }),
    forms: new FormTable(database, longData, { templates, lists }),
    formVersions: new VersionTable(database, longData),
    /** The ids of deleted documents are never given again: chats and other documents still name them. */
    deletedForms: table<DeletedForm, "replaced" | "tenant">("deletedForms", "formId", {
      keys: { replaced: ({ successorId }) => successorId && "", tenant: ({ tenantId }) => tenantId },
      order: ({ formId }) => formId,
    }),
    descents: table<Descent, "form" | "origin">("descents", "relationshipId", {
      keys: { form: ({ formId }) => formId, origin: ({ originIds }) => originIds },
    }),
    given: table<GivenContent>("given", "relationshipId", { keys: {} }),
    originChanges: open<OriginChange>("originChanges", "changeId"),
    /** Attachments of documents that exist only on a device so far. */
    waitingAttachments: table<Attachment>("waitingAttachments", "fileId", { keys: {} }),
    templates,
    /** Devices may still have documents of them to send. */
    deletedTemplates: table<Template>("deletedTemplates", "templateId", { keys: {} }),
    lists,
    listChanges: table<ListChange, "list">("listChanges", "changeId", {
      keys: { list: ({ listId }) => listId },
    }),
    tags: open<Tag>("tags", "tagId"),
    roles: open<Role>("roles", "roleId"),
    formGroups: open<FormGroup>("formGroups", "formGroupId"),
    tasks: table<Task, "tenant" | "form" | "ownForm" | "type" | "status">("tasks", "id", {
      keys: {
        tenant: ({ tenantId }) => tenantId,
        form: formsOfTask,
        // One key for each document, made with the task's own company, whereas the form index goes
        // by the document and not by who has the task.
        ownForm: (task) => formsOfTask(task).map((formId) => ownFormKey(task.tenantId, formId)),
        type: ({ taskEventTypeId }) => taskEventTypeId,
        status: ({ taskEventStatusId }) => taskEventStatusId,
      },
    }),
    taskEventTypes: open<TaskType>("taskEventTypes", "id"),
    taskStatuses: open<TaskStatus>("taskStatuses", "id"),
    businessCategories: open<BusinessCategory>("businessCategories", "id"),
    navigationFilters: open<Owned>("navigationFilters", "filterId"),
    attachmentTypes: open<AttachmentType>("attachmentTypes", "id"),
    notifications: table<Notification, "user" | "undismissed" | "message" | "form">(
      "notifications",
      "notificationId",
      {
        keys: {
          user: ({ userId }) => userId,
          // An empty list means no key: once deleted is set, the notification leaves this index
          // but stays under user.
          undismissed: ({ userId, deleted }) => (deleted ? [] : userId),
          message: ({ messageId }) => messageId,
          form: ({ formIds }) => formIds,
        },
        // Goes by the last change, not by creation, so a notification can move when it is put
        // again.
        order: ({ lastChange }) => lastChange,
      },
    ),
    channels: table<Channel, "member" | "role" | "topic" | "signature">("channels", "channelId", {
      keys: {
        member: ({ members }) => members.map(memberKey),
        role: ({ roles }) => roles.map(({ roleId }) => roleId),
        topic: ({ topics }) => topics.map(({ topicId }) => topicId),
        signature: signatureOf,
      },
    }),
    messages: table<Message, "channel" | "copy">("messages", "messageId", {
      keys: {
        channel: ({ channelId }) => channelId,
        // Without a copyId there is nothing to make a key from, so only messages that have one can
        // be found this way.
        copy: (message) => message.copyId && copyKey(message, message.copyId),
      },
      order: ({ createdAt }) => createdAt,
    }),
    readMarkers: table<ReadMarker, "message">("readMarkers", "markerId", {
      keys: { message: ({ messageId }) => messageId },
    }),
    dataViews: open<StoredDataView>("dataViews", "dataViewId"),
    savedFilters: table<SavedFilter, "user" | "template">("savedFilters", "queryId", {
      keys: { user: ({ userId }) => userId, template: ({ template }) => template },
    }),
    workflows: open<Workflow>("workflows", "taskId"),
    exportMappings: open<Owned>("exportMappings", "exportMappingId"),
    excelTemplates: open<ExcelTemplate>("excelTemplates", "fileName"),
    exports: table<ExportJob, "all">("exports", "exportId", {
      keys: { all: () => "" },
      // The records share one key, so this index is a single list by expiry, and what expires
      // first can be found without reading the rest.
      order: ({ expiry }) => expiry,
    }),
    sentMails: table<SentMail, "all">("sentMails", "creationKey", {
      keys: { all: () => "" },
      order: ({ expiry }) => expiry,
    }),
    imports: open<Import>("imports", "importId"),
    importJobs: table<ImportJob, "import">("importJobs", "sessionId", {
      keys: { import: ({ importId }) => importId },
    }),
    watchlistRules: table<WatchlistRule, "user" | "template">("watchlistRules", "watchlistRuleId", {
      keys: { user: ({ userId }) => userId, template: ({ templateId }) => templateId },
    }),
    reports: open<Report>("reports", "fileId"),
    reportWorkspaces: open<Owned & { workspaceId: string }>("reportWorkspaces", "tenantId"),
    reportAccess: open<ReportAccess>("reportAccess", "embeddedBiAccessId"),
  };
}
