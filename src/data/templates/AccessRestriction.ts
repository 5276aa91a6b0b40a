/** Which pages and fields of a document its users may see. */
export interface AccessRestriction {
  /** The restriction holds for documents with one of these tags, */
  tagIds?: string[];
  /** without any of these (true: without any of those above), */
  notTagIds?: string[] | boolean;
  /** and for users who have one of these roles, */
  userRoleIds?: string[];
  /** and none of these (true: none of those above). */
  notUserRoleIds?: string[] | boolean;
  /** Data keys. */
  keys?: string[];
  /** The keys are those that are restricted, not those that are free. */
  isBlacklist?: boolean;
  defaultKeyRestrictionType?: string;
  keyRestrictions?: { type: string; key: string }[];
}
