import { type Static, Type } from "typebox";
import type { FormQuery } from "./FormQuery.ts";
import type { Item } from "./Item.ts";

/** An item that belongs to one tenant. */
export interface Owned extends Item {
  tenantId: string;
}

export interface Features {
  chat: boolean;
  videoCall: boolean;
  taskManagement: boolean;
  insights: boolean;
  dataViews: boolean;
  excelTemplates: boolean;
  kryl: boolean;
  templates: boolean;
  watchlist: boolean;
}

export interface Tenant extends Item {
  tenantId: string;
  name: string;
  /** The country's code. */
  country?: string;
  billingStart?: string;
  features: Features;
  /** Decides which partners' templates it gets, and what they hide. */
  category?: string;
  /** Those that it had before, the latest first. */
  formerCategories?: string[];
  /** Closed: its users can't sign in. */
  disabled?: boolean;
  /** Names that divide the tenant's templates and users, by category. */
  dividers: Record<string, string[]>;
}

/** Which documents a right covers; "Permit" are those that the user was given access to. */
export type Level = Static<typeof level>;
const level = Type.Enum(["", "All", "Own", "Ownerless", "Permit"]);

export type Right = "view" | "create" | "edit" | "delete" | "permit";

/** The members in which a user or a role holds its rights. */
export const sentLevels = { view: level, create: level, edit: level, delete: level, permit: level };

export interface User extends Owned, Partial<Record<Right, Level>> {
  userId: string;
  userName: string;
  name: string;
  email: string;
  /** Fixed roles for administration. */
  roles: string[];
  /** The tenant's own roles, which give rights to documents. */
  userRoleIds: string[];
  /** Names that restrict the user to a part of the tenant. */
  divs: string[];
  /** Deleted, but can be brought back. */
  del?: boolean;
  isReadOnly?: boolean;
  /** Tenants the user may work for besides the own one. */
  otherTenantIds: string[];
  /** The account has no password and signs in through Microsoft only. */
  usesAD?: boolean;
  serviceLevel?: number;
  /** A path on this server. */
  photoUrl?: string;
  /** Where the user has signed in last. */
  timeZone?: string;
  /** Where the user has read a mail of ours, or as whom Microsoft knows them. Without one, nobody has used the account yet. */
  ownAddress?: string;
}

/** Who a user was who has been deleted for good: what they did in documents keeps their name. */
export type FormerUser = Pick<
  User,
  "userId" | "tenantId" | "otherTenantIds" | "serviceLevel" | "name" | "email"
>;

export interface Password extends Item {
  userId: string;
  hash: string;
}

/** A one-time right to set a user's password. */
export interface PasswordLink {
  tokenHash: string;
  expiry: number;
}

/** The latest link for a new password, and those before it. */
export interface PasswordReset extends Item, PasswordLink {
  userId: string;
  earlier?: PasswordLink[];
}

export interface Session extends Item {
  /** Hash of the secret that the browser's cookie holds. */
  sessionId: string;
  userId: string;
  tenantId: string;
  partnerId?: string;
  expiry: number;
}

/** Two tenants that work together. The one that it belongs to has invited the other. */
export interface Partnership extends Owned {
  partnershipId: string;
  partnerId: string;
  connectedAt: string;
  connectionDisabled?: boolean;
  /** At a company that was made by an invitation: the addresses of those who were invited, with an account elsewhere or not. */
  invited?: string[];
  /** What each of the two notes about the other, and their customers about the invited one, by who notes it. */
  notes: Record<string, PartnerNotes | undefined>;
}

export interface PartnerNotes extends Item {
  shortName?: string;
  codeName?: string;
  labels?: string[];
  /** Values in documents that mean this partner, such as its supplier code. */
  defaultTemplateMatches?: string[];
  chatPermission?: string;
  /** The templates that it was invited to. Without them, it gets all that are shared with its category. */
  templateIds?: string[];
}

export interface Role extends Owned, Partial<Record<Right, Level>> {
  roleId: string;
  name: string;
  divs: string[];
  /** Limits the role to documents of these templates. */
  templateIds: string[];
  /** Limits the role to documents that meet these conditions. */
  restrictor?: Restrictor;
  /** The partner's role that this one is a copy of. */
  syncInjectOriginId?: string;
}

/** Conditions on a document's data: all of one group, or all of another. */
export interface Restrictor {
  segments?: { data: Condition[] }[];
  isValid?: boolean;
}

export interface Condition {
  k: string;
  v?: unknown;
  symbol?: string;
  negate?: boolean;
}

/** What of a tag decides who sees it on a document. */
export interface TagName {
  tagId: string;
  name: string;
  tenantId: string;
  /** Partners get it, too. */
  syncInject?: boolean;
}

/** A coloured label for documents. */
export interface Tag extends Owned, TagName {
  /** Those that it had before, by which filters that were written elsewhere may still call it. */
  formerNames?: string[];
  /** A document has one tag of a group at most. */
  group?: string;
  bgColor?: string;
  icon?: string;
  clearOnEdit?: boolean;
  clearOnSync?: boolean;
  lockForm?: boolean;
  authorizeAll?: boolean;
  divs: string[];
  templateIds: string[];
  userRoleIds: string[];
  /** Users who may set it. */
  authorizations: string[];
}

export interface FormGroup extends Owned {
  formGroupId: string;
  name: string;
  isPublic: boolean;
  isManagedByAdmin: boolean;
  templateIds: string[];
  userIds: string[];
  userRoleIds: string[];
  createdByUserId: string;
}

/** A user's wish to be notified about a template's documents that meet some conditions. */
export interface WatchlistRule extends Owned {
  watchlistRuleId: string;
  userId: string;
  templateId: string;
  restrictor?: Restrictor;
}

/** What a tenant's administrators have written as JSON. This server only keeps it. */
export interface AccountSettings extends Owned {
  general: unknown;
  /** The general settings came as a text that is no JSON. */
  isBareText?: boolean;
  databaseExports: { connectionString?: string; templateIds?: string[] }[];
  /** The passwords of the connection strings, sealed, by the masks that stand in their places. */
  secrets?: Record<string, string>;
}

export interface Notification extends Owned {
  notificationId: string;
  userId: string;
  /** 0 until it was read, then 1. */
  status: number;
  text: string;
  formIds: string[];
  /** The chat message that it is about. */
  messageId?: string;
  deleted: boolean;
  lastChange: string;
}

/** A selection of documents that a user keeps. */
export interface SavedFilter extends Owned, FormQuery {
  queryId: string;
  userId: string;
  index: number;
}

export interface AttachmentType extends Owned {
  id: string;
  name: string;
  isDefault: boolean;
  customFields: Item[];
}

/** Something that is to happen when documents change. */
export interface Workflow extends Owned {
  taskId: string;
  /** Last part of the path it is served at, such as "email". */
  kind: string;
  targetType: string;
  targetId: string;
  tagIds?: string[];
  restrictor?: Restrictor;
  /** The workflow's passwords and headers, sealed, by the masks that stand in their places. */
  secrets?: Record<string, string>;
}
