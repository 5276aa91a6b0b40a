import type { OpenForm } from "./OpenForm";

/** Masks the form while something is done. */
export async function underMask<T>(
  form: OpenForm,
  text: string | undefined,
  work: () => Promise<T>,
): Promise<T> {
  const { panel } = form;
  await panel?.setLoading(text, { overWindows: true });
  try {
    return await work();
  } finally {
    void panel?.setLoading(false);
  }
}
