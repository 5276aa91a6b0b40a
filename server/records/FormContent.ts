import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import type { RowNames } from "../../src/base/entries/rowNames.ts";
import type { Item } from "./Item.ts";

/** In one document, as devices may send it. */
export const MOST_VALUES = 200_000;
export const MOST_FILES = 10_000;

/** What the editors of a document send: one state of it. */
export interface FormContent extends Item {
  templateId: string;
  title: string;
  /** Moves on with every edit, never with tags, locks, shares or what comes from the document's origins. */
  lastChange: string;
  sortDate: string;
  /** Names the device's copy that the document began as. */
  creatorUUID?: string;
  replaceFormIds?: string[];
  /** The `lastChange` that the template had when the document was begun. Earlier ones lack it. */
  begunWith?: string;
  /** The fields, or values in their rows, that are results of formulas which came later (`formulaTimes.ts`). */
  calculated?: string[];
  /** What the items were called that the template proposed when the document was begun, by the item ids of their fields. */
  proposedNames?: Record<string, string>;
  parentIds: string[];
  divs: string[];
  tags: string[];
  data: DataEntry[];
  files: FileRef[];
  rowNames?: RowNames;
  locationMarkers?: LocationMarker[];
}

/** Where the document was at some time. As a device sent it: nothing about it is certain. */
export type LocationMarker = { key?: unknown; location?: { coordinates?: unknown } } | null;

export interface FileRef extends Item {
  /** The field that the file belongs to. */
  key: string;
  /** Which of the field's files it is; "src" when not given. */
  property?: string;
  fileId?: string;
  storeId?: string;
  /** Where an editor has yet to choose between several contents of the field: which of them it belongs to. */
  option?: number;
}

/** Whether a document that the server has made can be edited: its device sends all of it. */
export function canBeSent({ data, files }: Pick<FormContent, "data" | "files">): boolean {
  return data.length <= MOST_VALUES && files.length <= MOST_FILES;
}
