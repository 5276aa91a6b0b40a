/*
 * Checks that several steps through the history lead to a single question.
 */
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { button } from "../../ui/testing/button";
import { draw } from "../../ui/testing/draw";
import { app } from "../app";
import { guardLeaving } from "./guardLeaving";

test("whoever goes back and forth in the browser is asked once", async () => {
  draw();
  guardLeaving();
  app.fire("login-redirects-completed");
  // All three come before an answer: the later ones must find the question already open, or a
  // second dialog would outlast the No.
  for (const _ of "123") window.dispatchEvent(new PopStateEvent("popstate"));
  await button("No").click();
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
});
