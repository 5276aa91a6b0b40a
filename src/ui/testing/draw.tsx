import type { ReactNode } from "react";
import { createRoot } from "react-dom/client";
import { onTestFinished } from "vitest";
import { AppThemeProvider } from "../AppThemeProvider";
import { type AnyController, type Directory, openFrom, type View, ViewController, Windows } from "../screens";
import { showWindow } from "../screens/openWindows";
import { appTheme } from "../theme";

/**
 * Draws content as the application does, with the theme, windows, tips and notices, until the test has finished.
 * Returns the function that draws other content in its place.
 */
export function draw(content?: ReactNode): (content: ReactNode) => void {
  const root = createRoot(document.body.appendChild(document.createElement("div")));
  const redraw = (shown: ReactNode) =>
    root.render(
      <AppThemeProvider theme={appTheme}>
        {shown}
        <Windows />
      </AppThemeProvider>,
    );
  onTestFinished(() => {
    root.unmount();
    document.body.replaceChildren();
  });
  redraw(content);
  return redraw;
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
  draw();
  const controller = view.create(inputs, parent);
  onTestFinished(() => controller.end());
  return { controller, closed: showWindow(view, controller) };
}

class Opener extends ViewController {}
