/*
 * Makes the settings of a date column in which one `format` serves to show values, to read pasted
 * text and, unless the editor names its own, to edit.
 */
import { DATE_FORMAT, parseTypedDate, readDate } from "../../../../base/dates/dates";
import type { Entity } from "../../../../base/records/Entity";
import { textOfType } from "../../../../base/values/textOfType";
import "../../../fields/DateField";
import type { ColumnSettings } from "../ColumnSettings";
import { editorOf, type KindSettings } from "./textColumn";

interface DateColumnSettings<R extends Entity> extends KindSettings<R, "datefield"> {
  format?: string;
}

export function dateColumn<R extends Entity>({
  format = DATE_FORMAT,
  editor,
  ...settings
}: DateColumnSettings<R>): ColumnSettings<R> {
  return {
    isDate: true,
    filter: "date",
    // Reads the data field itself, so a column with its own `value` has to bring a matching
    // `sortValue`.
    sortValue: (record) => readDate(record.get(settings.dataIndex ?? ""))?.getTime(),
    toText: (value) => textOfType(value, "date", format),
    // The column's format gets the first try at an ambiguous text.
    parse: (text) => parseTypedDate(text, format) ?? readDate(text),
    ...settings,
    editor: editorOf("datefield", editor && { format, ...editor }),
  };
}
