/*
 * Drives message boxes, short messages and the progress window in a real browser, mostly through
 * UI, the way a user meets them. A test opens something, keeps the promise it gets, acts by mouse
 * or keyboard, and then awaits the answer. Short messages share the one notice, so a message can
 * outlast the test that showed it; tests that read its text first wait until it is gone. Those
 * about durations move a ManualClock by hand.
 */
import { afterEach, beforeEach, expect, onTestFinished, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { ManualClock, setClock } from "../../base/dates/clock";
import { Button } from "../buttons/Button";
import { button } from "../testing/button";
import { draw } from "../testing/draw";
import { UI } from "../UI";
import { notice } from "./notice";
import { Progress } from "./Progress";

beforeEach(() => {
  draw();
});

afterEach(() => {
  // Two tests put in a ManualClock. Left there, it would stand still for the tests that follow.
  setClock();
});

test("only Yes means yes", async () => {
  const ways = [
    [() => button("Yes").click(), true],
    [() => userEvent.keyboard("{Enter}"), true],
    [() => button("No").click(), false],
    [() => button("Close").click(), false],
    [() => userEvent.keyboard("{Escape}"), false],
  ] as const;
  for (const [answer, expected] of ways) {
    // Not awaited here: the promise settles once the box is answered, which happens further down.
    const confirmed = UI.confirm("Share", "Share this document?");
    await expect.element(page.getByRole("dialog", { name: "Share" })).toBeVisible();
    await answer();
    expect(await confirmed).toBe(expected);
  }
});

test("a question has its buttons in view where a page is zoomed so far that it is low", async () => {
  const { innerWidth, innerHeight } = window;
  // The size of the viewport outlasts a test. Registered before the change, this restores it even
  // when an expectation fails.
  onTestFinished(() => page.viewport(innerWidth, innerHeight));
  await page.viewport(400, 200);
  const confirmed = UI.confirm("Share", "Share this document?");
  // A ratio of 1 asks for the whole button, not just an edge of it.
  await expect.element(button("Yes")).toBeInViewport({ ratio: 1 });
  await button("Yes").click();
  await confirmed;
});

test("Enter closes a box that only tells something, and no short message covers it", async () => {
  // Shown first, the message starts in the middle of the page, where the box then opens. It has to
  // move below the box.
  UI.ghostMsg("Saving...");
  const told = UI.alert("Conflict", "Somebody else was faster.");
  const box = page.getByRole("dialog", { name: "Conflict" });
  await expect.element(box).toBeVisible();
  const { bottom } = box.element().getBoundingClientRect();
  const topOfMessage = () => document.querySelector(".ghostmsg")?.getBoundingClientRect().top;
  // Polled, because a message is placed anew only after the page has been at rest for 100 ms.
  await expect.poll(topOfMessage).toBeGreaterThan(bottom);
  await userEvent.keyboard("{Enter}");
  await told;
});

test("a short message leaves the menu free that is opened while it is shown, as that may hold what it names", async () => {
  // Sixteen entries make the menu long enough to reach the middle of the page, where the message
  // would otherwise stay.
  const entries = Array.from({ length: 16 }, (_, index) => ({ text: `Entry ${index}` }));
  draw(<Button menu={entries}>More</Button>);
  UI.ghostMsg("To return it, choose Entry 4.");
  await button("More").click();
  const boxOf = (selector: string) => document.querySelector(selector)!.getBoundingClientRect();
  await expect.element(page.getByRole("menuitem", { name: "Entry 4" })).toBeVisible();
  await expect.poll(() => boxOf(".ghostmsg").top - boxOf(".menu").bottom).toBeGreaterThan(0);
  await userEvent.keyboard("{Escape}");
});

test("what deletes something or gives up unsaved work needs a press on its button", async () => {
  // The look is "primary" in the second way, so losesWork alone has to keep Enter from agreeing;
  // in the first it is the "danger" look.
  const leave = { title: "Leave", message: "", buttons: { yes: "Leave" }, losesWork: true } as const;
  const ways = [
    () => UI.confirmWarning("Leave", "Delete this document?"),
    () => UI.messageBox({ ...leave, buttonCls: { yes: "primary" } }).then(({ button }) => button === "yes"),
  ];
  for (const ask of ways) {
    const confirmed = ask();
    await expect.element(page.getByRole("dialog", { name: "Leave" })).toBeVisible();
    // Enter must do nothing, so that Escape is what closes the box. Had Enter pressed the button,
    // the answer would be true.
    await userEvent.keyboard("{Enter}{Escape}");
    expect(await confirmed).toBe(false);
  }
});

test("a box has its buttons in one order, its own texts, and a text to type", async () => {
  const buttons = { yes: "Overwrite", no: "Skip", cancel: "Stop" };
  const answered = UI.messageBox({ title: "Import", message: "", buttons, closable: false, input: "a" });
  await page.getByRole("textbox").fill("b");
  // With closable false, Escape must leave the box open, or there would be no button left to press
  // below.
  await userEvent.keyboard("{Escape}");
  const texts = page.getByRole("dialog").getByRole("button").elements();
  // Given as yes, no, cancel, but shown the other way round. The list also proves that there is no
  // close button.
  expect(texts.map((one) => one.textContent)).toEqual(["Stop", "Skip", "Overwrite"]);
  await button("Overwrite").click();
  expect(await answered).toEqual({ button: "yes", text: "b" });
});

test("Enter in the text presses the button that agrees, and not the one that opened the box", async () => {
  const answers: unknown[] = [];
  // A plain button outside React, with the same text as the one that agrees. Focus returns to it
  // when the box closes, and if the same Enter then pressed it, a second box would open.
  const opener = document.body.appendChild(document.createElement("button"));
  opener.textContent = "Rename";
  opener.onclick = async () => {
    const buttons = { cancel: "Keep", ok: "Rename" };
    answers.push(await UI.messageBox({ title: "Rename", message: "", buttons, input: "a" }));
  };
  await button("Rename").click();
  await expect.element(page.getByRole("textbox")).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => document.activeElement).toBe(opener);
  // One answer and no dialog show that the opener was pressed once.
  expect(answers).toEqual([{ button: "ok", text: "a" }]);
  expect(page.getByRole("dialog").elements()).toHaveLength(0);
});

test("markup in a message can't act, and a component's name is text", async () => {
  // The message goes in as markup, so its onerror has to be stripped. The keyName passes through
  // `html`, which encodes it, so its tags appear as text. The br adds no characters, hence "No
  // listField".
  UI.templateConfigurationError('<img src="x" onerror="alert(1)">No list', {
    keyName: "<b>Site</b>",
    key: "site",
  });
  const box = page.getByRole("dialog");
  await expect.element(box).toHaveTextContent("No listField: <b>Site</b> (site)");
  expect(box.element().querySelector("[onerror]")).toBeNull();
  await button("OK").click();
});

test("a short message stays 3 s from its own showing, and there is only one", async () => {
  const shown = () => document.querySelector(".ghostmsg")?.textContent;
  await expect.poll(shown).toBeUndefined(); // those of other tests are gone
  const clock = new ManualClock();
  setClock(clock);
  UI.ghostMsg("First");
  await clock.advance(2000);
  UI.ghostMsg("Second<br>line");
  // 4999 ms after "First" and 2999 ms after "Second": had the first one's time still counted,
  // nothing would be shown by now.
  await clock.advance(2999);
  await expect.poll(shown).toBe("Secondline");
  // Goes 500 ms past the 3 s, which leaves time for the fading.
  await clock.advance(501);
  await expect.poll(shown).toBeUndefined();
});

test("a message that must not be missed stays while others cover it, until somebody closes it, or it is no longer so", async () => {
  const shown = () => document.querySelector(".ghostmsg")?.textContent ?? "";
  await expect.poll(shown).toBe("");
  const clock = new ManualClock();
  setClock(clock);
  UI.keptMsg("40 rows are missing.");
  await clock.advance(60_000);
  UI.ghostMsg("Saved");
  await expect.poll(shown).toBe("Saved");
  // Longer than the 3 s and the fading of "Saved", after which the kept message comes back.
  await clock.advance(4000);
  await expect.poll(shown).toContain("40 rows are missing.");
  await button("Close Message").click();
  await clock.advance(501);
  await expect.poll(shown).toBe("");

  UI.keptMsg("40 rows are missing.");
  UI.ghostMsg("Document submitted.");
  // Drops the kept message while another covers it: the visible one stays, and nothing returns
  // once its time is over.
  notice.dropKept();
  await expect.poll(shown).toBe("Document submitted.");
  await clock.advance(4000);
  await expect.poll(shown).toBe("");
});

test("a progress window counts what is reported, until the user cancels, and no message covers it", async () => {
  UI.ghostMsg("Not all of them");
  const progress = Progress.open();
  const edge = (selector: string, side: "top" | "bottom") =>
    document.querySelector(selector)!.getBoundingClientRect()[side];
  await expect.element(page.getByRole("progressbar")).toBeVisible();
  await expect.poll(() => edge(".ghostmsg", "top") > edge("[role=dialog]", "bottom")).toBe(true);
  // Two announced and one finished make 1 of 2, the 50 % awaited next.
  expect([progress.update("+"), progress.update("+"), progress.update("-")]).toEqual([true, true, true]);
  await expect.element(page.getByText("50 %")).toBeVisible();
  // A transfer that is tried again ends twice, but was announced once.
  progress.update("-");
  // Done is already 2 of 2 here, so max grows along with it to 3 and the share stays at 100 %.
  progress.update("-");
  expect([progress.done, progress.max]).toEqual([3, 3]);
  await button("Cancel").click();
  await expect.element(button("Cancelled")).toBeVisible();
  expect(progress.update("-")).toBe(false);
  // Cancelling only changes the button and what update returns. The window stays until whoever
  // opened it ends it.
  progress.end();
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
});
