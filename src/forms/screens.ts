import type { Directory } from "../ui/screens";
import type { AttachmentsInputs } from "./attachments/AttachmentsInputs";
import type { ConflictResolutionInputs } from "./conflicts/ConflictResolutionController";
import type { PrintLabelInputs } from "./labels/PrintLabelController";
import ExitDialog from "./panel/ExitDialog";
import type { FormPanelInputs } from "./panel/PanelController";

declare module "../ui/screens/directory" {
  interface Screens {
    "vexo-formpanel": { inputs: FormPanelInputs; answer: undefined };
    "vexo-formpanel-exitdialog": { inputs: undefined; answer: "submit" | "keep" | "discard" };
    /** Calls `onChanged` when files came or went. */
    "vexo-attachments": { inputs: AttachmentsInputs; answer: undefined };
    /** Shows the 3D model that lies at an address. */
    "vexo-viewer3d": { inputs: { src: string }; answer: undefined };
    /** Returns whether each value and file is there only once now. */
    conflictresolution: { inputs: ConflictResolutionInputs; answer: boolean };
    "printlabel-dialog": { inputs: PrintLabelInputs; answer: undefined };
  }
}

export const formScreens = {
  "vexo-formpanel": () => import("./panel/FormPanel"),
  "vexo-formpanel-exitdialog": async () => ({ default: ExitDialog }), // it asks those who have lost the line, too
  "vexo-attachments": () => import("./attachments/Attachments"),
  "vexo-viewer3d": () => import("./attachments/Viewer3D"),
  conflictresolution: () => import("./conflicts/ConflictResolution"),
  "printlabel-dialog": () => import("./labels/PrintLabel"),
} satisfies Directory;
