/*
 * Describes a spreadsheet as plain data and builds no bytes: writeContent.ts does that later, and
 * takes a content for a workbook when it has neither `entries` nor `blocks`.
 */
import { fileNameOf, type PlannedFile } from "./PlannedFile.ts";

interface SheetColumn {
  text: string;
  /** That of a data schema. */
  type?: string;
  /** Numbers show no more decimals. */
  places?: number;
}

export interface Sheet {
  name: string;
  columns: readonly SheetColumn[];
  rows: readonly (readonly unknown[])[];
}

export interface Workbook {
  sheets: readonly Sheet[];
}

export function workbook(title: string, sheets: readonly Sheet[]): PlannedFile & { content: Workbook } {
  return {
    name: fileNameOf(title, "xlsx"),
    type: "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet",
    content: { sheets },
  };
}
