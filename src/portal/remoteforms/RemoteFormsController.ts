import { action, autorun, computed, reaction, when } from "mobx";
import { ensureStoresLoaded } from "../../base/records/ensureStoresLoaded";
import { isMongoObjectId } from "../../base/values/ids";
import { app } from "../../core/app";
import { scanCode } from "../../core/device/scanCode";
import { Account } from "../../core/session/Account";
import { FormGroups } from "../../data/formGroups/FormGroups";
import { Partners } from "../../data/partners/Partners";
import "../../data/remoteForms/changedTags";
import type { FormIO } from "../../data/remoteForms/FormIO";
import { FormsRemote } from "../../data/remoteForms/FormsRemote";
import { listedAs } from "../../data/remoteForms/FormsRemoteChildren";
import { Tags } from "../../data/tags/Tags";
import { findTemplate } from "../../data/templates/findTemplate";
import { UserProfiles } from "../../data/users/UserProfiles";
import { stayingAt, viewDocument } from "../../forms/viewDocument";
import { RecordMark } from "../../ui/grid/RecordMark";
import { type AnyController, ViewController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { DocumentList, type DocumentListSettings } from "../lists/DocumentList";
import { thumbnailRenderer } from "../lists/DocumentRow";
import { TreeController } from "./children/TreeController";
import { contextMenu } from "./contextMenu";
import { FormsLoader } from "./FormsLoader";
import { MapLink } from "./MapLink";
import { FiltersController } from "./navigation/FiltersController";
import { RemoteFormsModel } from "./RemoteFormsModel";
import { SelectionActions } from "./SelectionActions";
import { TilesController } from "./tiles/TilesController";

/** What the filter bars offer, and the pills name. */
const filterStores = [Partners, Tags, FormGroups, UserProfiles];

/** The browser of the server's documents: one search, shown as a list or as tiles, with the related documents of one. */
export class RemoteFormsController extends ViewController {
  override readonly model = new RemoteFormsModel(this.ended);
  readonly search = this.model.search;
  readonly loader = new FormsLoader(this.search, () => this.signedIn());
  readonly #bookmark = new RecordMark();
  readonly list = this.createList({
    source: FormsRemote,
    hasBranch: ({ leaf }) => leaf === false,
    stateId: "rf-grid",
    picture: (form) => this.thumbnailVisible && thumbnailRenderer(form),
  });
  readonly tree = new TreeController(this);
  readonly tiles = new TilesController(this);
  readonly filters = new FiltersController(this);
  readonly map = new MapLink(this);
  readonly actions = new SelectionActions(this);
  /** The next documents take the place of the listed ones without a word: the user has just come back to them. */
  #keepsPlace = false;

  constructor(parent: AnyController) {
    super(undefined, parent);
    const { ended } = this;
    if (this.loader.isListed) this.list.restoreState((id) => FormsRemote.find(id));
    this.list.grid.events.on("beforeexpand", ({ record }) => {
      this.model.set({ expandedFormId: record.formId });
      return false;
    });
    autorun(() => this.#bookmark.set(this.model.bookmark), { signal: ended });
    reaction(
      () => this.search.conditions,
      () => this.loader.onFilterChange(),
      { signal: ended },
    );
    const loadAgain = () => void this.loader.loadForms({ force: true });
    reaction(
      () => this.loader.illustration === "NO_CONNECTION_ERROR",
      (isMissing) => isMissing && app.once("serverback", loadAgain, ended),
      { signal: ended },
    );
    this.whenEnded(() => this.loader.cancelDelayed());
    FormsRemote.events.on("load", (success) => this.#onLoad(success), ended);
    app.on("login", () => this.#onLogin(), ended);
    app.on("vexo_form_channel_created", addChatChannel, ended);
  }

  /** The related documents while they are shown, else the main list. */
  get current(): DocumentList<FormIO> {
    return this.tree.isShown ? this.tree.list : this.list;
  }

  get selected(): readonly FormIO[] {
    return this.current.selected;
  }

  /** How many documents the current list stands for, also those that the server didn't send. */
  get total(): number | undefined {
    if (this.tree.isShown) return this.tree.documents.length;
    return FormsRemote.isLoaded ? FormsRemote.total : undefined;
  }

  /** Where one document has a thumbnail, all rows leave room for one. */
  @computed get thumbnailVisible(): boolean {
    return FormsRemote.records.some(({ thumbnail }) => thumbnail);
  }

  /** Called once, when the portal has said what it wants to be shown. */
  start(): void {
    const isOnline = () => Boolean(this.inherited("isOnline"));
    // Who works on the device's documents without a connection isn't asked to sign in, not even when it is back.
    const mayAsk = Account.isLoggedIn() || (isOnline() && !Account.hasTurnedBack);
    if (mayAsk || FormsRemote.isLoaded) this.loader.start();
    else this.#forgetDocuments();
    this.tree.start();
    const load = () => this.#loadFilters();
    if (isOnline() && mayAsk) load();
    else when(() => isOnline() && Boolean(this.inherited("userIsLoggedIn")), load, { signal: this.ended });
  }

  /** The sign-in gate. A sign-in takes its course first: it empties what the user before had loaded. */
  async signedIn(): Promise<void> {
    await Account.ensureLogin();
    await when(() => !this.inherited("userUpdates"));
    if (this.ended.aborted) return Promise.reject();
  }

  /** A list whose rows act as those of the main list do. */
  createList(
    settings: Omit<DocumentListSettings<FormIO>, "bookmark" | "open" | "menu">,
  ): DocumentList<FormIO> {
    return new DocumentList<FormIO>(this, {
      ...settings,
      bookmark: this.#bookmark,
      open: (form) => this.viewForm(form),
      menu: (form) => contextMenu(form, this),
    });
  }

  /** Opens a document to be read, as it is or as it was. */
  async viewForm({ formId = "" }: FormIO, versionTimestamp?: string): Promise<void> {
    this.model.set({ bookmark: formId });
    await this.attempt(() => viewDocument(this, formId, versionTimestamp));
  }

  async forceLoadForms(): Promise<void> {
    for (const store of filterStores)
      if (store.isLoaded) store.reload({ silent: true }).catch(() => undefined); // what is there stays
    await Promise.all([this.loader.loadForms({ force: true }), this.filters.load({ force: true })]);
  }

  /** Lists the documents with these ids. A single one can be opened at once. Returns whether they are ids at all. */
  loadSearchFilter({ form }: { form: readonly (string | undefined)[] }, autoOpen = false): boolean {
    if (!form.length || !form.every(isMongoObjectId)) return false;
    app.fire("switchtab", "vexo-portal-remoteforms");
    const isStillThere = stayingAt(this, "vexo-portal-remoteforms");
    void this.loader
      .loadLinked(form)
      .then((found) => this.#openOnly(autoOpen && isStillThere() ? found : undefined));
    return true;
  }

  /** Loads the list anew if something has made it out of date, and keeps ticks and scroll position. */
  async refreshMainGrid(): Promise<void> {
    if (!this.inherited("refreshRemoteForms") || !FormsRemote.isLoaded) return;
    this.setInherited("refreshRemoteForms", false);
    this.#keepsPlace = true;
    await this.loader.loadForms({ force: true });
    this.#keepsPlace = false;
  }

  clearAdvancedFilters(): void {
    this.search.clear();
  }

  /** Leaves nothing to be read once the user is signed out. */
  forgetUser(): void {
    this.clearAdvancedFilters();
    this.model.set({ prefilterVisible: false, bookmark: undefined });
    this.setInherited("populateSourceForm", undefined);
    this.#forgetDocuments();
  }

  onToggleAdvancedFilter(): void {
    this.model.set({ filterVisible: !this.model.filterVisible });
    if (this.model.filterVisible) void this.loadFilterStores();
  }

  /** Without all that they offer, the filter bars go. */
  async loadFilterStores(): Promise<void> {
    if (filterStores.every(({ isLoaded }) => isLoaded)) return;
    try {
      await this.signedIn();
      await ensureStoresLoaded(...filterStores);
    } catch {
      this.model.set({ filterVisible: false }); // a failed request has been reported
    }
  }

  async onFieldSearch(): Promise<void> {
    const { searchTemplates, searchFieldValues: fieldValues } = this.search.values;
    const template = findTemplate(searchTemplates[0]);
    if (!template) return UI.ghostMsg("Template not found.");
    const searchFieldValues = await this.open("vexo-portal-fieldsearch", { template, fieldValues });
    if (searchFieldValues) this.search.set({ searchFieldValues });
  }

  /** Searches for a scanned code, or for the document that it links to. A single hit opens. */
  async onCodeScan(): Promise<void> {
    const text = (await this.underMask(scanCode))?.text;
    if (text === undefined) return;
    const parameters = new URLSearchParams(text.includes("?") ? text.slice(text.indexOf("?")) : "");
    this.search.set({ searchTerm: parameters.get("form") ?? text });
    const isStillThere = stayingAt(this);
    const found = await this.loader.loadNow();
    if (isStillThere()) await this.#openOnly(found);
  }

  async #openOnly(found: readonly FormIO[] | undefined): Promise<void> {
    if (found?.length !== 1) return;
    const [form] = found;
    if (FormsRemote.find(form.formId)) await this.viewForm(form);
  }

  #loadFilters({ force = false } = {}): void {
    if (this.search.hasAdvancedFilters || this.model.filterVisible) void this.loadFilterStores();
    void this.filters.load({ force });
  }

  /** What was ticked in another search isn't in view any more: no action is to meet it. */
  @action
  #onLoad(success: boolean): void {
    const { selection } = this.list;
    const { askedFor } = this.loader;
    const isSameList = success && FormsRemote.listedFor === askedFor;
    FormsRemote.listedFor = success ? askedFor : undefined;
    selection.select(isSameList ? selection.records.filter((form) => FormsRemote.indexOf(form) >= 0) : []);
    if (isSameList && this.#keepsPlace) return;
    this.list.scrollToTop();
    this.tiles.scrollToTop();
  }

  #onLogin(): void {
    this.#forgetDocuments();
    this.#loadFilters({ force: true });
  }

  #forgetDocuments(): void {
    this.model.set({ expandedFormId: false });
    this.loader.reset();
  }
}

function addChatChannel(formId: string, channelId: string): void {
  for (const form of listedAs(formId))
    if (!form.chatChannels.includes(channelId))
      form.load({ chatChannels: [...form.chatChannels, channelId] });
}
