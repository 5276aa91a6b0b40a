import { flag, int, number, text } from "../../base/records/fields";
import { record } from "../../base/records/record";

/** A failure that is told to the server rather than to the user. */
export class ClientError extends record({
  id: text(),
  userName: text(""),
  timestamp: text(),
  msg: text(),
  status: int(),
  httpMethod: text(),
  url: text(),
  sourceClass: text(),
  sourceMethod: text(),
  stack: text(),
  version: text(),
  browserVersion: text(),
  browserName: text(),
  os: text(),
  device: text(),
  phoneShell: flag(),
  /** In megabytes. */
  localStorageSize: number(),
}) {}
