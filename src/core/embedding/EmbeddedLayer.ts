import type { ComponentType } from "react";
import type { SignInClient } from "../../platform/microsoftSignIn";

/** The embedded page layer, as far as the main layer uses it. */
export interface EmbeddedLayer {
  /** The export of that name, or a promise of it; nothing for an unknown name. */
  get(name: string): unknown;
}

export interface EmbeddedExports {
  app: AppService;
  EventName: Record<"goToSettingsPage" | "showNewUnassignedTask" | "triggerGhostMessage", string>;
  getTheme: () => { palette: { accent: Record<string, { main: string }> } };
  /** Writes the layer's theme into the page, where style sheets read it. */
  applyThemeToPage: () => void;
  /** Forgets everything that belongs to the user. */
  resetStore: () => void;
}

/**
 * The props of every exported component, by its name. Each area adds its own in its `screens.ts`:
 * `declare module "../core/embedding/EmbeddedLayer" { interface EmbeddedComponents { … } }`.
 */
export interface EmbeddedComponents {
  VexoExportPartnersAsCSVButton: object;
  VexoExportUsersAsCSVButton: object;
}

/** How each component's code is loaded. */
export type ComponentDirectory = {
  [Name in keyof EmbeddedComponents]?: () => Promise<ComponentType<EmbeddedComponents[Name]>>;
};

export type EmbeddedComponent = ComponentType<object>;

/** The layer's services, into which the main layer pushes what the embedded pages show. */
export interface AppService {
  getAuthADService(): {
    getSignInClient(): SignInClient | undefined;
    initPhoneShellSignIn(): Promise<void>;
  };
  getCurrentUserService(): { setUser(user: object): void };
  getLocalFormService(): {
    setForms(forms: readonly LocalFormSummary[]): Promise<void>;
    addForms(forms: readonly LocalFormSummary[]): void;
    updateForm(form: LocalFormSummary): void;
    removeForms(formIds: readonly string[]): void;
  };
  getFormGroupService(): { loadFormGroups(force?: boolean): Promise<void> };
  getTagService(): { setTags(tags: readonly { tagId?: string; name?: string }[]): void };
  getTaskService(): { reloadTasks(): Promise<void> };
  getTenantUserService(): { loadUserProfiles(force?: boolean): Promise<void> };
  getUserRoleService(): { setUserRoles(roles: readonly { name?: string }[]): void };
  getTemplateService(): {
    setTemplates(templates: readonly TemplateSummary[]): void;
    setIsTemplatesCollectionLoaded(isLoaded: boolean): void;
    addTemplate(template: TemplateSummary): void;
    updateTemplate(template: TemplateSummary): void;
    removeTemplate(template: TemplateSummary): void;
  };
}

/** A document of this device. */
export interface LocalFormSummary {
  formId: string;
  templateId: string;
  title?: string;
  taskEventId?: string;
}

export interface TemplateSummary {
  /** The device's id of the record. */
  id: string;
  /** None before the server has the template. */
  templateId?: string;
  name: string;
}
