/*
 * Keeps the list of reports and shows one of them, embedded, while its tab is the active one. A
 * choice goes through #choose, which clears what belonged to the former report, and then through
 * #loadReport, which fetches the configuration, waits for the client, embeds, and leaves the
 * result in #embedded. Commands, bookmarks and token renewal act only on what #embedded holds.
 * Listing and loading each mark their latest run with a fresh object; a run that finds another
 * mark after an await gives up, so late answers change nothing.
 */
import { action, observable, observableRef, reaction } from "mobx";
import { reportFailure } from "../../base/events/reportFailure";
import { Collection } from "../../base/records/Collection";
import { RequestError } from "../../base/transfer/http";
import { app } from "../../core/app";
import { Account } from "../../core/session/Account";
import { type EmbedConfig, getEmbedConfig } from "../../data/reports/getEmbedConfig";
import { ResourceDetail } from "../../data/reports/ResourceDetail";
import type { EmbeddedReport, ReportModels } from "../../platform/reports/ReportClient";
import { type AnyController, ViewController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { ReportView } from "./ReportView";
import { TokenRenewal } from "./TokenRenewal";

/** The tab "Insights": the reports that the user may see, one at a time. */
export class EmbeddedBiController extends ViewController {
  readonly report = new ReportView();
  readonly resourceStore = new Collection(ResourceDetail, {
    storage: ResourceDetail.storage(),
    until: this.ended,
  });
  @observableRef accessor resourceRecord: ResourceDetail | undefined;
  @observable accessor canEdit = false;
  @observable accessor isEditMode = false;
  @observable accessor showsBookmarks = false;
  /** The chosen report, once it is embedded. */
  #embedded: { isEditMode: boolean; token: TokenRenewal } | undefined;
  /** The loads whose answers are wanted. Earlier ones come too late. */
  #load: object | undefined;
  #listing: object | undefined;

  constructor(inputs: undefined, parent?: AnyController) {
    super(inputs, parent);
    const { ended } = this;
    // Fires at once, so a controller made while its tab is shown begins to load. Leaving the tab
    // stops only the token's renewal: the report stays embedded, and #resume picks it up on
    // return.
    reaction(
      () => this.#isShown,
      (isShown) => (isShown ? this.#activate() : this.#embedded?.token.stop()),
      { fireImmediately: true, signal: ended },
    );
    app.on("logout", () => this.#forget(), ended);
    app.on("login", () => this.#onLogin(), ended);
    // The renewal's timer doesn't know `ended`. It is stopped here, by way of #choose.
    this.whenEnded(() => this.#forget());
  }

  get hasToolbar(): boolean {
    // One report leaves nothing to choose. Edit mode counts by itself, as a later configuration
    // can take canEdit away while it is on.
    return this.resourceStore.records.length > 1 || this.canEdit || this.isEditMode;
  }

  /** The chosen report. Only another one of the list takes its place. */
  get resourceId(): string | undefined {
    return this.resourceRecord?.resourceId;
  }

  set resourceId(id: string | null | undefined) {
    const record = this.resourceStore.find(id ?? undefined);
    if (!record || id === this.resourceId) return;
    this.#choose(record);
    void this.#loadReport(false);
  }

  toggleBookmarks = () => this.#setBookmarks(!this.showsBookmarks);
  fullScreen = () => this.#command((report) => report.fullscreen());
  print = () => this.#command((report) => report.print());
  edit = () => this.#switchMode(true);
  done = () => this.#switchMode(false);

  /** Also the way out when the report didn't load, or its token wasn't renewed. */
  resetAll = () => {
    this.#resume();
    return this.#command((report) => report.reload());
  };

  get #isShown(): boolean {
    return this.inherited("activeTab") === "vexo-portal-embeddedbi";
  }

  #activate(): void {
    // Remembered before the list comes. If the list then chooses another report, the setter has
    // already begun its load, and #resume isn't needed.
    const chosen = this.resourceRecord;
    this.#loadList(chosen)
      .then(() => chosen === this.resourceRecord && this.#resume())
      .catch(reportFailure);
  }

  /** Goes to the first report, unless the list still holds the one to keep. */
  async #loadList(kept?: ResourceDetail): Promise<void> {
    const listing = {};
    this.#listing = listing;
    await Account.ensureLogin();
    if (listing !== this.#listing) return;
    const [first] = await this.resourceStore.load();
    if (listing !== this.#listing || !this.#isShown) return;
    // Looks for the present choice, not for `kept`: the user may have chosen another report while
    // the list was loading.
    if (kept && this.resourceStore.find(this.resourceId)) return;
    // After a failed load of this very report the id is unchanged and the setter does nothing.
    // That ends the circle of failing, listing and loading again.
    if (first) this.resourceId = first.resourceId;
    else {
      this.#choose(undefined);
      UI.ghostMsg("No available reports.<br/>Please contact your administrator.");
    }
  }

  /** Goes on with the chosen report: its token is kept alive, and a load that had failed is made again. */
  #resume(): void {
    if (this.#load || !this.#isShown) return;
    if (this.#embedded) this.#embedded.token.start();
    else void this.#loadReport(false);
  }

  @action
  #choose(record: ResourceDetail | undefined): void {
    this.#embedded?.token.stop();
    this.#embedded = undefined;
    // A load under way now finds a mark that isn't its own and ends without touching the new
    // choice.
    this.#load = undefined;
    this.resourceRecord = record;
    this.canEdit = false;
    this.isEditMode = false;
    this.showsBookmarks = false;
    this.report.reset().catch(reportFailure);
  }

  async #loadReport(isEditMode: boolean): Promise<void> {
    const record = this.resourceRecord;
    if (!record) return;
    const load = {};
    this.#load = load;
    // Only the renewal stops. #embedded stays until the new embedding succeeds, so that a failure
    // can fall back on it.
    this.#embedded?.token.stop();
    this.isEditMode = isEditMode;
    try {
      const { canEdit = false, config } = await getEmbedConfig(record);
      // Made before the wait for the client, because it reads the clock: 60 minutes make it due
      // 3,599,500 ms after this line, however long the client takes.
      const token = this.#renewalOf(record, config); // its time runs from now
      const { models } = await this.report.ensureClient();
      if (load !== this.#load) return;
      this.canEdit = canEdit;
      await this.report.embed({ type: record.resourceType, ...embedding(config, models, isEditMode) });
      if (load !== this.#load) return;
      this.#embedded = { isEditMode, token };
    } catch (error) {
      reportFailure(error);
      if (load !== this.#load) return;
      // A failed switch returns to the mode of the report that is still embedded.
      this.isEditMode = this.#embedded?.isEditMode ?? false;
      // Called without a report to keep, so it goes to the first one. It isn't awaited: this load
      // ends below before the list can choose.
      if (error instanceof RequestError && this.#isShown) this.#loadList().catch(reportFailure);
    }
    this.#load = undefined;
    if (this.#isShown) this.#embedded?.token.start();
  }

  #renewalOf(record: ResourceDetail, config: EmbedConfig): TokenRenewal {
    // `fetch` stays with the record it was made for, but `hand` reaches whatever the element
    // holds. So the renewal must be stopped before another report takes its place.
    return new TokenRenewal(config, {
      fetch: async () => (await getEmbedConfig(record)).config,
      hand: async (token) => (await this.report.get()).setAccessToken(token),
    });
  }

  async #switchMode(isEditMode: boolean): Promise<void> {
    await this.#setBookmarks(false);
    await this.#loadReport(isEditMode);
  }

  async #command(run: (report: EmbeddedReport) => unknown): Promise<void> {
    await this.#setBookmarks(false);
    await this.#tell(run);
  }

  async #setBookmarks(visible: boolean): Promise<void> {
    if (visible === this.showsBookmarks || !this.#embedded) return;
    this.showsBookmarks = visible;
    await this.#tell((report) => report.updateSettings({ panes: { bookmarks: { visible } } }));
  }

  async #tell(run: (report: EmbeddedReport) => unknown): Promise<void> {
    if (this.#embedded) await this.report.get().then(run).catch(reportFailure);
  }

  #onLogin(): void {
    // Comes first, or #activate would keep the former user's choice. The reaction doesn't fire
    // here, since the tab was shown all along.
    this.#forget();
    if (this.#isShown) this.#activate();
  }

  /** One user's reports are not the next one's. */
  #forget(): void {
    this.#listing = undefined;
    this.#choose(undefined);
    this.resourceStore.reset();
  }
}

/**
 * Needs the client's own enums, so it can be called only once the client is there. Editing takes
 * both the view mode and the permission.
 */
function embedding(
  config: EmbedConfig,
  { TokenType, ViewMode, Permissions }: ReportModels,
  isEditMode: boolean,
) {
  return {
    id: config.Id,
    embedUrl: config.embedUrl,
    tokenType: TokenType.Embed,
    accessToken: config.embedToken.token,
    viewMode: isEditMode ? ViewMode.Edit : ViewMode.View,
    permissions: isEditMode ? Permissions.ReadWrite : Permissions.Read,
  };
}
