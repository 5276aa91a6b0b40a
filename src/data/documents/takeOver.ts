import type { AbstractForm } from "./AbstractForm";
import { Form } from "./Form";

/** Notes what the server has done with a document. Only the device's copy has yet to store it. */
export function takeOver(form: AbstractForm, values: Record<string, unknown>): void {
  if (form instanceof Form) form.set(values);
  else form.load(values);
}
