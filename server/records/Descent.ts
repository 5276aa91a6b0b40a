import type { RowNames } from "../../src/base/entries/rowNames.ts";
import type { Item } from "./Item.ts";
import type { Owned } from "./records.ts";

/** How a document was made from others, which it may go on to follow. */
export interface Descent extends Owned {
  /** Goes along with a document that is finished on a device first. */
  relationshipId: string;
  /** Nothing until the document has arrived. */
  formId?: string;
  originIds: string[];
  /** The relation between the templates; without one, the origin's general settings count. */
  targetId?: string;
  /** What the document has of its origins now. */
  present: Standing;
}

/** A state of the origins, and how a document's rows are found there. */
export interface Standing {
  upTo: string;
  /** The document's fields that aren't up to date, as not all of its readers may see what the origins hold there. */
  held?: string[];
  /** Path of the table row that the document is made from, with the names of rows: "items.k3f9a2x.". */
  pluck?: string;
  /**
   * The rows that the document calls after their places, as older pages and servers have made it. Nothing while that isn't
   * known.
   */
  unnamed?: RowNames;
}

/** What the server has last put into a document that was made from others. What differs from it is the document's own. */
export interface GivenContent extends Item {
  relationshipId: string;
  packed: string;
}

/** A document that has changed, and that others have still to follow: kept until they have, whatever stops the server. */
export interface OriginChange extends Owned {
  changeId: string;
  formId: string;
  /** Whose edit it was. */
  userId: string;
}
