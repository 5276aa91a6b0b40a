/** Where the offline worker keeps the answers that it has seen. */
export const OFFLINE_ANSWERS = "vexo-answers";

/** Drops them: they were meant for the user before. */
export async function forgetOfflineAnswers(): Promise<void> {
  await globalThis.caches?.delete(OFFLINE_ANSWERS);
}
