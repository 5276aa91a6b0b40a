import type { KeyMapRow } from "../../src/base/templates/KeyMapRow.ts";
import type { DataEntry, FileRef } from "../forms/Form.ts";
import type { Item } from "../store/Collection.ts";
import type { Owned } from "../store/records.ts";

/** A kind of document. Its designers send all of it but the lock. */
export interface Template extends Owned {
  templateId: string;
  name: string;
  lastChange: string;
  lockedBy?: string;
  group: string;
  /** Its place within the group. */
  index: number;
  published: boolean;
  hidden: boolean;
  divs: string[];
  titleTpl?: string;
  /** The field whose picture stands for a document. */
  thumbnailKey?: string;
  primaryKeyStringTemplates: string[];
  files: FileRef[];
  lists: { key: string; property?: string; listId: string; type: string }[];
  keyMap: KeyMapRow[];
  defaultData: { name: string; data: DataEntry[] }[];
  attachments: Item[];
  mergeSettings: Partial<MergeSettings>;
  mergeTemplates: MergeTemplate[];
  accessRestriction?: AccessRestriction | null;
  syncSettings: SyncSetting[];
}

/** What becomes of documents when others are made from them. */
export interface MergeRelation extends Item {
  /** Sum of the actions offered. */
  action: number | null;
  createRemote: boolean;
  mapAllKeys: boolean;
  map: { sourceKey: string; targetKey: string }[];
  rules: MergeRule[];
  pluckKey?: string;
  skipDefaultData: boolean;
  defaultDataSetKey?: string;
}

export interface MergeRule {
  operation: number;
  operationKey?: string;
  primaryKeys?: string[];
}

export interface MergeSettings extends MergeRelation {
  /** 1 for documents of the same template, 2 for those of all others; or the sum. */
  target: number;
}

export interface MergeTemplate extends MergeRelation {
  targetId: string;
  templateId: string;
  filterKey?: string;
  filterValue?: string;
}

/** Which pages and fields are closed, and for whom. */
export interface AccessRestriction extends Item {
  tagIds?: string[];
  notTagIds?: string[];
  userRoleIds?: string[];
  notUserRoleIds?: string[];
}

/** How documents are shared with partners of some categories. */
export interface SyncSetting extends Item {
  categories?: string[];
  shared?: boolean;
  published?: boolean;
  accessRestriction?: AccessRestriction;
  /** Fields whose values tell which partner a document is for. */
  syncMatchKeys?: string[];
}
