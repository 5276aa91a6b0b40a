import { fileNameOf, type PlannedFile } from "./PlannedFile.ts";

export interface Sheet {
  name: string;
  /** The type is that of a data schema. */
  columns: readonly { text: string; type?: string }[];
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
