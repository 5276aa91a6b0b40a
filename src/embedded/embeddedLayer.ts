import { createElement } from "react";
import { createRoot } from "react-dom/client";
import type { EmbeddedExports, EmbeddedLayer } from "../core/embedding/EmbeddedLayer";
import { appTheme } from "../ui/theme";
import { ThemeCssProperties } from "../ui/theme/ThemeCssProperties";
import { EventName } from "./EventName";
import { type Environment, environment } from "./environment";
import { service } from "./services";
import { resetStore } from "./store/store";

declare global {
  var Vexo: (EmbeddedLayer & { env: Environment }) | undefined;
}

const exports = new Map<string, unknown>(
  Object.entries({
    app: service("AppService"),
    EventName,
    getTheme: () => appTheme,
    applyThemeToPage: () => ThemeCssProperties.instance.setCSSProperties(appTheme),
    resetStore,
    ElementFactory: createElement,
    RootRenderer: createRoot,
  } satisfies EmbeddedExports & Record<string, unknown>),
);

/** The embedded page layer, as the main layer sees it. */
export const embeddedLayer = { env: environment, get: (name: string): unknown => exports.get(name) };

globalThis.Vexo = embeddedLayer;
