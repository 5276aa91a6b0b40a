import type { DataEntry } from "../data/documents/DataEntry";
import type { NewFormChoice } from "../forms/newDocuments/getNewFormOptions";
import type { Directory } from "../ui/screens";
import type { FormGroupSelectInputs } from "./groups/FormGroupSelectController";
import type { HistoryInputs } from "./history/HistoryController";
import type { NewFormInputs } from "./newform/NewFormController";
import type { PrefillEditorInputs } from "./newform/PrefillEditorController";
import type { RowPickerInputs } from "./newform/RowPickerController";

declare module "../ui/screens/directory" {
  interface Screens {
    /** One step of `NewForm.create`, which is the way to a new document. */
    "vexo-newform": { inputs: NewFormInputs; answer: NewFormChoice };
    /** Answers the values that all documents of a batch start with. */
    "vexo-mergeeditor": { inputs: PrefillEditorInputs; answer: DataEntry[] };
    /** Answers the key paths of the rows that the user picks. */
    "vexo-pluckmerge-dialog": { inputs: RowPickerInputs; answer: readonly string[] };
    "vexo-formgroupselect": { inputs: FormGroupSelectInputs; answer: undefined };
    /** Answers the time stamp of the version that the user wants to see. */
    "vexo-form-history": { inputs: HistoryInputs; answer: string };
  }
}

export const documentScreens: Directory = {
  "vexo-newform": () => import("./newform/NewForm"),
  "vexo-mergeeditor": () => import("./newform/PrefillEditor"),
  "vexo-pluckmerge-dialog": () => import("./newform/RowPicker"),
  "vexo-formgroupselect": () => import("./groups/FormGroupSelect"),
  "vexo-form-history": () => import("./history/History"),
};
