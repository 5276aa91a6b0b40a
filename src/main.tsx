import { configure } from "mobx";
import { startApplication } from "./shell/startApplication";
import { screens } from "./widgets";

configure({ enforceActions: "never" });

const start = () =>
  startApplication(screens, async () => (await import("./embedded/embeddedLayer")).embeddedLayer);

// The latest functions that Vexo uses: a browser that has them lacks none.
if ("any" in AbortSignal && "canParse" in URL) start();
else void import("./platform/olderBrowsers").then(start);
