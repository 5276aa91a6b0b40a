import type { OpenForm } from "./OpenForm";

/** Masks the pages while a file is made and stored. */
export function storeUnderMask<T>(form: OpenForm, text: string, work: () => Promise<T>): Promise<T> {
  return form.store(form.pages ? form.pages.mask.during(work, text, true) : work());
}

/** Masks the form while something is done. */
export async function underMask<T>(
  form: OpenForm,
  text: string | undefined,
  work: () => Promise<T>,
): Promise<T> {
  return form.panel ? form.panel.underMask(work, text, { overWindows: true }) : work();
}
