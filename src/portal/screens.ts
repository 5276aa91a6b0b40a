/*
 * Ties the names of the portal's screens and embedded components to their types and to the
 * functions that load them. The module declarations merge the names into interfaces of other
 * modules and leave nothing at run time. The two constants hold functions, so a module behind a
 * dynamic import is loaded only when its function is called, while Portal and LocalForms are
 * imported at the top and come along with this module.
 */
import type { ComponentDirectory } from "../core/embedding/EmbeddedLayer";
import type { LoginOptions } from "../core/session/Account";
import type { FieldValueEntry } from "../data/filters/FieldValueEntry";
import type { FormTilesProps } from "../embedded/tiles/FormTiles";
import type { ViewTypeToggleProps } from "../embedded/tiles/ViewTypeToggle";
import type { Directory } from "../ui/screens";
import type { CustomViewInputs } from "./dataviews/CustomViewController";
import type { GridWindowInputs } from "./dataviews/GridWindowController";
import type { ListWindowAnswer, ListWindowInputs } from "./dataviews/ListWindowController";
import type { FieldSearchInputs } from "./fieldsearch/FieldSearchController";
import LocalForms from "./localforms/LocalForms";
import type { MapInputs } from "./map/RemoteFormsMapController";
import Portal from "./Portal";
import type { PortalInputs } from "./PortalController";

declare module "../ui/screens/directory" {
  // A screen's name is spelled the same here and in its directory: this entry gives the types, the
  // other one the code.
  interface Screens {
    /** Returns the conditions that are to hold. */
    "vexo-portal-fieldsearch": { inputs: FieldSearchInputs; answer: FieldValueEntry[] };
    portal: { inputs: PortalInputs; answer: undefined };
    /** The map beside the list of documents. */
    remoteformsmap: { inputs: MapInputs; answer: undefined };
    /** The tab "Insights". */
    "vexo-portal-embeddedbi": { inputs: undefined; answer: undefined };
    /** Fills the tab "Orvane". An installation that has this package adds it to the directory. */
    "vexo-pkg-kryl": { inputs: { requestLogin(options: LoginOptions): void }; answer: undefined };
    "vexo-portal-localforms": { inputs: undefined; answer: undefined };
    "vexo-portal-templates": { inputs: undefined; answer: undefined };
    "vexo-dataview-custom": { inputs: CustomViewInputs; answer: undefined };
    "vexo-dataview-grid": { inputs: GridWindowInputs; answer: undefined };
    "vexo-dataview-list": { inputs: ListWindowInputs; answer: ListWindowAnswer };
  }
}

declare module "../core/embedding/EmbeddedLayer" {
  interface EmbeddedComponents {
    VexoFormTiles: FormTilesProps;
    VexoRemoteFormsViewTypeToggle: ViewTypeToggleProps;
  }
}

export const portalComponents: ComponentDirectory = {
  // Picks out the named export, so the promise gives the component itself and not, as in
  // portalScreens, an object with a `default`.
  VexoFormTiles: async () => (await import("../embedded/tiles/FormTiles")).FormTiles,
  VexoRemoteFormsViewTypeToggle: async () =>
    (await import("../embedded/tiles/ViewTypeToggle")).ViewTypeToggle,
};

/**
 * `satisfies` checks the entries but keeps the constant's own exact type, which an annotation
 * would widen. Screens imported at the top are wrapped in `default` to look like a module that was
 * loaded on demand.
 */
export const portalScreens = {
  portal: async () => ({ default: Portal }), // every start shows it: it comes with the directory
  "vexo-portal-fieldsearch": () => import("./fieldsearch/FieldSearch"),
  remoteformsmap: () => import("./map/RemoteFormsMap"),
  "vexo-portal-embeddedbi": () => import("./reports/EmbeddedBi"),
  "vexo-portal-localforms": async () => ({ default: LocalForms }), // where work waits for the line
  "vexo-portal-templates": () => import("./templates/TemplatesTab"),
  "vexo-dataview-custom": () => import("./dataviews/CustomView"),
  "vexo-dataview-grid": () => import("./dataviews/GridWindow"),
  "vexo-dataview-list": () => import("./dataviews/ListWindow"),
} satisfies Directory;
