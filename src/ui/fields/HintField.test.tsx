/*
 * Types into a drawn hint field with real keys, and checks which words are offered, what choosing
 * one does to text and caret, and where the list stands. Each test starts with a newly drawn field
 * and the same three words.
 */
import { beforeEach, expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { draw } from "../testing/draw";
import { Field } from "./Field";

beforeEach(() => {
  const items = ["Status", "State", "Supplier"].map((t) => ({ t }));
  draw(<Field type="vexo-hintfield" label="Filter" items={items} width={300} />);
});

const offered = () => [...document.querySelectorAll("[role=option]")].map((option) => option.textContent);

test("words are offered for what is typed at the caret, longer ones only", async () => {
  const input = page.getByLabelText("Filter");
  await input.click();
  // The steps build on each other: "STatus" is as long as Status, so nothing longer is left to
  // offer, and the space then starts an empty word at the end, which fits all three.
  for (const [typed, expected] of [
    ["STA", ["Status", "State"]],
    ["{Backspace}", ["Status", "State"]],
    ["{Escape}", []],
    ["atus", []],
    [" ", ["Status", "State", "Supplier"]],
    ["su", ["Supplier"]],
    ["{ArrowLeft}", []],
  ] as const) {
    await userEvent.keyboard(typed);
    // Polled, since a key that soon follows another is looked at only after a pause.
    await expect.poll(offered).toEqual(expected);
  }
});

test("what is chosen takes the place of the word, and the caret stands behind it", async () => {
  const input = page.getByLabelText("Filter");
  await input.fill("a AND  OR b");
  const area = input.element() as HTMLTextAreaElement;
  // Place 6 lies between the two spaces. "State" replaces the typed "st" from there, so the caret
  // ends at 6 + 5 = 11.
  area.setSelectionRange(6, 6);
  await userEvent.keyboard("st");
  await expect.poll(offered).toEqual(["Status", "State"]);
  await userEvent.keyboard("{ArrowDown}{Enter}");
  await expect.element(input).toHaveValue("a AND State OR b");
  await expect.poll(offered).toEqual([]);
  expect([area.selectionStart, area.selectionEnd]).toEqual([11, 11]);
  await userEvent.keyboard("!");
  await expect.element(input).toHaveValue("a AND State! OR b");
});

test("while nothing is offered, the arrow down moves the caret", async () => {
  const input = page.getByLabelText("Filter");
  await input.fill("x\ny");
  // ArrowUp leaves the caret behind x; were ArrowDown swallowed, the text would become "x!\ny".
  await userEvent.keyboard("{ArrowUp}{ArrowDown}!");
  await expect.element(input).toHaveValue("x\ny!");
});

test("the list stands under the line that is typed in", async () => {
  const input = page.getByLabelText("Filter");
  await input.fill("first line\nsecond line that is so long that it goes on in a third one sup");
  await userEvent.keyboard("p");
  const list = page.getByRole("listbox");
  await expect.element(list).toBeVisible();
  const area = input.element().getBoundingClientRect();
  const { top, left } = list.element().getBoundingClientRect();
  // The caret is in the last line, so the list's top must be near the input's lower edge; a
  // wrapped line left out of the measuring would put it too high.
  expect(top - area.bottom).toBeGreaterThan(-10);
  expect(top - area.bottom).toBeLessThan(10);
  expect(left - area.left).toBeGreaterThan(20);
});
