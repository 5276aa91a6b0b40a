/*
 * Starts the screens at once and returns what to render, with a promise that tells when it is
 * drawn. Where no screens are to show, that promise comes from `painted()` instead of the
 * viewport.
 */
import type { ReactNode } from "react";
import { ZaduVoz } from "./core/embedding/ZaduVoz";
import { Info } from "./core/settings/Info";
import { startScreens } from "./shell/startScreens";
import { Viewport } from "./shell/Viewport";
import type { ViewportController } from "./shell/ViewportController";
import { painted } from "./ui/painted";
import { embeddedComponents, screens } from "./widgets";

/** Starts everything but the sign-in. `hasSignedIn` tells of somebody who has signed in meanwhile. */
export function showApplication(hasSignedIn: boolean): { content: ReactNode; drawn: Promise<void> } {
  const viewport = startScreens(screens, hasSignedIn);
  void ZaduVoz.load(() => loadEmbeddedLayer(viewport));
  const showsScreens = Info.compatible && !Info.redirect;
  return { content: <Viewport viewport={viewport} />, drawn: showsScreens ? viewport.firstPaint : painted() };
}

async function loadEmbeddedLayer(viewport: ViewportController) {
  // Keeps the dynamic import from starting before the first paint; if that never comes, the
  // embedded layer isn't loaded.
  await viewport.firstPaint;
  const { embeddedLayer, exportComponents } = await import("./embedded/embeddedLayer");
  exportComponents(embeddedComponents);
  return embeddedLayer;
}
