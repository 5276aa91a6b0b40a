/*
 * Renders 2010 rows in a 200 px scroller and checks that LongList keeps the full scroll height
 * with few rows drawn.
 */
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { LongList } from "./LongList";
import { draw } from "./testing/draw";

test("of a long table only what is near the view is drawn, and scrolling reaches its end", async () => {
  const numbers = Array.from({ length: 2010 }, (_, number) => number);
  draw(
    <div data-testid="scroller" style={{ height: 200, overflow: "auto" }}>
      <table style={{ borderSpacing: 0 }}>
        <LongList as="tbody" items={numbers} itemHeight={40}>
          {(number) => (
            <tr key={number} style={{ height: 40 }}>
              <td>Row {number}</td>
            </tr>
          )}
        </LongList>
      </table>
    </div>,
  );
  await expect.element(page.getByText("Row 0")).toBeVisible();
  const scroller = page.getByTestId("scroller").element();
  // Undrawn portions hold their place by the guess: 80 * 1000 px, and 400 px for the last ten
  // rows.
  expect(scroller.scrollHeight).toBe(2010 * 40);
  scroller.scrollTop = scroller.scrollHeight;
  await expect.element(page.getByText("Row 2009")).toBeVisible();
  // Just the portion of rows 2000 to 2009 is left; the first has given up its rows again.
  await expect.poll(() => scroller.querySelectorAll("tr").length).toBe(10);
});
