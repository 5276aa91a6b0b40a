import { Emitter } from "../../base/events/Emitter";
import { raise } from "../../base/events/raise";
import {
  type EmbedConfiguration,
  type EmbeddedReport,
  loadReportClient,
  type ReportClient,
} from "../../platform/reports/ReportClient";
import { LoadMask } from "../../ui/windows/LoadMask";

/** An element that hosts one embedded report. It loads the report client when it is first drawn. */
export class ReportView {
  readonly events = new Emitter<{ embeddedbiload: [client: ReportClient] }>();
  readonly mask = new LoadMask();
  #client: ReportClient | undefined;
  #loading: Promise<ReportClient> | undefined;
  #onRender!: (element: HTMLElement) => void;
  readonly #element = new Promise<HTMLElement>((resolve) => {
    this.#onRender = resolve;
  });

  /** The `ref` of its element. */
  render = (element: HTMLElement | null) => {
    if (!element) return;
    this.#onRender(element);
    this.ensureClient().catch(() => {}); // it has been reported
    return () => this.#client?.powerbi.reset(element);
  };

  /** All callers share one load. A failed one is reported and fails without a reason; the next request tries again. */
  async ensureClient(): Promise<ReportClient> {
    await this.#element;
    this.#loading ??= this.#load();
    return this.#loading;
  }

  async embed(configuration: EmbedConfiguration): Promise<EmbeddedReport> {
    const { powerbi } = await this.ensureClient();
    const { filterPaneEnabled = true, navContentPaneEnabled = true } = configuration;
    return powerbi.embed(await this.#element, { ...configuration, filterPaneEnabled, navContentPaneEnabled });
  }

  async get(): Promise<EmbeddedReport> {
    return (await this.ensureClient()).powerbi.get(await this.#element);
  }

  /** Takes away what is embedded. Without the client, nothing is. */
  async reset(): Promise<void> {
    this.#client?.powerbi.reset(await this.#element);
  }

  async #load(): Promise<ReportClient> {
    this.mask.add("Loading...");
    try {
      this.#client = await loadReportClient();
    } catch {
      this.#loading = undefined;
      raise({ msg: "PowerBI files load problem" });
      return Promise.reject();
    } finally {
      this.mask.remove();
    }
    this.events.fire("embeddedbiload", this.#client);
    return this.#client;
  }
}
