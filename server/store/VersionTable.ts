import type { FormVersion } from "../records/Form.ts";
import type { Database } from "./Database.ts";
import type { LongData } from "./LongData.ts";
import { Table } from "./Table.ts";

const keys = {
  form: ({ formId }: FormVersion) => formId,
  file: ({ content }: FormVersion) => content.files.map((file) => file.fileId),
};

/** The documents as they were after each change, by its time. */
export class VersionTable extends Table<FormVersion, keyof typeof keys> {
  constructor(
    database: Database,
    readonly longData: LongData,
  ) {
    super(database, "formVersions", "versionId", { keys, order: ({ timestamp }) => timestamp });
  }

  /** Makes a document's history that of another one. */
  handOn(formId: string, successorId: string): void {
    this.longData.handOn(formId, successorId);
    for (const version of this.each("form", formId)) this.change(version, { formId: successorId });
  }

  /** Removes a deleted document's history, with all long values. */
  removeOf(formId: string): void {
    for (const { versionId } of this.each("form", formId)) this.remove(versionId);
    this.longData.removeOf(formId);
  }

  protected override toJson(version: FormVersion): string {
    return this.longData.toJson(version);
  }

  protected override fromJson(json: string): FormVersion {
    return this.longData.fromJson(json);
  }
}
