/*
 * Keeps form versions as table rows and passes their content and JSON conversion through
 * `LongContents`, so the two must change together.
 */
import type { Database } from "../store/Database.ts";
import { Table } from "../store/Table.ts";
import type { FormVersion } from "./Form.ts";
import type { LongContents } from "./LongContents.ts";

const keys = {
  form: ({ formId }: FormVersion) => formId,
  // A version counts under each file it holds, which lets `VisibleFiles` get from a file to its
  // documents.
  file: ({ content }: FormVersion) => content.files.map((file) => file.fileId),
};

/** The documents as they were after each change, by its time. */
export class VersionTable extends Table<FormVersion, keyof typeof keys> {
  constructor(
    database: Database,
    readonly contents: LongContents,
  ) {
    // `askThread` takes a form's last order as its state, and `VisibleFiles` compares orders with
    // the first readable version.
    super(database, "formVersions", "versionId", { keys, order: ({ timestamp }) => timestamp });
  }

  override put(version: FormVersion): FormVersion {
    // Content is stored before its row, and removed after it.
    this.contents.store(version.versionId, version.content);
    return super.put(version);
  }

  override remove(versionId: string): void {
    super.remove(versionId);
    this.contents.remove(versionId);
  }

  protected override toJson(version: FormVersion): string {
    return this.contents.toJson(version);
  }

  protected override fromJson(json: string): FormVersion {
    return this.contents.fromJson(json);
  }
}
