/** How documents of a template turn into others, as the template stores it. */
export interface MergeRelation {
  /** A sum of the merge actions; none when the relation is off. */
  action?: number;
  sourceRestrictions?: number;
  targetRestrictions?: number;
  /** The new documents are made on the server, not edited first. */
  createRemote?: boolean;
  /** Every data key goes to the same key of the target. */
  mapAllKeys?: boolean;
  updateAllKeys?: boolean;
  map?: { sourceKey: string; targetKey: string; update?: boolean }[];
  /** A rule without a key holds for every key. */
  rules?: { primaryKeys?: string[]; operationKey?: string; operation: number }[];
  prefillFields?: { targetKey: string }[];
  /** The repeated part whose rows become documents. */
  pluckKey?: string;
  skipDefaultData?: boolean;
  defaultDataSetKey?: string;
  lastChange?: string;
}

/** What a template allows in general. */
export interface MergeSettingsData extends MergeRelation {
  /** 1 its own template, 2 all others, 3 both. */
  target?: number;
}

/** What a template allows for one other. */
export interface MergeTemplateData extends MergeRelation {
  targetId: string;
  templateId: string;
  name?: string;
  /** The target is chosen by itself when the document holds this value under this key. */
  filterKey?: string;
  filterValue?: string;
}
