import { loadScript } from "../loadScript";

// What Vexo uses of the report service's embedding client, under the service's own names.

export interface EmbedConfiguration {
  type: string | undefined;
  id: string;
  embedUrl: string;
  tokenType: number;
  accessToken: string;
  viewMode: number;
  permissions: number;
  filterPaneEnabled?: boolean;
  navContentPaneEnabled?: boolean;
}

export interface EmbeddedReport {
  print(): unknown;
  reload(): unknown;
  fullscreen(): unknown;
  updateSettings(settings: { panes: { bookmarks: { visible: boolean } } }): unknown;
  setAccessToken(token: string): Promise<void>;
}

interface ReportService {
  embed(element: HTMLElement, configuration: EmbedConfiguration): EmbeddedReport;
  /** Throws when nothing is embedded in the element. */
  get(element: HTMLElement): EmbeddedReport;
  reset(element: HTMLElement): void;
}

/** The client's constants. */
export interface ReportModels {
  TokenType: { Embed: number };
  ViewMode: { View: number; Edit: number };
  Permissions: { Read: number; ReadWrite: number };
}

export interface ReportClient {
  powerbi: ReportService;
  models: ReportModels;
}

/** Where the client's script leaves it. */
export interface ClientGlobals {
  powerbi?: ReportService;
  "powerbi-client"?: { models: ReportModels };
}

/** The client that the page has; else its script is loaded first. */
export async function loadReportClient(): Promise<ReportClient> {
  const page = globalThis as ClientGlobals;
  if (!page.powerbi) await loadScript("/resources/libs/powerbi.js");
  const { powerbi, "powerbi-client": library } = page;
  if (!powerbi || !library) throw new Error("The report client's script brought no client.");
  return { powerbi, models: library.models };
}
