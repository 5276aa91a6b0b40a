/*
 * Publishes a table of named values as `globalThis.Vexo`, from which the main layer takes
 * services, functions and React components. Ready values are in `exports` from the start, while
 * components wait in `components` as loaders. The first `get` of a component starts its loader and
 * puts the promise into `exports`, where later calls find it. Loading this module already builds
 * the app service, registers the CSV buttons and sets the global.
 */
import { type ComponentType, createElement } from "react";
import { createRoot } from "react-dom/client";
import type { ComponentDirectory, EmbeddedExports, EmbeddedLayer } from "../core/embedding/EmbeddedLayer";
import { appTheme } from "../ui/theme";
import { ThemeCssProperties } from "../ui/theme/ThemeCssProperties";
import { AppService } from "./AppService";
import { EventName } from "./EventName";
import { type Environment, environment } from "./environment";
import { resetStore } from "./store/store";

declare global {
  // It has to be `var`: a global `let` or `const` would not become a property of `globalThis`.
  var Vexo: (EmbeddedLayer & { env: Environment }) | undefined;
}

const exports = new Map<string, unknown>(
  Object.entries({
    app: new AppService(environment),
    EventName,
    getTheme: () => appTheme,
    applyThemeToPage: () => ThemeCssProperties.instance.setCSSProperties(appTheme),
    resetStore,
    ElementFactory: createElement,
    RootRenderer: createRoot,
  } satisfies EmbeddedExports & Record<string, unknown>),
);

type ComponentLoader = () => Promise<ComponentType<object>>;

const components = new Map<string, ComponentLoader>();

/** The embedded page layer, as the main layer sees it. A component's code loads when it is first asked for. */
export const embeddedLayer = {
  env: environment,
  get(name: string): unknown {
    const load = components.get(name);
    // The promise is stored before it settles, so hosts that ask at the same time share one load
    // and one wrapped component. A ready value wins over a component of the same name.
    if (load && !exports.has(name)) exports.set(name, loadComponent(name, load));
    return exports.get(name);
  },
};

/** Adds components to the export table: those of folders that this one must not import. */
export function exportComponents(directory: ComponentDirectory): void {
  // A name that is registered again gets the new loader, but has no effect once the component has
  // been asked for.
  for (const [name, load] of Object.entries(directory)) components.set(name, load as ComponentLoader);
}

async function loadComponent(name: string, load: ComponentLoader): Promise<ComponentType<object>> {
  try {
    const [{ withAppRoot }, component] = await Promise.all([import("./AppRoot"), load()]);
    return withAppRoot(component);
  } catch (error) {
    exports.delete(name); // the next host asks again
    throw error;
  }
}

exportComponents({
  VexoExportPartnersAsCSVButton: async () =>
    (await import("./controls/csvButtons")).ExportPartnersAsCSVButton,
  VexoExportUsersAsCSVButton: async () => (await import("./controls/csvButtons")).ExportUsersAsCSVButton,
});

globalThis.Vexo = embeddedLayer;
