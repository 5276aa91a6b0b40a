import type { DataViewRow } from "../data/dataViews/DataViewService";
import type { FieldValueEntry } from "../data/filters/FieldValueEntry";
import type { Directory } from "../ui/screens";
import type { GridWindowInputs } from "./dataviews/GridWindowController";
import type { ListWindowInputs } from "./dataviews/ListWindowController";
import type { FieldSearchInputs } from "./fieldsearch/FieldSearchController";
import * as portal from "./Portal";
import type { PortalInputs } from "./PortalController";

declare module "../ui/screens/directory" {
  interface Screens {
    /** Answers the conditions that are to hold. */
    "vexo-portal-fieldsearch": { inputs: FieldSearchInputs; answer: FieldValueEntry[] };
    portal: { inputs: PortalInputs; answer: undefined };
    "vexo-dataview-grid": { inputs: GridWindowInputs; answer: undefined };
    /** Answers the chosen rows. */
    "vexo-dataview-list": { inputs: ListWindowInputs; answer: readonly DataViewRow[] };
  }
}

export const portalScreens: Directory = {
  portal: async () => portal, // every start shows it
  "vexo-portal-fieldsearch": () => import("./fieldsearch/FieldSearch"),
  "vexo-dataview-grid": () => import("./dataviews/GridWindow"),
  "vexo-dataview-list": () => import("./dataviews/ListWindow"),
};
