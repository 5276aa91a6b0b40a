import type { Form } from "./data/documents/Form";
import type { Template } from "./data/templates/Template";
import type { AttachmentsInputs } from "./forms/attachments/AttachmentsInputs";
import type { FormPanelInputs } from "./forms/panel/PanelController";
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
  conflictresolution: {
    inputs: { form: Form; template: Template; defaultSelectIncomingData?: boolean };
    answer: boolean;
  };
  /** Answers the chosen rows. */
  "vexo-dataview-list": {
    inputs: { dataViewList: object; isMultiSelect: boolean; selection: unknown[]; selectionKey: string };
    answer: readonly Readonly<Record<string, unknown>>[];
  };
}

/** Each screen's code loads when it is first shown. */
export const screens: Directory = {
  "vexo-login": () => import("./core/session/Login"),
  "vexo-switch-account": () => import("./core/session/SwitchAccount"),
  "account-setpassword": () => import("./core/session/SetPassword"),
  portal: () => import("./portal/Portal"),
  "vexo-formpanel": () => import("./forms/panel/FormPanel"),
  "vexo-formpanel-exitdialog": () => import("./forms/panel/ExitDialog"),
};
