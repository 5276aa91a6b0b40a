import type { Item } from "./Collection.ts";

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
  features: Features;
  /** Names that divide the tenant's templates and users, by category. */
  dividers: Record<string, string[]>;
}

export interface User extends Owned {
  userId: string;
  userName: string;
  name: string;
  email: string;
  roles: string[];
  /** Tenants the user may work for besides the own one. */
  otherTenantIds: string[];
  /** The account has no password and signs in through Microsoft only. */
  usesAD?: boolean;
  serviceLevel?: number;
}

export interface Password extends Item {
  userId: string;
  hash: string;
}

/** A one-time right to set a user's password. */
export interface PasswordReset extends Item {
  userId: string;
  tokenHash: string;
  expiry: number;
}

export interface Session extends Item {
  /** Hash of the secret that the browser's cookie holds. */
  sessionId: string;
  userId: string;
  tenantId: string;
  partnerId?: string;
  expiry: number;
}

/** Two tenants that work together. */
export interface Partnership extends Owned {
  partnershipId: string;
  partnerId: string;
}
