import { action, computed, observable, reaction, runInAction, when } from "mobx";
import { Delay } from "../base/dates/Delay";
import { viewState } from "../base/page/viewState";
import { app } from "../core/app";
import { ZaduVoz } from "../core/embedding/ZaduVoz";
import { Account } from "../core/session/Account";
import { Info } from "../core/settings/Info";
import type { AbstractForm } from "../data/documents/AbstractForm";
import type { Form } from "../data/documents/Form";
import { Forms } from "../data/documents/Forms";
import type { MergeResult } from "../data/documents/mergeForms";
import { Notifications } from "../data/notifications/Notifications";
import { FormsRemote, isOutdatedBy } from "../data/remoteForms/FormsRemote";
import type { Inputs } from "../ui/screens/directory";
import "../forms/formEvents";
import type { SettingsMenuKey } from "../tasks/screens";
import { pageSize } from "../ui/pageSize";
import { type AnyController, ViewController } from "../ui/screens";
import { PortalModel } from "./PortalModel";
import { portalTabs, type TabAlias, tabAliases } from "./portalTabs";
import { RemoteFormsController } from "./remoteforms/RemoteFormsController";

declare module "../core/app" {
  interface AppEvents {
    /** Asks the portal to show one of its tabs. */
    switchtab: [tab: TabAlias];
  }
}

export interface PortalInputs {
  /** The document that was just sent. */
  focusedForm?: AbstractForm;
  /** Documents that were just made from others: the portal goes on with them. */
  mergeResult?: MergeResult;
}

interface PortalState {
  /** Older versions saved the tab's position, counted from the second tab. */
  activeTab: string | number | undefined;
  focusedFormId: string | null;
  editMode: boolean;
  refreshRemoteForms: boolean;
}

const PORTAL_TAB = "vexo-portal-remoteforms";
/** Milliseconds until a tab that has lost its button is left. */
const FALLBACK_DELAY = 300;

/** The screen that is shown while no document is open. It ends when one opens; the saved state carries it over. */
export class PortalController extends ViewController<PortalInputs> {
  override readonly model = new PortalModel(() => this.inherited("currentUser"));
  readonly browser: RemoteFormsController = new RemoteFormsController(this);
  /** The document that was opened last. */
  @observable private accessor focusedFormId: string | null = null;
  readonly #fallback = new Delay();

  constructor(inputs: PortalInputs, parent?: AnyController) {
    super(inputs, parent);
    this.#followLayout();
    this.#listen();
    this.#restoreState(viewState.load<Partial<PortalState>>("portal") ?? {});
    const save = (state: PortalState) => viewState.save("portal", state);
    reaction(() => this.#state, save, { fireImmediately: true, signal: this.ended });
    this.#followAddress();
    if (inputs.mergeResult) this.newFormAction(inputs.mergeResult);
    this.browser.start();
    this.#followTabs();
  }

  /** The number on the bell; nothing while all is read. */
  @computed get unreadCounter(): string | undefined {
    const unread = Notifications.shown.filter(({ status }) => status === 0).length;
    if (!unread) return undefined;
    return unread > 99 ? "99+" : String(unread);
  }

  /** A tab with unsaved edits may ask the user first, and stay. */
  async switchTab(tab: TabAlias): Promise<void> {
    await this.model.tabs.show(tab);
  }

  /** Goes on with documents that were just made. */
  newFormAction({ createRemote, isBatchCreate, form, forms }: MergeResult): void {
    if (createRemote)
      this.browser.loadSearchFilter({ form: (forms.length ? forms : [form]).map(({ formId }) => formId) });
    else if (isBatchCreate) void this.switchTab("vexo-portal-localforms");
    else app.fire("opensavedform", form);
  }

  /** Shows what a notification is about. */
  goto: Inputs<"vexo-inbox">["goto"] = ({ targetType, formIds }) => {
    if (targetType === "form") this.browser.loadSearchFilter({ form: formIds });
  };

  @action
  toggleInbox(isShown = !this.model.isInboxShown): void {
    this.model.isInboxShown = isShown;
  }

  @action
  toggleEditMode(): void {
    this.model.editMode = !this.model.editMode;
    if (this.model.editMode) void this.switchTab("vexo-portal-templates");
  }

  /** The list gets the imported documents when the window closes. */
  async importData(): Promise<void> {
    await this.open("vexo-imports");
    this.setInherited("refreshRemoteForms", true);
    await this.browser.refreshMainGrid();
  }

  @action
  openManageSettings(item: SettingsMenuKey = "TASK_TYPES_SETTINGS"): void {
    this.model.activeMenuItem = item;
    void this.switchTab("vexo-settings-panel");
  }

  get #state(): PortalState {
    const { activeTab, editMode, refreshRemoteForms } = this.model;
    return { activeTab, focusedFormId: this.focusedFormId, editMode, refreshRemoteForms };
  }

  /** The tab that is shown has no button, and isn't kept for the user's return. */
  get #isOnHiddenTab(): boolean {
    const hasButton = portalTabs(this)[this.model.activeTab as TabAlias]?.isShown;
    return !hasButton && (this.inherited("userIsLoggedIn") || !this.#holdsWork);
  }

  /** The tab that is shown may hold unsaved edits. */
  get #holdsWork(): boolean {
    return this.model.tabGuards.has(this.model.activeTab ?? "");
  }

  /** Lets all screens know how much room there is. */
  #followLayout(): void {
    this.setInherited("isMobileDevice", Info.device === "Phone" || /Android|iOS/.test(Info.os));
    reaction(
      () => pageSize.isSmall,
      (isSmall) => this.setInherited("isSmallScreen", isSmall),
      { fireImmediately: true, signal: this.ended },
    );
  }

  #listen(): void {
    const { ended } = this;
    const focus = action(({ formId }: Form) => {
      this.focusedFormId = formId ?? null;
    });
    app.on("openform", focus, ended);
    app.on("opensavedform", focus, ended);
    app.on("switchtab", (tab) => void this.switchTab(tab), ended);
    app.on("logout", () => this.#onLogout(), ended);
    void ZaduVoz.get("EventName").then(({ goToSettingsPage }) =>
      globalThis.addEventListener?.(goToSettingsPage, () => this.openManageSettings(), {
        capture: true,
        signal: ended,
      }),
    );
  }

  @action
  #restoreState({
    activeTab = PORTAL_TAB,
    focusedFormId,
    editMode = false,
    refreshRemoteForms = false,
  }: Partial<PortalState>): void {
    const { model } = this;
    const { focusedForm } = this.inputs;
    const formId = focusedForm?.formId ?? focusedFormId;
    const local = formId ? Forms.findBy("formId", formId) : undefined;
    const listed = FormsRemote.find(formId ?? undefined);
    const isListOutdated = focusedForm && (focusedForm.shouldRefreshRemoteForms || isOutdatedBy(focusedForm));
    const savedTab = typeof activeTab === "number" ? tabAliases[activeTab + 1] : activeTab;
    model.editMode = editMode;
    model.refreshRemoteForms = refreshRemoteForms || Boolean(!local && isListOutdated);
    model.localBookmark.set(local?.getId());
    model.tabs.id = local && savedTab !== "vexo-portal-taskmanagement" ? "vexo-portal-localforms" : savedTab;
    if (!local && (listed || isListOutdated)) this.browser.model.set({ bookmark: formId ?? undefined });
    if (!Account.getUser() || this.#isOnHiddenTab) model.tabs.id = PORTAL_TAB;
  }

  /** Opens the documents that the page's address links to. A reload doesn't do so again. */
  #followAddress(): void {
    const form = new URLSearchParams(globalThis.location?.search).getAll("form");
    if (!this.browser.loadSearchFilter({ form }, true)) return;
    // When a new user signs in, a new portal starts, and needs the address still.
    when(
      () => Boolean(this.inherited("userIsLoggedIn")) && !this.inherited("userUpdates"),
      () => history.replaceState(history.state, "", location.origin),
      { signal: this.ended },
    );
  }

  #followTabs(): void {
    const options = { signal: this.ended };
    reaction(
      () => this.#isOnHiddenTab,
      (isHidden) => {
        this.#fallback.cancel();
        if (isHidden) this.#fallback.start(() => void this.switchTab(PORTAL_TAB), FALLBACK_DELAY);
      },
      options,
    );
    reaction(
      () => this.model.activeTab === PORTAL_TAB,
      (isShown) => void (isShown && this.browser.refreshMainGrid()),
      { ...options, fireImmediately: true },
    );
    this.whenEnded(() => this.#fallback.cancel());
    this.setInherited("mayLeavePortal", this.model.mayLeaveTab);
  }

  /** When a session runs out, what its user has typed stays in view. */
  #onLogout(): void {
    runInAction(() => {
      if (Account.getUser()?.hasLeft || !this.#holdsWork) this.model.tabs.id = PORTAL_TAB;
      this.model.editMode = false;
    });
    this.browser.forgetUser();
  }
}
