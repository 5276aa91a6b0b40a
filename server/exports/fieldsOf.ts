import { titleOf } from "../../src/base/templates/fieldName.ts";
import { besideItems } from "../../src/base/templates/fieldValues.ts";
import { generateDataSchema } from "../../src/base/templates/generateDataSchema.ts";
import type { KeyMapRow } from "../../src/base/templates/KeyMapRow.ts";
import { childrenOf, type PageComponent } from "../../src/base/templates/PageComponent.ts";

/** Stands for a dot within a part of a name: the parts are joined by dots. */
const INNER_DOT = "\0";

/**
 * What the components hold, by the keys of an `ExportedForm`'s values without their row numbers. Each field has a name: where
 * its designer gave none, it is what the page shows beside it.
 */
export function fieldsOf(components: readonly PageComponent[]): Map<string, KeyMapRow> {
  const rows = components.flatMap((component) => generateDataSchema(withName(component)));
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

/** The name of a field, or of the repeated part that it lies in, as people read it. */
export function headOf({ name, key }: KeyMapRow, isPart = false): string {
  const parts = (name ?? key).split(".");
  return (isPart ? parts.slice(0, -1) : parts).join(".").replaceAll(INNER_DOT, ".");
}

function withName(component: PageComponent): PageComponent {
  const { key, items } = component;
  const children = childrenOf(component).map(withName);
  return {
    ...component,
    ...(key && { keyName: (titleOf(component) || key).replaceAll(".", INNER_DOT) }),
    ...(children.length > 0 && { [items ? "items" : "columns"]: children }),
  };
}

/** Several choices are one field to people, though each has a row beneath its key. */
export function asOneField(row: KeyMapRow): KeyMapRow {
  if (!row.key.endsWith("._")) return row;
  return { ...row, key: row.key.slice(0, -2), name: row.name?.replace(/\.[^.]*$/, "") ?? null };
}

export function isFileField({ type }: KeyMapRow): boolean {
  return type === "file" || type === "attachment";
}
