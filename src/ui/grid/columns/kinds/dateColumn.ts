import { dateFormat, readDate } from "../../../../base/dates/dates";
import { formatDate } from "../../../../base/dates/formatDate";
import type { Entity } from "../../../../base/records/Entity";
import "../../../fields/DateField";
import type { ColumnSettings } from "../ColumnSettings";
import { editorOf, type KindSettings } from "./textColumn";

interface DateColumnSettings<R extends Entity> extends KindSettings<R, "datefield"> {
  format?: string;
}

export function dateColumn<R extends Entity>({
  format = dateFormat,
  editor,
  ...settings
}: DateColumnSettings<R>): ColumnSettings<R> {
  return {
    filter: "date",
    sortValue: (record) => readDate(record.get(settings.dataIndex ?? ""))?.getTime(),
    toText: (value) => {
      const date = readDate(value);
      return date ? formatDate(date, format) : "";
    },
    parse: readPasted,
    ...settings,
    editor: editorOf("datefield", editor && { format, ...editor }),
  };
}

/** Whatever programs write for a date; what is none gives none. */
function readPasted(text: string): Date | null {
  const date = readDate(text) ?? new Date(text);
  return Number.isNaN(date.getTime()) ? null : date;
}
