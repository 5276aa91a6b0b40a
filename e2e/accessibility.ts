import axe from "axe-core";
import type { Page } from "playwright-core";
import { expect } from "vitest";

/** Fails when axe-core finds a serious or critical fault in what the page shows now. */
export async function expectAccessible(page: Page): Promise<void> {
  await page.evaluate(axe.source); // a script element would break the page's security policy
  const { violations } = await page.evaluate(async () => {
    // Colors that still fade in would be judged too pale.
    const ending = document
      .getAnimations()
      .filter(
        ({ effect, playState }) => playState === "running" && effect?.getTiming().iterations !== Infinity,
      );
    // One in a part that the browser doesn't lay out, such as a page out of view, never reports its end.
    const limit = new Promise((end) => setTimeout(end, 3000));
    await Promise.race([Promise.allSettled(ending.map(({ finished }) => finished)), limit]);
    return (window as unknown as { axe: typeof axe }).axe.run({ resultTypes: ["violations"] });
  });
  const faults = violations
    .filter(({ impact }) => impact === "serious" || impact === "critical")
    .flatMap(({ id, nodes }) => nodes.map(({ html, failureSummary }) => `${id}: ${html}\n${failureSummary}`));
  expect(faults).toEqual([]);
}
