/** In milliseconds. Whatever the user does meanwhile waits no longer. */
const LONGEST_PORTION = 30;

/**
 * Works through many items in portions, between which the page responds. The first portion runs at once, so that
 * little work is done when this returns. Once `until` is aborted, the rest is left.
 */
export async function inPortions<T>(
  items: Iterable<T>,
  work: (item: T) => void,
  until?: AbortSignal,
): Promise<void> {
  let end = performance.now() + LONGEST_PORTION;
  for (const item of items) {
    if (performance.now() >= end) {
      await nextTask();
      if (until?.aborted) return;
      end = performance.now() + LONGEST_PORTION;
    }
    work(item);
  }
}

/** Lets the page respond before the work goes on. */
export function nextTask(): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve));
}
