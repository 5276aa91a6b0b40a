import { setImmediate } from "node:timers/promises";
import type { Store } from "../store/openStore.ts";
import type { Form } from "./Form.ts";

const PORTION = 20;

/**
 * Changes documents until `next` finds no more. Thousands would take seconds, so all but the first portion follow
 * after the answer, taking turns with other requests.
 * @param follow what a changed document entails
 */
export function changeInPortions(
  store: Store,
  next: (limit: number) => Form[],
  changesOf: (form: Form) => Partial<Form>,
  follow?: (form: Form) => void,
): void {
  const forms = next(PORTION);
  for (const form of forms) {
    const changed = store.forms.change(form, changesOf(form));
    follow?.(changed);
  }
  if (forms.length < PORTION) return;
  store.afterCommit(async () => {
    await setImmediate();
    await store.transaction(() => changeInPortions(store, next, changesOf, follow));
  });
}
