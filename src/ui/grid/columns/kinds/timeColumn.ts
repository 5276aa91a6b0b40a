/*
 * Builds a column that reads times in their stored form and shows them in a format of its own. The
 * filter, the shown text, pasted texts and the editor all get the same `format`, unless the
 * caller's settings replace one of them.
 */
import { parseDate } from "../../../../base/dates/dates";
import { formatDate } from "../../../../base/dates/formatDate";
import { readTime, STORED_TIME } from "../../../../base/dates/readTime";
import type { Entity } from "../../../../base/records/Entity";
import { timeFilter } from "../../filters/filterKinds";
import "../../../fields/TimeField";
import type { ColumnSettings } from "../ColumnSettings";
import { editorOf, type KindSettings } from "./textColumn";

interface TimeColumnSettings<R extends Entity> extends KindSettings<R, "timefield"> {
  format?: string;
}

/** Times of day, held as texts such as "09:30". */
export function timeColumn<R extends Entity>({
  format = STORED_TIME,
  editor,
  ...settings
}: TimeColumnSettings<R>): ColumnSettings<R> {
  return {
    filter: timeFilter(format),
    // The stored text is parsed with `STORED_TIME`, whatever `format` is. A value that gives no
    // time is shown as it stands, and null or undefined as an empty text.
    toText: (value) => {
      const time = typeof value === "string" ? parseDate(value, STORED_TIME) : undefined;
      return time ? formatDate(time, format) : String(value ?? "");
    },
    parse: (text) => readTime(text, format),
    ...settings,
    editor: editorOf("timefield", editor && { format, ...editor }),
  };
}
