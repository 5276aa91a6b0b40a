import { action, computed, observable, observableRef } from "mobx";
import { loaded } from "../base/records/records";
import { pageSize } from "../ui/pageSize";
import { ZaduVoz } from "./embedding/ZaduVoz";
import { Account } from "./session/Account";
import { CurrentUser } from "./session/CurrentUser";

declare module "../ui/screens/ViewController" {
  interface Inherited extends ViewportModel {}
}

const listEditors = ["Admin", "TemplateDesign", "ListAdmin"];

/** State of the whole application: `inherited(name)` ends here. */
export class ViewportModel {
  @observable accessor isOnline = false;
  @observable accessor userIsLoggedIn = false;
  /** Sign-ins and sign-outs that are still being taken over: what is loaded meanwhile may be forgotten again. */
  @observable accessor userUpdates = 0;
  /** The user that the device remembers; without a user id when there is none. */
  @observableRef accessor currentUser = Account.getUser() ?? new CurrentUser();

  /** What the user's company has ordered; nothing while signed out. */
  @observableRef accessor features: Readonly<Record<string, boolean>> = {};
  @observable accessor mapsLicense: string | null = null;

  @observable accessor isMobileDevice = false;
  @observable accessor isSmallScreen = pageSize.isSmall;

  /** Whether the portal may go. It asks the user while one of its tabs holds unsaved edits. */
  mayLeavePortal = async (): Promise<boolean> => true;

  @observable accessor isActiveVideoCall = false;
  @observable accessor chatIsOpen = false;
  @observable accessor didJoinUserHubGroups: boolean | null = false;
  @observable accessor chatAvailable: boolean | null = null;
  @observable accessor videoCallAvailable: boolean | null = null;
  @observable accessor unreadMessages: boolean | null = false;

  @computed get enableChat(): boolean {
    return Boolean(this.features.chat);
  }

  @computed get enableVideoCall(): boolean {
    return Boolean(this.features.videoCall);
  }

  @computed get enableTaskManagement(): boolean {
    return Boolean(this.features.taskManagement) && !ZaduVoz.isMissing;
  }

  @computed get enableEmbeddedBi(): boolean {
    return Boolean(this.features.insights);
  }

  @computed get enableDataViews(): boolean {
    return Boolean(this.features.dataViews);
  }

  @computed get enableExcelTemplates(): boolean {
    return Boolean(this.features.excelTemplates);
  }

  @computed get enableKryl(): boolean {
    return Boolean(this.features.kryl);
  }

  @computed get enableTemplates(): boolean {
    return Boolean(this.features.templates);
  }

  @computed get enableWatchlist(): boolean {
    return Boolean(this.features.watchlist);
  }

  @computed get userCanEditLists(): boolean {
    return this.userIsLoggedIn && this.currentUser.roles.some((role) => listEditors.includes(role));
  }

  @computed get chatIconCls(): string {
    return this.chatAvailable && this.unreadMessages ? "portal-chat-tool__unread" : "";
  }

  /** Takes the user over as the device holds it now. */
  @action
  reloadUser(): void {
    this.currentUser = Account.getUser() ?? new CurrentUser();
  }

  /**
   * Another tab has renamed the user or the company. What else it has changed waits for the next start: somebody may
   * be typing numbers here, which are read with the separators that were there when they were written.
   */
  @action
  takeNames({ name, photoUrl, tenantName, partnerName }: CurrentUser): void {
    const names = { name, photoUrl, tenantName, partnerName };
    this.currentUser = loaded(CurrentUser, { ...this.currentUser.toStored(), ...names });
  }

  /** Lets every screen know what the user may do, in one step. */
  @action
  applyUser(signedIn: boolean): void {
    this.isOnline = navigator.onLine;
    this.userIsLoggedIn = signedIn;
    this.features = signedIn ? this.currentUser.features : {};
    this.mapsLicense = this.currentUser.mapsLicense ?? null;
  }
}
