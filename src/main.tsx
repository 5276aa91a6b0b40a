import { configure } from "mobx";
import { startApplication } from "./shell/startApplication";
import { embeddedComponents, screens } from "./widgets";

configure({ enforceActions: "never" });

async function loadEmbeddedLayer() {
  const { embeddedLayer, exportComponents } = await import("./embedded/embeddedLayer");
  exportComponents(embeddedComponents);
  return embeddedLayer;
}

const start = () => startApplication(screens, loadEmbeddedLayer);

// The latest functions that Vexo uses: a browser that has them lacks none.
if ("any" in AbortSignal && "canParse" in URL) start();
else void import("./platform/olderBrowsers").then(start);
