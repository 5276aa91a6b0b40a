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
import { claimFolder, mustKnowFormat, updateFormat } from "./claimFolder.ts";
import { Database } from "./Database.ts";
import { FormTable } from "./FormTable.ts";
import { LongData } from "./LongData.ts";
import { LongMembers } from "./LongMembers.ts";
import { sql } from "./sql.ts";
import { type Indexes, Table } from "./Table.ts";
import { VersionTable } from "./VersionTable.ts";

/** Everything the server keeps: what stays small in collections, what grows without bound in tables. */
export type Store = ReturnType<typeof declareStore>;

export async function openStore(folder: string): Promise<Store> {
  const release = claimFolder(folder);
  try {
    const database = new Database(join(folder, "vexo.db"));
    mustKnowFormat(database, folder);
    const store = declareStore(database, release);
    await store.transaction(() => {
      for (const part of Object.values(store)) if (part instanceof Table) part.updateIndex();
    });
    await updateFormat(database, () => completeStored(store, database));
    return store;
  } catch (error) {
    release();
    throw error;
  }
}

/** Each step finds what an earlier start, which was broken off, has left to do. */
async function completeStored(store: Store, database: Database): Promise<void> {
  await store.transaction(() => {
    noteOwnAddresses(store);
    addNamesOfPoints(store);
    noteClearing(database);
    listLastWrites(database);
    store.forms.texts.renew();
  });
  for (const part of Object.values(store))
    if (part instanceof Collection)
      await store.transaction(() => {
        // Items once kept the key of the request that had created them.
        part.forget("creationKey");
        part.splitLong();
      });
}

/** Passwords once had the address at which they had been set, and earlier ones none. */
function noteOwnAddresses({ users, passwords }: Store): void {
  for (const user of users.all()) {
    const password = passwords.get(user.userId);
    const name = password || user.lastLogin ? user.userName : undefined;
    const ownAddress = (password?.address as string | undefined) ?? user.ownAddress ?? name;
    if (ownAddress !== user.ownAddress) users.change(user, { ownAddress });
  }
  passwords.forget("address");
}

/** The schemas of measurement tables once had no place for the names of points that are chosen from a list. */
function addNamesOfPoints({ templates }: Store): void {
  for (const template of templates.all()) {
    const keys = new Set(template.keyMap.map(({ key }) => key));
    const keyMap = template.keyMap.flatMap((row) => {
      const key = `${row.key}-display`;
      if (row.listReference?.property !== "mp" || keys.has(key)) return [row];
      return [row, { ...row, key, name: row.name && `${row.name}-display`, listReference: undefined }];
    });
    if (keyMap.length > template.keyMap.length) templates.change(template, { keyMap });
  }
}

/** Documents once named what newer designs had hidden, and not the design by which hidden data were last cleared. */
function noteClearing(database: Database): void {
  const begunWith = sql`coalesce(item ->> '$.content.begunWith', '0')`;
  database.write(
    sql`UPDATE forms SET item = json_set(item, '$.content.clearedBy', ${begunWith})
        WHERE instr(item, '"keptHidden":["')`,
  );
}

/** What the last copy had brought to a document once stood beside the list of what all have. */
function listLastWrites(database: Database): void {
  const last = sql`json_patch(coalesce(item -> '$.arrivals[0]', '{}'), item -> '$.lastWrite')`;
  const isWhole = sql`json(iif(item -> '$.lastWrite.brought' IS NULL, 'true', 'false'))`;
  const arrival = sql`json_set(${last}, '$.lastChange', item ->> '$.content.lastChange', '$.isWhole', ${isWhole})`;
  const listed = sql`json_set(json_insert(item, '$.arrivals', json('[]')), '$.arrivals[0]', ${arrival})`;
  database.write(
    sql`UPDATE forms SET item = json_remove(${listed}, '$.lastWrite') WHERE item -> '$.lastWrite' IS NOT NULL`,
  );
}

/** What a thread reads of the store. It keeps what it has read in memory, so it is for one piece of work. */
export function readStore(database: Database): Store {
  return declareStore(database, () => {});
}

function declareStore(database: Database, release: () => void) {
  const longMembers = new LongMembers(database);
  const longData = new LongData(database);
  const open = <T extends Item>(name: string, idName: keyof T & string) =>
    new Collection<T>(database, name, idName, longMembers);
  const table = <T extends Item, Key extends string = never>(
    name: string,
    idName: keyof T & string,
    indexes: Indexes<T, Key>,
  ) => new Table<T, Key>(database, name, idName, indexes);

  const templates = open<Template>("templates", "templateId");
  const lists = open<List>("lists", "listId");
  return {
    transaction: database.transaction.bind(database),
    afterCommit: database.afterCommit.bind(database),
    afterRollback: database.afterRollback.bind(database),
    runAside: database.readers.run.bind(database.readers),
    watch: database.watch,
    close: () => database.close().finally(release),

    tenants: open<Tenant>("tenants", "tenantId"),
    accountSettings: open<AccountSettings>("accountSettings", "tenantId"),
    partnerships: open<Partnership>("partnerships", "partnershipId"),
    users: open<User>("users", "userId"),
    formerUsers: table<FormerUser, "address">("formerUsers", "userId", {
      keys: { address: ({ email }) => email?.toLowerCase() },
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
    notifications: table<Notification, "user" | "undismissed" | "message">(
      "notifications",
      "notificationId",
      {
        keys: {
          user: ({ userId }) => userId,
          undismissed: ({ userId, deleted }) => (deleted ? [] : userId),
          message: ({ messageId }) => messageId,
        },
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
