/*
 * Starts the page of controls in the app's theme, with `Windows` beside it and an empty controller
 * opened before the first drawing.
 */
import { configure } from "mobx";
import { createRoot } from "react-dom/client";
import { AppThemeProvider } from "../../src/ui/AppThemeProvider";
import { openFrom, ViewController, Windows } from "../../src/ui/screens";
import { appTheme } from "../../src/ui/theme";
import { ControlsPage } from "./ControlsPage";

// Lets the examples change observables outside of actions without a warning from MobX.
configure({ enforceActions: "never" });

class Page extends ViewController {}
openFrom({}, new Page(undefined));

createRoot(document.getElementById("controls") as HTMLElement).render(
  <AppThemeProvider theme={appTheme}>
    <ControlsPage />
    <Windows />
  </AppThemeProvider>,
);
