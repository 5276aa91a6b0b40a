import type { Owned } from "./records.ts";

/** An uploaded report. It keeps its id and its name when its content is replaced. */
export interface Report extends Owned {
  fileId: string;
  fileName: string;
  /** The stored file that holds it at present. */
  contentId: string;
}

/** Lets some users open a report. */
export interface ReportAccess extends Owned {
  resourceId: string;
  authorizeAll: boolean;
  canEdit: boolean;
  userIds: string[];
  userRoleIds: string[];
  /** Narrows it to the users of these dividers, and to those who are bound to none. */
  divs: string[];
}
