/*
 * Drives the e-mail window in a browser as a user would, with answered requests and a mocked
 * `send`. Each test opens its own window, fills in fields by role or label, and judges the result
 * by what `send` received or by the text on the screen. Waiting for `closed` before looking at the
 * calls matters, because the window ends only once the send has succeeded.
 */
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { answerRequests } from "../../core/testing/answerRequests";
import { FormIO } from "../../data/remoteForms/FormIO";
import { Template } from "../../data/templates/Template";
import { drawScreen } from "../../ui/testing/draw";
import EmailWindow from "./EmailWindow";

afterEach(() => vi.unstubAllGlobals());

/**
 * One of three pages is closed to the user. The remaining two are still more than one, so the
 * Pages field appears.
 */
const template = new Template({
  pages: ["One", "Two", "Closed"].map((caption) => ({ xtype: "page", itemId: `_${caption}`, caption })),
  accessRestriction: { isBlacklist: true, keys: ["_Closed"] },
});

/**
 * Waiting for the second attachment makes sure that loading is over before a test types. The names
 * contain a tag that must appear as plain text.
 */
async function open() {
  answerRequests({
    "users/profile/": { body: [{ userId: "u", name: "Zoë", email: "zoe@x.example" }] },
    "form/f/attach/": { body: ["a", "b"].map((id) => ({ attachmentId: id, name: `<i>${id}` })) },
  });
  const send = vi.fn();
  const forms = [new FormIO({ formId: "f", title: "Report" })];
  const { closed } = drawScreen(EmailWindow, { from: "me@x.example", forms, templates: [template], send });
  await expect.element(page.getByText("<i>b")).toBeVisible();
  return { send, closed, press: () => page.getByRole("button", { name: "Send Email" }).click() };
}

test("a wrong address stops the mail, and a second try sends what is ticked then", async () => {
  const { send, closed, press } = await open();
  await page.getByRole("combobox", { name: "To" }).fill("nobody");
  // Leaving the To field turns the typed text into a tag, which the address check then refuses.
  await page.getByLabelText("Subject").click();
  await press();
  await expect.element(page.getByText("Invalid email address.")).toBeVisible();

  await page.getByRole("combobox", { name: "To" }).click();
  // Backspace removes the wrong tag, Enter completes a new address, and "zo" opens the list for
  // the next step.
  await userEvent.keyboard("{Backspace}new@x.example{Enter}zo");
  await page.getByRole("option", { name: "Zoë <zoe@x.example>" }).click();
  // A name outside the list blocks sending. That `send` isn't reached here shows in the final list
  // of only two calls.
  await page.getByRole("combobox", { name: "Pages" }).fill("Three");
  await press();
  await expect.element(page.getByText("Not in the list")).toBeVisible();
  await page.getByRole("combobox", { name: "Pages" }).fill("");
  await page.getByRole("combobox", { name: "Pages" }).click();
  // Two options, not three: the closed page isn't offered.
  await expect.poll(() => page.getByRole("option").elements().length).toBe(2);
  await page.getByRole("option", { name: "Two" }).click();
  await page.getByLabelText("Subject").click();
  await page.getByText("<i>a").click();
  // The first send fails, so the window stays open. Attachment a is then exchanged for b, and the
  // second call must carry b alone.
  send.mockRejectedValueOnce(undefined);
  await press();
  await page.getByText("<i>a").click();
  await page.getByText("<i>b").click();
  await press();
  await closed;
  expect(send.mock.calls.map(([{ attachmentIds }]) => attachmentIds)).toEqual([["a"], ["b"]]);
  // The Bcc box is never touched, so the sender's copy comes from the mail's default.
  expect(send.mock.lastCall?.[0]).toMatchObject({
    to: ["new@x.example", "zoe@x.example"],
    bcc: ["me@x.example"],
    printRangePageIds: ["_Two"],
  });
});

test("a name that only one recipient has is that one's address", async () => {
  const { send, closed, press } = await open();
  await page.getByRole("combobox", { name: "To" }).fill("zo");
  await userEvent.keyboard("{Tab}");
  await page.getByRole("combobox", { name: "Cc" }).fill("zoe@");
  await userEvent.keyboard("{Enter}zo@x.example{Enter}");
  await press();
  await closed;
  expect(send.mock.lastCall?.[0]).toMatchObject({
    to: ["zoe@x.example"],
    cc: ["zoe@x.example", "zo@x.example"],
  });
});

test("addresses are taken as mail programs and spreadsheets copy them", async () => {
  const { send, closed, press } = await open();
  const to = page.getByRole("combobox", { name: "To" });
  // The comma inside the quoted name must not split it. Semicolon and comma both separate
  // addresses, and a quoted address loses its quotes.
  await to.fill('"Fine, Max" <max@x.example>; Eva <eva@x.example>, "a@x.example"');
  const clipboardData = new DataTransfer();
  clipboardData.setData("text/plain", "b@x.example\nc@x.example");
  // The event has to bubble, since React listens at the root of the tree.
  to.element().dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
  await press();
  await closed;
  const names = ["max", "eva", "a", "b", "c"];
  expect(send.mock.lastCall?.[0].to).toEqual(names.map((name) => `${name}@x.example`));
});

test("on a phone, a contact's addresses are added", async () => {
  const emails = [{ value: "a@x.example" }, { value: "b@x.example" }];
  // The stub must exist before the window is drawn, because the contacts button is rendered only
  // if the shell offers contacts.
  vi.stubGlobal("vexoPhoneShell", { contacts: { pick: async () => ({ emails }) } });
  await open();
  await page.getByRole("button", { name: "Contacts for Cc" }).click();
  await expect.element(page.getByText("2 email addresses found.")).toBeVisible();
  await expect.element(page.getByText("b@x.example")).toBeVisible();
});

test("a mail that was begun is given up only after a question", async () => {
  // Nothing was entered here, so Escape closes the window without a question.
  const untouched = await open();
  await userEvent.keyboard("{Escape}");
  await untouched.closed;
  const { closed } = await open();
  await page.getByLabelText("Subject").fill("Your order");
  // After "No" the second round finds the subject unchanged; after "Yes" the window closes.
  for (const answer of ["No", "Yes"]) {
    await expect.element(page.getByLabelText("Subject")).toHaveValue("Your order");
    await userEvent.keyboard("{Escape}");
    await page.getByRole("button", { name: answer, exact: true }).click();
  }
  await closed;
});
