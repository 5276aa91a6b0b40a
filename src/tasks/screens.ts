import type { ComponentDirectory } from "../core/embedding/EmbeddedLayer";
import { ZaduVoz } from "../core/embedding/ZaduVoz";
import type { Directory } from "../ui/screens";
import type { TaskEditorPromptProps } from "./editor/TaskEditorPrompt";
import type { TaskManagementPageProps } from "./page/TaskManagementPage";
import type { TaskSummaryPanelProps } from "./page/TaskSummaryPanel";
import type { SettingsPageProps } from "./settings/SettingsPage";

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
    /** The tasks of a document, beside its tasks icon. It leads to the Tasks tab. */
    "vexo-task-summary": { inputs: { at: Element; formId: string; formTitle?: string }; answer: undefined };
    /** Makes a task of these documents. */
    "vexo-new-task": { inputs: { selectedForms: readonly SelectedForm[] }; answer: undefined };
  }
}

declare module "../core/embedding/EmbeddedLayer" {
  interface EmbeddedComponents {
    VexoTaskManagementPage: TaskManagementPageProps;
    VexoSettingsPage: SettingsPageProps;
    VexoTaskSummaryPanel: TaskSummaryPanelProps;
    VexoTaskEditorPrompt: TaskEditorPromptProps;
  }
}

export const taskScreens = {
  "vexo-portal-taskmanagement": () => import("./tabs/TaskManagement"),
  "vexo-settings-panel": () => import("./tabs/SettingsPanel"),
  "vexo-task-summary": () => import("./tabs/TaskSummary"),
  "vexo-new-task": async () => {
    await ZaduVoz.getComponent("VexoTaskEditorPrompt"); // what is typed meanwhile waits for the whole window
    return import("./tabs/NewTask");
  },
} satisfies Directory;

export const taskComponents: ComponentDirectory = {
  VexoTaskManagementPage: async () => (await import("./page/TaskManagementPage")).TaskManagementPage,
  VexoSettingsPage: async () => (await import("./settings/SettingsPage")).SettingsPage,
  VexoTaskSummaryPanel: async () => (await import("./page/TaskSummaryPanel")).TaskSummaryPanel,
  VexoTaskEditorPrompt: async () => (await import("./editor/TaskEditorPrompt")).TaskEditorPrompt,
};
