import axe from "axe-core";
import type { Page } from "playwright-core";
import { expect } from "vitest";

/** Fails when axe-core finds a serious or critical fault in what the page shows now, or a rule of `expectClear` is broken. */
export async function expectAccessible(page: Page): Promise<void> {
  await page.emulateMedia({ forcedColors: "active" });
  await expectClear(page);
  await page.emulateMedia({ forcedColors: null });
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

/**
 * Fails where somebody who is read to isn't told what others see, or where somebody whose system sets the colors doesn't see
 * what has opened and where the keys are. The page's colors are to be forced.
 */
export async function expectClear(page: Page): Promise<void> {
  expect(await page.evaluate(findFaults)).toEqual([]);
}

function findFaults(): string[] {
  const all = (selector: string) => [...document.querySelectorAll(selector)];
  const descriptionOf = (element: Element | null | undefined) =>
    element?.ariaDescription ??
    document.getElementById(element?.getAttribute("aria-describedby") ?? "")?.textContent ??
    "";
  const onlyAsks = (dialog: Element) =>
    !dialog.querySelector(
      "input, textarea, ul, img, canvas, [role=grid], [role=treegrid], [role=progressbar]",
    );
  const textsBefore = (cell: Element): string[] => {
    const texts: string[] = [];
    for (let other = cell.previousElementSibling; other; other = other.previousElementSibling)
      if (!other.querySelector("*") && other.textContent?.trim()) texts.push(other.textContent);
    return texts;
  };
  const saysRow = (cell: Element) =>
    textsBefore(cell).every((text) => descriptionOf(cell.querySelector("input, textarea")).includes(text));
  const isToldByField = (tag: Element) =>
    descriptionOf(tag.closest(".tags")?.querySelector("input")).includes(tag.textContent);

  const lines = "[role=option], [role=treeitem], [role^=menuitem], .date-picker td > button";
  const lineAtKeys = document.activeElement?.getAttribute("aria-activedescendant");
  const isAtKeys = (line: Element) => line.matches(":focus, .active") || line.id === lineAtKeys;
  const lookOf = (line: Element) => getComputedStyle(line).outline;
  const looksLikeOthers = (line: Element) =>
    [...(line.closest(".floating-panel")?.querySelectorAll(lines) ?? [])].some(
      (other) => other !== line && lookOf(other) === lookOf(line),
    );

  const faults: Record<string, Element[]> = {
    "The focus is on a plain element": all(
      ":focus:not(body, a, button, input, textarea, [role], [aria-label])",
    ),
    "A box doesn't say what it asks": all("[role=dialog]").filter(
      (box) => onlyAsks(box) && !descriptionOf(box),
    ),
    "Only a dot tells what is unread": all("button:is([data-counter], [class*=unread])").filter(
      (button) => !descriptionOf(button).includes("unread"),
    ),
    "A field doesn't say what it holds": all(".tags > .tag > span:first-child").filter(
      (tag) => !isToldByField(tag),
    ),
    "A cell that is typed in doesn't say which row it is in": all(".grid-cell.edited").filter(
      (cell) => !saysRow(cell),
    ),
    "A table doesn't say where the keys are": all(":is([role=grid], [role=treegrid]):focus").filter(
      (grid) => lineAtKeys && !grid.querySelector(`[id="${lineAtKeys}"]`),
    ),
    "Only its look tells that a reading is beyond its limit": all(".out-of-tolerance").filter(
      (cell) => !descriptionOf(cell).includes("Out of tolerance"),
    ),
    "What has opened has no edge": all(".floating-panel, [role=dialog]").filter(
      (panel) => getComputedStyle(panel).borderTopStyle === "none",
    ),
    "Nothing marks the line that the keys are at": all(lines).filter(isAtKeys).filter(looksLikeOthers),
  };
  return Object.entries(faults).flatMap(([fault, elements]) =>
    elements.map(({ outerHTML }) => `${fault}: ${outerHTML.slice(0, 200)}`),
  );
}
