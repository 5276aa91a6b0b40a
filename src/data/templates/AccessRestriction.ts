/** Which pages and fields of a document its users may see. */
export interface AccessRestriction {
  /** The restriction holds for documents with one of these tags, */
  tagIds?: string[];
  /** without any of these, */
  notTagIds?: string[];
  /** and for users who have one of these roles, */
  userRoleIds?: string[];
  /** and none of these. */
  notUserRoleIds?: string[];
  /** Data keys. */
  keys?: string[];
  /** The keys are those that are restricted, not those that are free. */
  isBlacklist?: boolean;
  defaultKeyRestrictionType?: string;
  keyRestrictions?: { type: string; key: string }[];
}
