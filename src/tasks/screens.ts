import type { ComponentDirectory } from "../core/embedding/EmbeddedLayer";
import type { Directory } from "../ui/screens";

/** The pages of the settings tab. */
export type SettingsMenuKey =
  "TASK_TYPES_SETTINGS" | "TASK_STATUSES_SETTINGS" | "BUSINESS_CATEGORIES_SETTINGS";

/** A document that a task is made of. */
export interface SelectedForm {
  formId: string;
  templateId: string;
}

declare module "../ui/screens/directory" {
  interface Screens {
    "vexo-portal-taskmanagement": { inputs: undefined; answer: undefined };
    "vexo-settings-panel": { inputs: undefined; answer: undefined };
    /** The tasks of a document, beside its tasks icon. Answers true when the Tasks tab is to be shown. */
    "vexo-task-summary": { inputs: { at: Element; formId: string; formTitle?: string }; answer: boolean };
    /** Makes a task of these documents. */
    "vexo-new-task": { inputs: { selectedForms: readonly SelectedForm[] }; answer: undefined };
  }
}

export const taskScreens: Directory = {};

export const taskComponents: ComponentDirectory = {};
