import type { OpenForm } from "./OpenForm";

/** Masks the form while something is done. */
export async function underMask<T>(
  form: OpenForm,
  text: string | undefined,
  work: () => Promise<T>,
): Promise<T> {
  return form.panel ? form.panel.underMask(work, text, { overWindows: true }) : work();
}
