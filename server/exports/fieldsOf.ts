import { besideItems } from "../../src/base/templates/fieldValues.ts";
import { generateDataSchema } from "../../src/base/templates/generateDataSchema.ts";
import type { KeyMapRow } from "../../src/base/templates/KeyMapRow.ts";
import type { PageComponent } from "../../src/base/templates/PageComponent.ts";

/** What the components hold, by the keys of an `ExportedForm`'s values without their row numbers. */
export function fieldsOf(components: readonly PageComponent[]): Map<string, KeyMapRow> {
  const rows = components.flatMap((component) => generateDataSchema(component));
  const isBesideItem = besideItems(rows);
  const keys = new Set(rows.map(({ key }) => key));
  const fields = new Map<string, KeyMapRow>();
  for (const row of rows) {
    if (isBesideItem(row.key)) continue;
    const field = keys.has(`${row.key}-display`) ? asOneField(row) : row;
    fields.set(field.key, field);
  }
  return fields;
}

/** Several choices are one field to people, though each has a row beneath its key. */
export function asOneField(row: KeyMapRow): KeyMapRow {
  if (!row.key.endsWith("._")) return row;
  return { ...row, key: row.key.slice(0, -2), name: row.name?.replace(/\.[^.]*$/, "") ?? null };
}

export function isFileField({ type }: KeyMapRow): boolean {
  return type === "file" || type === "attachment";
}
