/*
 * Presses the back button three times, through the listener that the guard hands to the shell, and
 * notes in `done` who answered.
 */
import { afterEach, expect, test } from "vitest";
import type { PhoneShell } from "../../platform/phoneShell";
import { Layer } from "../../ui/windows/Layer";
import { windowStack } from "../../ui/windows/WindowStack";
import { app } from "../app";
import { guardLeaving } from "./guardLeaving";

afterEach(() => {
  globalThis.vexoPhoneShell = undefined;
});

test("the phone's back button closes a window before it leaves the form, and the form before Vexo", () => {
  const done: string[] = [];
  let goBack = () => {};
  globalThis.vexoPhoneShell = {
    exit: () => done.push("left"),
    onBackButton: (listener: () => void) => {
      goBack = listener;
    },
  } as Partial<PhoneShell> as PhoneShell;
  guardLeaving();
  const window = new Layer({ close: () => windowStack.remove(window) });
  windowStack.open(window);
  const closeForm = app.on("backbutton", () => {
    done.push("form");
    // False from a listener keeps the guard from calling the shell's exit.
    return false;
  });

  // The open layer uses up this press, so the form isn't asked.
  goBack();
  expect([windowStack.layers, done]).toEqual([[], []]);
  goBack();
  // The form stops listening, so nothing holds back the third press.
  closeForm();
  goBack();
  expect(done).toEqual(["form", "left"]);
});
