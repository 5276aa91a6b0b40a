import { configure } from "mobx";
import { startApplication } from "./shell/startApplication";
import { screens } from "./widgets";

configure({ enforceActions: "never" });
startApplication(screens, async () => (await import("./embedded/embeddedLayer")).embeddedLayer);
