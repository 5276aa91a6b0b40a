/*
 * Compares what an editor sent with what was stored and sends one notice listing the entries lost
 * to fields that have closed since. It does nothing unless the caller still holds the lock and the
 * form records the restriction it was taken under. Values and files are checked separately, then
 * joined into a single message.
 */
import { firstByKey, firstValues } from "../../src/base/entries/firstContents.ts";
import { isEmpty } from "../../src/base/values/isEmpty.ts";
import { isSameData } from "../../src/base/values/isSameData.ts";
import type { Form } from "../records/Form.ts";
import type { FormContent } from "../records/FormContent.ts";
import { RestrictedValues } from "../store/RestrictedValues.ts";
import type { FormAccess } from "./FormAccess.ts";
import { notify } from "./notify.ts";

/** So much of a lost value is repeated. */
const MOST_REPEATED = 500;

/**
 * Tells an editor which entries weren't taken over, because a restriction has closed their fields since the document was
 * taken. The device doesn't have them any more.
 */
export function tellOfClosed(access: FormAccess, form: Form, sent: FormContent, stored: FormContent): void {
  const { store, caller } = access;
  const template = store.templates.get(form.content.templateId);
  if (!template || form.lockedBy !== caller.userId || form.takenUnder === undefined) return;
  const before = RestrictedValues.of(template, form.takenUnder);
  const now = access.restrictionOf(form);
  // Only a shortcut: distinct objects with the same open keys give no notice either, since
  // `isClosed` is then false throughout.
  if (before === now) return;

  const isClosed = (key: string) => before.isOpen(key) && !now.isOpen(key);
  const labels = new Map(template.keyMap.map(({ key, name, label }) => [key, label || name || key]));
  const values = firstByKey(stored.data);
  const files = new Set(stored.files.map(({ fileId }) => fileId));
  // With "Price" closed, "12" sent and "10" stored, the line is "Price: 12". Emptied fields are
  // left out, and so are keys without a label, though files fall back to their key.
  const lost = [
    ...firstValues(sent.data)
      .filter(({ k, v }) => labels.has(k) && isClosed(k) && !isEmpty(v) && !isSameData(values.get(k), v))
      .map(({ k, v }) => `${labels.get(k)}: ${String(v).slice(0, MOST_REPEATED)}`),
    ...sent.files
      .filter(({ key, fileId }) => isClosed(key) && !files.has(fileId))
      .map(({ key }) => `${labels.get(key) ?? key}: a file`),
  ];
  if (lost.length)
    notify(store, caller, form, `Not taken over, as you may no longer change it: ${lost.join("; ")}`);
}
