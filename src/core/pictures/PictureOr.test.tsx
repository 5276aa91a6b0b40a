/*
 * Checks that a failed picture gives way to its children and is mounted anew when the server is
 * back.
 */
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { draw } from "../../ui/testing/draw";
import { app } from "../app";
import { PictureOr } from "./PictureOr";

test("a picture that failed to load is asked for again when the line is back", async () => {
  let attempts = 0;
  const count = (picture: HTMLImageElement | null) => {
    // React also calls the ref with null on unmounting, which is no attempt.
    if (picture) attempts++;
  };
  draw(
    <PictureOr src="data:image/png,lost" ref={count}>
      No picture
    </PictureOr>,
  );
  await expect.element(page.getByText("No picture")).toBeVisible();
  app.fire("serverback");
  await expect.poll(() => attempts).toBe(2);
});
