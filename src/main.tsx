import { configure } from "mobx";
import { startApplication } from "./shell/startApplication";

configure({ enforceActions: "never" });

const start = () => startApplication(() => import("./application"));

// The latest functions that Vexo uses: a browser that has them lacks none.
if ("any" in AbortSignal && "canParse" in URL) start();
else void import("./platform/olderBrowsers").then(start);
