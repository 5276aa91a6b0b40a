/** Where the offline worker keeps the answers that it has seen. */
export const offlineAnswers = "vexo-answers";

/** Drops them: they were meant for the user before. */
export async function forgetOfflineAnswers(): Promise<void> {
  await globalThis.caches?.delete(offlineAnswers);
}
