import type { ReactNode } from "react";
import { ZaduVoz } from "./core/embedding/ZaduVoz";
import { startScreens } from "./shell/startScreens";
import { Viewport } from "./shell/Viewport";
import type { ViewportController } from "./shell/ViewportController";
import { embeddedComponents, screens } from "./widgets";

/** Starts everything but the sign-in. `hasSignedIn` tells of somebody who has signed in meanwhile. */
export function showApplication(hasSignedIn: boolean): ReactNode {
  const viewport = startScreens(screens, hasSignedIn);
  void ZaduVoz.load(() => loadEmbeddedLayer(viewport));
  return <Viewport viewport={viewport} />;
}

async function loadEmbeddedLayer(viewport: ViewportController) {
  await viewport.firstPaint;
  const { embeddedLayer, exportComponents } = await import("./embedded/embeddedLayer");
  exportComponents(embeddedComponents);
  return embeddedLayer;
}
