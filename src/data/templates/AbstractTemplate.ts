import { compareStructural } from "mobx";
import type { ConditionalStyle } from "../../base/calculation/rules";
import type { DataEntry } from "../../base/entries/DataEntry";
import { derived, flag, int, list, map, text, value } from "../../base/records/fields";
import { record } from "../../base/records/record";
import type { AccessRestriction } from "../../base/templates/AccessRestriction";
import type { FormerSettings } from "../../base/templates/formerSettings";
import type { FormulaTimes } from "../../base/templates/formulaTimes";
import type { KeyMapRow, ListBinding, Repeater } from "../../base/templates/KeyMapRow";
import type { PageComponent } from "../../base/templates/PageComponent";
import type { Calculation } from "../../base/templates/translateKeys";
import type { Translation } from "../../base/templates/translations";
import type { AttachmentEntry } from "../documents/AttachmentEntry";
import type { FileRef } from "../files/FileRef";
import type { MergeSettingsData, MergeTemplateData } from "./MergeRelation";

/** Initial values that a new document can start with. */
export interface DataSet {
  name: string;
  data: DataEntry[];
}

/** Ties a date field to an activity. */
export interface EventMap {
  id: string;
  dateKey: string;
  /** As in "1.00:00:00": days, hours, minutes, seconds. */
  defaultDuration?: string;
  linkFormMode?: unknown;
}

export interface LocationSettings {
  /** How often an open document notes where it is; 0 for never. */
  autoIntervalMinutes?: number;
  /** Data keys of fields whose text is a position. */
  saveFromKeys?: string[];
}

/** How documents are shared with partners of some categories. */
export interface SyncSettings {
  categories?: string[];
  accessRestriction?: AccessRestriction;
  [setting: string]: unknown;
}

/** A kind of document. What the device's copy and the server's form of it have in common. */
export class AbstractTemplate extends record({
  /** The server's id. */
  templateId: text(),
  divs: list<string>(),
  name: text(""),
  billingModule: text(),
  /** An order number and a glyph may stand before the name: "1|f275|Factories". */
  group: text(),
  /** The place within the group. */
  index: int(0),
  groupDefault: derived((template: { group?: string }): string => template.group || "All"),
  sortByTpl: text(),
  sortDatesKey: text(),
  sortDateFormat: text(),
  /** Patterns of data keys in braces, by which other documents refer to one of this kind. */
  primaryKeyStringTemplates: value<string[]>(),
  foreignKeySettings: list<{ templateId: string; stringTemplates: string[] }>(),
  thumbnailKey: text(),
  /** Patterns with data keys in braces: of a document's title, and of the names of its exports. */
  titleTpl: text(),
  fileTpl: text(),
  published: flag(false),
  /** No new document can be made of it. */
  readOnly: flag(false),
  lastChange: text(),
  files: list<FileRef>(),
  lists: list<ListBinding>(),
  /** By language code. */
  translations: map<Translation[]>(),
  calculations: list<Calculation>(),
  conditionalStyles: list<ConditionalStyle>(),
  repeaters: list<Repeater>(),
  /** The next automatic data key. */
  nextKey: text(),
  /** The keys that its components have had: documents can hold values under them. */
  usedKeys: list<string>(),
  /** The data schema of its documents. */
  keyMap: list<KeyMapRow>(),
  pages: list<PageComponent>(),
  /** The server adds to these two. */
  formerProposals: list<FormerSettings>(),
  formulaTimes: value<FormulaTimes>(() => ({})),
  defaultData: list<DataSet>(),
  attachments: list<AttachmentEntry>({ equal: compareStructural }),
  mergeSettings: value<MergeSettingsData>(() => ({})),
  mergeTemplates: list<MergeTemplateData>(),
  eventMaps: list<EventMap>(),
  locationSettings: value<LocationSettings>(() => ({})),
  accessRestriction: value<AccessRestriction | null>(undefined, { equal: compareStructural }),
  /** The template that a new one is a copy of: it hides the same, also what doesn't concern its designer. */
  copiedFrom: text(),
  /** A document can be shared with several partners at once. */
  isMultiPartnerSharing: flag(),
  syncSettings: list<SyncSettings>(),
  /** The partner that shared the template; none for the company's own. */
  syncFrom: value<{ clientId?: string; name?: string; codeName: string; shortName: string } | null>(),
  chatSettings: value<{ isDisabled?: boolean }>(() => ({})),
  /** Not offered for new documents. */
  hidden: flag(false),
}) {}
