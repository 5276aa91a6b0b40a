import { wait } from "../base/dates/clock";

/** Resolves when the page has painted what was just changed: wait for it before heavy work. */
export async function painted(): Promise<void> {
  await wait(10);
  if (typeof document === "undefined" || document.hidden) return;
  await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
}
