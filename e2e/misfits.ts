/*
 * Runs one function inside the page and returns a list of complaints, so an empty list means that
 * no misfit was found. It picks the layer to judge, then goes through grids, headers, buttons,
 * chat lines and inputs, where it just measures. The last pass scrolls controls into view, so it
 * has to stay last: it would move what the earlier passes look at. The function is serialized on
 * its way to the browser and can't use anything declared outside it.
 */
import type { Page } from "playwright-core";

/** What users can't reach, press or read in the topmost window or menu, or on the page where none is open. */
export function misfits(page: Page): Promise<string[]> {
  return page.evaluate(() => {
    // The matches come in document order, so the last one counts as topmost; z-index plays no
    // part.
    const layers = [...document.querySelectorAll<HTMLElement>("[role=dialog], [role=menu], .floating-panel")];
    const layer = layers.at(-1) ?? document.body;
    const shown = (selector: string) =>
      [...layer.querySelectorAll<HTMLElement>(selector)].filter(
        (element) =>
          element.offsetWidth > 1 &&
          !element.closest("[inert]") &&
          element.checkVisibility({ visibilityProperty: true }),
      );
    // Both widths are whole numbers, so one pixel of rounding is let through: 101 in 100 isn't
    // cut, 102 is. A width of 0, as inline elements report, says nothing and is passed over.
    const isCut = ({ scrollWidth, clientWidth }: Element) => clientWidth > 0 && scrollWidth > clientWidth + 1;
    const found: string[] = [];
    const note = (element: HTMLElement, fault: string) => {
      const name =
        element.ariaLabel ||
        element.textContent ||
        element.closest(".field")?.textContent ||
        element.className;
      found.push(`"${name.trim()}" ${fault}`);
    };

    const isMenu = layer.matches("[role=menu], .floating-panel");
    // Scrolling is accepted once the menu takes 90% of the height. In a window of 664 pixels the
    // bound is 597.6: a scrolling menu of 500 is noted, one of 600 isn't.
    if (isMenu && layer.scrollHeight > layer.clientHeight + 1 && layer.clientHeight < 0.9 * innerHeight)
      note(layer, "scrolls although the page has room");
    for (const table of shown(".vexo-grid")) {
      if (!table.querySelector(".grid-row, .grid-empty")) note(table, "is still loading");
      const above = table.querySelector<HTMLElement>("[role=columnheader]");
      // Reads the inline style alone. Where the property is missing this is NaN, and the
      // comparison below is then false, so nothing is noted.
      const rowHeight = Number.parseFloat(table.style.getPropertyValue("--row-height"));
      if (!table.matches(".full-height") && table.clientHeight < (above?.offsetHeight ?? 0) + rowHeight)
        note(table, "has no room for a row");
      if (isCut(table) && !table.matches("[data-more-left], [data-more-right]"))
        note(table, "doesn't show that it goes on");
    }
    for (const button of shown(".grid-cell button"))
      if (button.getBoundingClientRect().left > innerWidth) note(button, "is out of sight in its row");
    for (const text of shown(".grid-header-text")) {
      const content = document.createRange();
      content.selectNodeContents(text);
      // A part of a pixel is enough to end a text in dots.
      if (content.getBoundingClientRect().width > text.getBoundingClientRect().width)
        note(text, "is cut off");
    }
    // A shortened word can still be recognized, but a shortened number reads as another number. So
    // a cut cell is noted if it holds just digits, points and commas, such as "1,234.5", but not
    // if it holds "Lot 12".
    for (const text of shown("button, [role=tab], .grid-cell"))
      if (isCut(text) && (!text.matches(".grid-cell") || /^[\d.,]+$/.test(text.textContent)))
        note(text, "is cut off");
    // Doesn't go through `shown`, which drops elements up to one pixel wide: a line squeezed to
    // nothing is exactly what is sought here.
    for (const text of layer.querySelectorAll<HTMLElement>(".vexo-chat-line"))
      if (text.checkVisibility() && text.scrollWidth > text.clientWidth && text.clientWidth < 40)
        note(text, "has no room to be read");
    for (const input of shown("input:not([type=checkbox], [type=radio]), textarea"))
      if (input.offsetWidth < 30) note(input, "has no room to type in");

    for (const control of shown("button, input, textarea, [role=tab], [role=menuitem]")) {
      const whole = control.closest("label") ?? control;
      // A smooth scroll would still be under way when the position is read below.
      whole.scrollIntoView({ block: "center", inline: "center", behavior: "instant" });
      // Code can scroll what a finger can't.
      for (let around = whole.parentElement; around; around = around.parentElement) {
        const { overflowX, overflowY } = getComputedStyle(around);
        if (overflowX === "hidden") around.scrollLeft = 0;
        if (overflowY === "hidden") around.scrollTop = 0;
      }
      const content = document.createRange();
      content.selectNode(whole);
      // A label can be stretched far beyond its text and box, so its contents are measured instead
      // of the label itself.
      if (whole !== control) content.selectNodeContents(whole);
      const { left, right, top, bottom } = content.getBoundingClientRect();
      if (left < 0 || top < 0 || right > innerWidth + 1 || bottom > innerHeight + 1)
        note(whole, "can't be reached");
      else
        for (const x of [left + 3, (left + right) / 2, right - 3]) {
          // Probes both ends and the middle: a control from 100 to 200 is hit at 103, 150 and 197.
          // Hitting an ancestor is no cover, and the first cover found ends the loop, so a control
          // is noted once at most.
          const hit = document.elementFromPoint(x, (top + bottom) / 2);
          if (whole.contains(hit) || hit?.contains(whole)) continue;
          note(whole, `is covered by "${hit?.className}"`);
          break;
        }
    }
    return found;
  });
}
