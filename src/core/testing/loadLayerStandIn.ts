/*
 * Loads ZaduVoz with a small table of fakes in place of the embedded layer. Tests can look at the
 * calls to setUser and resetStore in layer, while the other services accept calls and return
 * nothing.
 */
import { vi } from "vitest";
import { ZaduVoz } from "../embedding/ZaduVoz";

/** Stands in for the embedded layer. */
export const layer = {
  setUser: vi.fn(),
  resetStore: vi.fn(),
};

/** Takes whatever it is told. */
const listener = new Proxy({}, { get: () => () => undefined });

export async function loadLayerStandIn(): Promise<void> {
  // Set before loading, as an EventTarget, so that code can listen for events on window.
  vi.stubGlobal("window", Object.assign(new EventTarget(), { location: globalThis.location }));
  const exports: Record<string, unknown> = {
    app: {
      getAuthADService: () => ({ getSignInClient: () => undefined }),
      getCurrentUserService: () => layer,
      getLocalFormService: () => listener,
      getTemplateService: () => listener,
      getFormGroupService: () => listener,
      getTagService: () => listener,
      getTaskService: () => listener,
      getTenantUserService: () => listener,
      getUserRoleService: () => listener,
    },
    EventName: { triggerGhostMessage: "triggerGhostMessage" },
    getTheme: () => ({ palette: { accent: { red: { main: "#ff0000" }, lime: { main: "#00ff00" } } } }),
    applyThemeToPage: () => {},
    resetStore: layer.resetStore,
  };
  // Names that the table lacks come back undefined.
  await ZaduVoz.load(async () => ({ get: (name) => exports[name] }));
}
