import { controlType } from "../../base/templates/controlTypes";
import { valueFilledIn } from "../../base/templates/valueFilledIn";
import { needsNoEntry } from "../../base/values/needsNoEntry";
import { Account } from "../../core/session/Account";
import type { Component } from "../../ui/Component";
import { takesValue } from "../controls/kinds";
import type { OpenForm } from "./OpenForm";

/**
 * Fills an empty field when it is first shown, unless the document holds what the field can't show. The change it makes is
 * written like one of the user's.
 */
export function autoFill(form: OpenForm, field: Component): void {
  const kind = field.get("autofill");
  if (!kind || form.mode === "disabled" || !takesValue(field) || !needsNoEntry(field.getValue())) return;
  if (!isOpenToFilling(form, field)) return;
  const beginning = {
    user: Account.getUser(),
    company: form.template.syncFrom,
    parentIds: form.document.parentIds,
  };
  const value = valueFilledIn(kind, controlType(field.type).dataType, beginning);
  if (value === undefined || value === null) return;
  const prefix = field.get("autofillPrefix");
  form.values.fillIn(field, typeof prefix === "string" ? prefix + value : value);
}

/**
 * Whether the template may fill in a field: nobody has entered or emptied anything there, and it lasts. The server takes it for
 * some of the fields that are closed to the user.
 */
export function isOpenToFilling(form: OpenForm, field: Component): boolean {
  const { document, repeaters } = form;
  const { dataKey = "" } = field;
  const isUntouched = !document.getRecords(dataKey).length && !document.isCleared(dataKey);
  if (!isUntouched || repeaters.isTarget(dataKey)) return false;
  return !form.isRestricted(field) || form.isTaken(dataKey);
}

/** Rows count as shown with their panel, also those that are too far from the view to be drawn, once they are made. */
export function autoFillRows(form: OpenForm, rows: readonly Component[]): void {
  for (const row of rows) {
    if (row.hidden || row.isDeferred) continue;
    autoFill(form, row);
    autoFillRows(form, row.parts);
  }
}
