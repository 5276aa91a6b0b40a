/*
 * Checks that watchBoxes reports the new place of an element that something above it pushes down
 * by 50 pixels.
 */
import { expect, test, vi } from "vitest";
import { watchBoxes } from "./watchBoxes";

test("an element that is pushed away a little after the page was resized is followed", async () => {
  const [above, element] = ["div", "div"].map((tag) =>
    document.body.appendChild(document.createElement(tag)),
  );
  const topNow = () => element.getBoundingClientRect().top;
  const start = topNow();
  let seen = start;
  const end = watchBoxes([element], () => {
    seen = topNow();
  });
  window.dispatchEvent(new Event("resize"));
  // This moves the watched element without changing its own size.
  requestAnimationFrame(() => {
    above.style.height = "50px";
  });
  await vi.waitFor(() => expect(seen).toBe(start + 50));
  end();
});
