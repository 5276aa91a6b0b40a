import type { ReactNode } from "react";
import { ZaduVoz } from "./core/embedding/ZaduVoz";
import { startScreens } from "./shell/startScreens";
import { Viewport } from "./shell/Viewport";
import { embeddedComponents, screens } from "./widgets";

/** Starts everything but the sign-in. `hasSignedIn` tells of somebody who has signed in meanwhile. */
export function showApplication(hasSignedIn: boolean): ReactNode {
  void ZaduVoz.load(loadEmbeddedLayer);
  return <Viewport viewport={startScreens(screens, hasSignedIn)} />;
}

async function loadEmbeddedLayer() {
  const { embeddedLayer, exportComponents } = await import("./embedded/embeddedLayer");
  exportComponents(embeddedComponents);
  return embeddedLayer;
}
