import type { FormContent } from "./FormContent.ts";
import type { Item } from "./Item.ts";
import type { Owned } from "./records.ts";
import type { AccessRestriction } from "./Template.ts";

/** A document: what its editors send, and beside it what only the server decides. */
export interface Form extends Owned {
  formId: string;
  content: FormContent;
  ownerId?: string;
  /** Who has taken the document for editing, when, and what was restricted for that user then. */
  lockedBy?: string;
  takenAt?: string;
  takenUnder?: AccessRestriction | null;
  /** The devices that it was taken on. An empty name stands for one that gave none. */
  takenOn?: string[];
  /** What copies on devices have brought, the last one first. */
  arrivals?: Arrival[];
  /**
   * What may come again: the `creatorUUID` of each document in whose place it goes on, for its copy, and the line of a file that
   * it was made of.
   */
  formerCreators?: string[];
  /** The data keys that were left out when a user took the document, by the user's id. */
  withheld?: Record<string, string[] | undefined>;
  /** The files that a user has been given to paste into it, by the user's id. */
  pasted?: Record<string, string[] | undefined>;
  watchers: string[];
  grants: Grant[];
  /** Who set a tag, by its id. */
  taggedBy: Record<string, string | undefined>;
  groupIds: string[];
  attachments: Attachment[];
  /** The partners that may see the document, where a template allows several. */
  shares: Share[];
  link?: PartnerLink;
  /** By a partner's id: when it got the document. */
  sharedFrom?: Record<string, string | undefined>;
}

/** What a device's copy has brought to a document. It may come again: the answer may have been lost. */
export interface Arrival {
  userId: string;
  copyId: string;
  /** By the device's clock, but never earlier than the attempt before. */
  sentAt: number;
  /** When its user had taken the document. */
  takenAt?: string;
  /** The tags that the copy had. */
  tags: string[];
  /** Tells whether the copy comes again as it was. */
  digest?: string;
  /** The document's from then on, until others change it. */
  lastChange: string;
  /** False where the copy has changed nothing: somebody else has made the document what it is. */
  hasWritten?: boolean;
  /** The version of that time is what the copy holds: it lacks nothing that others have changed. */
  isWhole?: boolean;
  /** Otherwise, what it held, until some others have come. */
  brought?: FormContent;
  /** The document began as this copy, and nobody else has changed it. */
  isOrigin?: boolean;
}

/** What the talks about a deleted document still call it. Earlier ones have left their ids only. */
export interface DeletedForm extends Item {
  formId: string;
  tenantId?: string;
  templateId?: string;
  templateName?: string;
  title?: string;
  /** What has taken its place. */
  successorId?: string;
}

/** One user's own right to one document. */
export interface Grant extends Item {
  userId: string;
  view: boolean;
  edit: boolean;
  endDate?: string | null;
  /** How many more times the user may edit; null for any number. */
  endCount?: number | null;
}

interface Share extends Item {
  tenantId: string;
  locked: boolean;
}

/** The one partner that a document is exchanged with. Only one of the two sides can edit it at a time. */
interface PartnerLink {
  partnerId: string;
  holderId: string;
  /** Who has given the document to the partner last. */
  givenBy?: string;
}

export interface Attachment extends Owned {
  attachmentId: string;
  fileId: string;
  name: string;
  /** Fields of the form that it belongs to. */
  keys: string[];
  createdAt: string;
  owner: string;
  deletedAt?: string;
  deletedBy?: string;
  passToChildren: boolean;
  passToPartners: boolean;
  attachmentTypeId?: string;
  customValues: Item;
}

/** A document as it was after one change. */
export interface FormVersion extends Owned {
  versionId: string;
  formId: string;
  userId: string;
  timestamp: string;
  content: FormContent;
}
