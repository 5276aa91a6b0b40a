import type { DataViewRow } from "./data/dataViews/DataViewService";
import type { NestedRows } from "./data/documents/getDataNested";
import type { Template } from "./data/templates/Template";
import type { AttachmentsInputs } from "./forms/attachments/AttachmentsInputs";
import type { ConflictResolutionInputs } from "./forms/conflicts/ConflictResolutionController";
import type { PrintLabelInputs } from "./forms/labels/PrintLabelController";
import type { FormPanelInputs } from "./forms/panel/PanelController";
import type { NewFormOptions } from "./forms/runtime/buttons/createFromOptions";
import type { GridWindowInputs } from "./portal/dataviews/GridWindowController";
import type { ListWindowInputs } from "./portal/dataviews/ListWindowController";
import * as portal from "./portal/Portal";
import type { PortalInputs } from "./portal/PortalController";
import type { Directory } from "./ui/screens";

/** The directory of the house: what every screen takes and answers. Declared before it is built. */
export interface Screens {
  "vexo-login": { inputs: undefined; answer: boolean };
  "vexo-switch-account": { inputs: undefined; answer: undefined };
  "account-setpassword": { inputs: undefined; answer: undefined };
  "vexo-service-tenants": { inputs: { createAccount?: object }; answer: undefined };
  portal: { inputs: PortalInputs; answer: undefined };
  "vexo-formpanel": { inputs: FormPanelInputs; answer: undefined };
  "vexo-formpanel-exitdialog": { inputs: undefined; answer: "submit" | "keep" | "discard" };
  /** Tells by `onChanged` when files came or went. */
  "vexo-attachments": { inputs: AttachmentsInputs; answer: undefined };
  /** Shows the 3D model that lies at an address. */
  "vexo-viewer3d": { inputs: { src: string }; answer: undefined };
  /** Answers whether each value and file is there only once now. */
  conflictresolution: { inputs: ConflictResolutionInputs; answer: boolean };
  "printlabel-dialog": { inputs: PrintLabelInputs; answer: undefined };
  /**
   * Lets the user choose what is to be made of these documents. Answers nothing when they give up, or when nothing
   * can be made of them, which it tells.
   */
  "vexo-newform": {
    inputs: { forms: NewFormOptions["forms"]; pluckKey?: string; allowDeselect: boolean };
    answer: NewFormOptions;
  };
  /** Answers the key paths of the rows that the user picks. */
  "vexo-pluckmerge-dialog": {
    inputs: {
      fieldMappings: NewFormOptions["fieldMappings"];
      pluckKey: string;
      records: NestedRows;
      template: Template;
    };
    answer: readonly string[];
  };
  "vexo-invite-partner": { inputs: undefined; answer: undefined };
  "vexo-dataview-grid": { inputs: GridWindowInputs; answer: undefined };
  /** Answers the chosen rows. */
  "vexo-dataview-list": { inputs: ListWindowInputs; answer: readonly DataViewRow[] };
}

/** Each screen's code loads when it is first shown, but for the portal's, which every start shows. */
export const screens: Directory = {
  "vexo-login": () => import("./core/session/Login"),
  "vexo-switch-account": () => import("./core/session/SwitchAccount"),
  "account-setpassword": () => import("./core/session/SetPassword"),
  portal: async () => portal,
  "vexo-formpanel": () => import("./forms/panel/FormPanel"),
  "vexo-formpanel-exitdialog": () => import("./forms/panel/ExitDialog"),
  "vexo-attachments": () => import("./forms/attachments/Attachments"),
  "vexo-viewer3d": () => import("./forms/attachments/Viewer3D"),
  conflictresolution: () => import("./forms/conflicts/ConflictResolution"),
  "printlabel-dialog": () => import("./forms/labels/PrintLabel"),
  "vexo-dataview-grid": () => import("./portal/dataviews/GridWindow"),
  "vexo-dataview-list": () => import("./portal/dataviews/ListWindow"),
};
