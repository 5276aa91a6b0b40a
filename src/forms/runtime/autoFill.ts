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
  if (form.mode === "disabled" || !takesValue(field) || !needsNoEntry(field.getValue())) return;
  const value = isOpenToFilling(form, field) && ownValue(form, field);
  if (value) form.values.fillIn(field, value);
}

/** Gives the fields that the server has filled in ahead the name and day of whoever has the document open now. */
export function fillInAnew(form: OpenForm): void {
  if (form.mode !== "enabled") return;
  for (const { k, filledIn } of form.document.data) {
    const field = filledIn === "ahead" ? form.fields.getField(k) : undefined;
    const value = field && isOpenToTemplate(form, field) && ownValue(form, field);
    if (value && takesValue(field)) form.values.fillInAnew(field, value);
  }
}

/** What the field is filled with for the present user. */
function ownValue({ document, template }: OpenForm, field: Component): unknown {
  const kind = field.get("autofill");
  const beginning = { user: Account.getUser(), company: template.syncFrom, parentIds: document.parentIds };
  const value = kind && valueFilledIn(kind, controlType(field.type).dataType, beginning);
  const prefix = field.get("autofillPrefix");
  return value && typeof prefix === "string" ? prefix + value : value;
}

/** Whether the template may fill in a field: nobody has entered or emptied anything there, and it lasts. */
export function isOpenToFilling(form: OpenForm, field: Component): boolean {
  const { document, repeaters } = form;
  const { dataKey = "" } = field;
  const isUntouched = !document.getRecords(dataKey).length && !document.isCleared(dataKey);
  return isUntouched && !repeaters.isTarget(dataKey) && isOpenToTemplate(form, field);
}

/** The server takes what the template fills in for some of the fields that are closed to the user. */
function isOpenToTemplate(form: OpenForm, field: Component): boolean {
  return !form.isRestricted(field) || form.isTaken(field.dataKey ?? "");
}

/** Rows count as shown with their panel, also those that are too far from the view to be drawn, once they are made. */
export function autoFillRows(form: OpenForm, rows: readonly Component[]): void {
  for (const row of rows) {
    if (row.hidden || row.isDeferred) continue;
    autoFill(form, row);
    autoFillRows(form, row.parts);
  }
}
