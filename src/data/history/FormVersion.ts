import type { DataEntry } from "../../base/entries/DataEntry";
import { flag, list, map, text } from "../../base/records/fields";
import { record } from "../../base/records/record";
import type { FileRef } from "../files/FileRef";

/** In a row, the place's name for all versions: rows come and go, and their numbers change. */
interface Lasting {
  lasting?: string;
}

/** What a document held before one of its changes. */
export class FormVersion extends record({
  /** Who made the change. */
  user: text(),
  /** The present state. */
  latest: flag(),
  timestamp: text(),
  /** By name: true for tags that the change took away, false for those that it set. */
  tags: map<boolean>(),
  /** The former values. */
  data: list<DataEntry & Lasting>(),
  files: list<FileRef & Lasting>(),
}) {}
