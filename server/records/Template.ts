import type { ConditionalStyle } from "../../src/base/calculation/rules.ts";
import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import type { AccessRestriction as Restriction } from "../../src/base/templates/AccessRestriction.ts";
import type { FormerSettings } from "../../src/base/templates/formerSettings.ts";
import type { FormulaTimes } from "../../src/base/templates/formulaTimes.ts";
import type { KeyMapRow, Repeater } from "../../src/base/templates/KeyMapRow.ts";
import type { KnownId } from "../../src/base/templates/movedKeys.ts";
import type { PageComponent } from "../../src/base/templates/PageComponent.ts";
import type { Calculation } from "../../src/base/templates/translateKeys.ts";
import type { FileRef } from "./FormContent.ts";
import type { Item } from "./Item.ts";
import type { Owned } from "./records.ts";

/** What every template has, also when its designer leaves it out. */
export interface TemplateContent {
  name: string;
  group: string;
  /** The template's place within the group. */
  index: number;
  published: boolean;
  hidden: boolean;
  divs: string[];
  primaryKeyStringTemplates: string[];
  files: FileRef[];
  lists: { key: string; property?: string; listId: string; type: string }[];
  keyMap: KeyMapRow[];
  defaultData: { name: string; data: DataEntry[] }[];
  attachments: Item[];
  mergeSettings: Partial<MergeSettings>;
  mergeTemplates: MergeTemplate[];
  syncSettings: SyncSetting[];
}

/** A kind of document. Its designers send all of it but the lock. */
export interface Template extends Owned, TemplateContent, TemplatePast {
  templateId: string;
  lastChange: string;
  lockedBy?: string;
  /** Where partners have put it in their own lists, by their ids. */
  partnerPlaces?: Record<string, Place>;
  /** Which user's copy was uploaded last, and the `lastChange` that it was given. */
  lastUpload?: { copy: string; lastChange: string };
  titleTpl?: string;
  /** The pattern for the names of PDFs. */
  fileTpl?: string | null;
  sortByTpl?: string;
  sortDatesKey?: string;
  pages?: PageComponent[];
  /** Formulas, with the data key of the result in braces. */
  calculations?: Calculation[];
  conditionalStyles?: ConditionalStyle[];
  repeaters?: Repeater[];
  /** The field whose picture stands for a document. */
  thumbnailKey?: string;
  /** The fields whose text is a place for the map. */
  locationSettings?: { saveFromKeys?: string[] };
  /** Something has changed since `lastChange`, while somebody designed it. */
  isNewer?: boolean;
  accessRestriction?: AccessRestriction | null;
}

/** What a template remembers of what it was, as documents of that time go by it. `withPast` makes all of it. */
export interface TemplatePast {
  formerProposals?: FormerSettings[];
  /** The data keys that fields had before: older documents still have values there. With the present ones. */
  formerKeys?: Record<string, string>;
  /** What was taken out of the design, by the data keys that it had last. */
  goneFields?: KnownId[];
  formulaTimes?: FormulaTimes;
  /** The latest settings for each choice of categories, also of those that no longer get the template. */
  formerSyncSettings?: SyncSetting[];
}

export type Place = Pick<Template, "group" | "index">;

/** What becomes of documents when others are made from them. */
export interface MergeRelation extends Item {
  /** Sum of the actions offered. */
  action: number | null;
  createRemote: boolean;
  mapAllKeys: boolean;
  /** Documents follow later changes of all mapped fields, not only of those marked with `update`. */
  updateAllKeys?: boolean;
  map: { sourceKey: string; targetKey: string; update?: boolean }[];
  rules: MergeRule[];
  pluckKey?: string;
  skipDefaultData: boolean;
  defaultDataSetKey?: string;
  /** The default data sets that values choose by other names: an item of a list or a set has been renamed since. */
  setsOfRenamed?: Record<string, string>;
}

export interface MergeRule {
  operation: number;
  operationKey?: string;
  primaryKeys?: string[];
}

interface MergeSettings extends MergeRelation {
  /** 1 for documents of the same template, 2 for those of all others; or the sum. */
  target: number;
}

export interface MergeTemplate extends MergeRelation {
  targetId: string;
  templateId: string;
  filterKey?: string;
  filterValue?: string;
  /** What the same item of a list was called before: earlier documents still have it. */
  formerValues?: string[];
}

/** Which pages and fields are closed, and for whom. */
export type AccessRestriction = Restriction & Item;

/** How documents are shared with partners of some categories. */
export interface SyncSetting extends Item {
  categories?: string[];
  shared?: boolean;
  published?: boolean;
  accessRestriction?: AccessRestriction | null;
  /** Fields whose values name the partner that a document is for. */
  syncMatchKeys?: string[];
}
