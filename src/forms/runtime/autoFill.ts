import { clock } from "../../base/clock";
import { nanoId, simpleId } from "../../base/ids";
import { timestamp } from "../../base/times";
import { Account } from "../../core/Account";
import type { Component } from "../../ui/Component";
import { takesValue } from "./controls";
import { isEmpty } from "./isEmpty";
import type { OpenForm } from "./OpenForm";

/** Fills an empty field when it is first shown. The change it makes is written like one of the user's. */
export function autoFill(form: OpenForm, field: Component): void {
  const kind = field.get("autofill");
  if (!kind || form.mode === "disabled" || !takesValue(field) || !isEmpty(field.getValue())) return;
  const value = valueFor(String(kind), form, field);
  if (value === undefined || value === null) return;
  const prefix = field.get("autofillPrefix");
  field.setValue(typeof prefix === "string" ? prefix + value : value);
}

function valueFor(kind: string, form: OpenForm, field: Component): unknown {
  const user = Account.getUser();
  switch (kind) {
    case "date":
      return field.is("datefield") || field.is("timefield") ? new Date(clock.now()) : timestamp();
    case "accountcodename":
      return form.template.syncFrom?.codeName;
    case "accountshortname":
      return form.template.syncFrom?.shortName;
    case "userid":
      return user?.userId;
    case "user":
      return user && `${user.name} <${user.email}>`;
    case "email":
      return user?.email;
    case "userrealname":
      return user?.name;
    case "copyindex":
      return form.document.parentIds.length + 1;
    case "simpleid":
      return simpleId();
    case "nanoid":
      return nanoId();
    default:
      return undefined;
  }
}
