/*
 * Collects the numbered records of a field with several values into one row per choice. For
 * lookups and read-only forms the stored text is put into the value itself, unless the field is
 * translated or no row has a text.
 */
import type { TagControl, TagRow } from "../controls";
import type { OpenForm } from "../OpenForm";
import { hideEmpty } from "./prepareField";

/** Gives a field with several values its rows. */
export function prepareTags(form: OpenForm, field: TagControl): void {
  if (!field.dataKey) return;
  const rows = readRows(form, field.dataKey);
  if (rows.length === 0) {
    hideEmpty(form, field);
    return;
  }

  const bringsTexts = field.get("isLookup") || form.isReadOnly;
  const hasTexts = !field.get("translated") && rows.some((row) => row["_-display"] !== undefined);
  field.set({ value: bringsTexts && hasTexts ? rows.map((row) => withItsText(field, row)) : rows });
}

function readRows({ document }: OpenForm, dataKey: string): TagRow[] {
  const rows: TagRow[] = [];
  for (const { k, v } of document.getRecords(dataKey, true)) {
    const [row, property] = k.slice(dataKey.length + 1).split(".");
    if (!k.startsWith(`${dataKey}.`) || !property) continue;
    // A text may come before its value, so a new row begins with a null value.
    rows[Number(row)] = { ...(rows[Number(row)] ?? { _: null }), [property]: v };
  }
  return rows.filter(Boolean);
}

function withItsText(field: TagControl, row: TagRow): TagRow {
  const valueField = (field.get("valueField") as string | undefined) ?? "v";
  const displayField = (field.get("displayField") as string | undefined) ?? "t";
  // With the default fields, "B2" with the text "Nut" becomes { v: "B2", t: "Nut" }.
  return { ...row, _: { [valueField]: row._, [displayField]: row["_-display"] ?? row._ } };
}
