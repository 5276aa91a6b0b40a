/** A user, or without `userId` a partner company. */
export interface Profile {
  tenantId: string;
  userId?: string;
  name: string;
  email?: string;
  photoUrl?: string;
  /** Has been deleted: what was theirs keeps their name, and nothing new is given to them. */
  del?: boolean;
}

/** Tells users of different companies apart. A partner's key is its `tenantId` alone. */
export function memberKey({ tenantId, userId }: { tenantId?: string; userId?: string }): string {
  return userId ? `${tenantId}_${userId}` : `${tenantId}`;
}

/** Tags, roles, form groups and partners, of which the pages read no more than the name. */
export interface Named {
  name?: string;
}

export interface Tag extends Named {
  tagId?: string;
}
