import type { Joined } from "../contents/joinEdits.ts";
import type { Form } from "../records/Form.ts";
import { companyWhere, type FormAccess } from "./FormAccess.ts";
import { notify } from "./notify.ts";

/** Notifies an editor of the fields that others have changed, too, and these where a picture of theirs may have given way. */
export function tellOfJoined(
  { store, caller }: FormAccess,
  form: Form,
  { replaced, kept }: Joined,
  lastChange = "",
): void {
  if (kept.length) notify(store, caller, form, `Others were first to fill in: ${kept.join(", ")}`);
  if (!replaced.length) return;
  notify(store, caller, form, `Replaced a picture of others: ${replaced.join(", ")}`);
  const later = store.formVersions.by("form", form.formId, { from: lastChange });
  const editors = later.flatMap(({ timestamp, userId }) => (timestamp > lastChange ? userId : []));
  for (const userId of new Set(editors)) {
    const tenantId = userId !== caller.userId && companyWhere(store, userId, "view", form);
    const news = `${caller.user.name} has replaced a picture: ${replaced.join(", ")}`;
    if (tenantId) notify(store, { userId, tenantId }, form, news);
  }
}
