import type { ReactNode } from "react";
import { flushSync } from "react-dom";
import { createRoot, type Root } from "react-dom/client";
import { onTestFinished } from "vitest";
import { AppThemeProvider } from "../AppThemeProvider";
import { type AnyController, type Directory, openFrom, type View, ViewController, Windows } from "../screens";
import { showWindow } from "../screens/openWindows";
import { appTheme } from "../theme";

let root: Root | undefined;

/**
 * Draws content as the application does, with the theme, windows, tips and notices, until the test has finished.
 * Called again, it draws the new content in place of the old. It is there at once: a test's first key finds its field.
 */
export function draw(content?: ReactNode): void {
  root ??= rootForTest();
  const target = root;
  flushSync(() =>
    target.render(
      <AppThemeProvider theme={appTheme}>
        {content}
        <Windows />
      </AppThemeProvider>,
    ),
  );
}

interface Surroundings {
  /** The screens that it opens. */
  screens?: Directory;
  parent?: AnyController;
}

/** Opens and draws a screen until the test has finished. `closed` resolves with its answer. */
export function drawScreen<Inputs, Answer>(
  view: View<Inputs, Answer>,
  inputs: Inputs,
  { screens = {}, parent = new Opener(undefined) }: Surroundings = {},
) {
  openFrom(screens, parent);
  if (!root) draw();
  const controller = view.create(inputs, parent);
  onTestFinished(() => controller.end());
  return { controller, closed: showWindow(view, controller) };
}

class Opener extends ViewController {}

function rootForTest(): Root {
  onTestFinished(() => {
    root?.unmount();
    root = undefined;
    document.body.replaceChildren();
  });
  return createRoot(document.body.appendChild(document.createElement("div")));
}
