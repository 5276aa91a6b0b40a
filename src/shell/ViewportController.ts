import { action, autorun, observable, observableRef, reaction, runInAction, when } from "mobx";
import { separators } from "../base/numbers/numberFormat";
import { deviceOwner } from "../base/page/deviceOwner";
import { viewState } from "../base/page/viewState";
import { ensureStoresLoaded } from "../base/records/ensureStoresLoaded";
import { app } from "../core/app";
import { ZaduVoz } from "../core/embedding/ZaduVoz";
import { forgetOfflineAnswers } from "../core/requests/offlineAnswers";
import { Queue } from "../core/requests/Queue";
import { Account } from "../core/session/Account";
import type { CurrentUser } from "../core/session/CurrentUser";
import { isNewOwner, presentOwner } from "../core/session/presentOwner";
import { Config } from "../core/settings/Config";
import { Info } from "../core/settings/Info";
import { startParameter } from "../core/settings/startParameter";
import { ViewportModel } from "../core/ViewportModel";
import type { Form } from "../data/documents/Form";
import { Forms } from "../data/documents/Forms";
import { isShownElsewhere } from "../data/documents/followOtherTabs";
import { unstoredLayer } from "../data/documents/unstoredLayer";
import { FileService } from "../data/files/FileService";
import type { FormIO } from "../data/remoteForms/FormIO";
import { FormsRemote } from "../data/remoteForms/FormsRemote";
import { ResourceService } from "../data/resources/ResourceService";
import { notice } from "../ui/boxes/notice";
import { painted } from "../ui/painted";
import { ViewController } from "../ui/screens";
import type { Screens } from "../ui/screens/directory";
import { endAllScreens } from "../ui/screens/openWindows";
import type { FormSwitch } from "./FormSwitch";
import { openPlace } from "./openPlace";
import { recallOwnWork } from "./recallOwnWork";
import {
  clearIdbStores,
  getIdbStores,
  handDeviceOver,
  reloadGlobalStores,
  resetGlobalStores,
} from "./userStores";

/** The one screen that fills the page. */
type Content = { id: number } & {
  [A in keyof Screens]: { alias: A; inputs: Screens[A]["inputs"] };
}[keyof Screens];
let lastId = 0;

/** The parent of what the viewport shows for one user: ending it ends those screens, drawn or not. */
class Stage extends ViewController {}

/** Keeps what the whole application knows of its user, and shows the portal, one form or the designer. */
export class ViewportController extends ViewController {
  override readonly model = new ViewportModel();
  @observableRef accessor content: Content | undefined;
  /** What the device keeps couldn't be read. */
  @observable accessor hasFailed = false;
  @observableRef private accessor drawn: Content | undefined;
  /** Resolves when the first screen, or the failure, has been painted: what it can do without loads behind it. */
  readonly firstPaint = when(() => this.drawn !== undefined || this.hasFailed).then(painted);
  stage = new Stage(undefined, this);
  /** Somebody has signed in while Vexo was starting. */
  hasMissedLogin = false;
  #update = Promise.resolve();
  #isListening = false;
  #forms: FormSwitch | undefined;

  async init(): Promise<void> {
    if (!Info.compatible) return;
    autorun(() => writeNumbersFor(this.model.currentUser), { signal: this.ended });
    const stopWaiting = app.once("login", () => {
      this.hasMissedLogin = true;
    });
    try {
      await FileService.isReady(); // first: where nothing can be stored, it tells the user why
      await ensureStoresLoaded(...getIdbStores());
      await unstoredLayer.recover();
      await this.updateUserState(Account.isLoggedIn());
    } catch (error) {
      this.#fail();
      throw error;
    }
    stopWaiting();
    this.#listen();
    if (this.hasMissedLogin) await this.onLogin();
    reaction(
      () => this.model.isOnline,
      (isOnline) => void (isOnline && ResourceService.finishSync()),
      { fireImmediately: !this.hasMissedLogin, signal: this.ended },
    );
    try {
      // Who has followed a link wants to see what that names.
      const leftOpen = startParameter("form") ? undefined : await findLeftOpen();
      if (leftOpen) await this.#withForms((forms) => forms.reopen(leftOpen));
    } finally {
      if (!this.content) this.showPortal();
    }
  }

  async onLogin(): Promise<void> {
    await this.updateUserState(true);
    void ResourceService.sync();
    const { content } = this;
    await recallOwnWork(content?.alias === "vexo-formpanel" ? content.inputs.form : undefined);
  }

  async onLogout(): Promise<void> {
    await this.updateUserState(false);
    Account.promptLogin();
  }

  /** Takes the stored user over. One update follows the other, however quickly they are asked for. */
  @action
  updateUserState(signedIn: boolean): Promise<void> {
    this.model.userUpdates += 1;
    const hasLeft = this.model.userIsLoggedIn && Account.getUser()?.hasLeft;
    const startsAnew = this.#isListening && (hasLeft || isNewOwner());
    if (startsAnew) this.#endScreens();
    this.#update = this.#update
      .catch(() => undefined)
      .then(() => (startsAnew ? this.#startAnew(signedIn) : this.#updateUserState(signedIn)))
      .finally(action(() => this.model.userUpdates--));
    return this.#update;
  }

  @action
  show<A extends keyof Screens>(alias: A, inputs: Screens[A]["inputs"]): void {
    lastId += 1;
    this.content = { id: lastId, alias, inputs } as Content;
  }

  /** Takes the one screen away, for another to come. */
  @action
  clear(): void {
    this.content = undefined;
  }

  contentDrawn = action(() => {
    this.drawn = this.content;
  });

  /** Until the next screen is there, nothing else can be pressed, and what is typed waits for it. */
  get maskText(): string | undefined {
    const isAwaited = this.content !== this.drawn && !this.hasFailed;
    return this.mask.text ?? (isAwaited ? this.loadingText : undefined);
  }

  /** The screen can't be drawn: the portal comes in its place, or the failure when it is the portal itself. */
  contentFailed = (): void => {
    if (this.content?.alias === "portal") this.#fail();
    else void this.#withForms((forms) => forms.closeForm());
  };

  showPortal(inputs: Screens["portal"]["inputs"] = {}): void {
    this.setBrowserTitle();
    this.show("portal", inputs);
  }

  setBrowserTitle(title?: string): void {
    document.title = title ? `Vexo - ${title}` : "Vexo";
  }

  /** At once: nothing that the former user has begun may go on under the next one's session. */
  #endScreens(): void {
    deviceOwner.isLeaving = isNewOwner();
    endAllScreens();
    this.clear();
    notice.fade();
    Queue.cancel();
  }

  async #startAnew(signedIn: boolean): Promise<void> {
    try {
      this.stage.end(); // now, not when React takes them off the page: by then the device may be the next user's
      this.stage = new Stage(undefined, this);
      await this.#forms?.abandon();
      await this.#updateUserState(signedIn);
      viewState.clear();
    } finally {
      this.showPortal();
    }
  }

  async #updateUserState(signedIn: boolean): Promise<void> {
    const before = this.model.currentUser;
    await handDeviceOver(before.name);
    this.model.reloadUser();
    const user = this.model.currentUser;
    app.fire("userchange", signedIn, user);
    const hasChanged = !before.userId || !isSame(before, user);
    // Only at the start: later, a screen may be waiting with its template for the same user to sign in again.
    if (!before.userId && !this.#isListening) await clearIdbStores();
    if (hasChanged || user.hasLeft) await forgetOfflineAnswers();
    const forgets = hasChanged || !signedIn;
    if (forgets) resetGlobalStores({ isSameUser: !hasChanged && !user.hasLeft });
    const told = this.#tellLayer(forgets);
    if (ZaduVoz.isLoaded) await told; // at the start it comes later, and is told then
    runInAction(() => {
      Config.locale = user.locale ?? null;
      Config.saveToPhotoAlbum = user.saveToPhotoAlbum;
      this.model.applyUser(signedIn);
    });
    if (signedIn) reloadGlobalStores();
  }

  /** The embedded pages keep the user, and what they have loaded, themselves. */
  async #tellLayer(forgets: boolean): Promise<void> {
    if (forgets) await ZaduVoz.resetStore();
    const layer = await ZaduVoz.getAppService();
    layer.getCurrentUserService().setUser(this.model.currentUser.getData());
  }

  #listen(): void {
    this.#isListening = true;
    const options = { signal: this.ended };
    const followConnection = action(() => {
      this.model.isOnline = navigator.onLine;
    });
    window.addEventListener("online", followConnection, options);
    window.addEventListener("offline", followConnection, options);
    app.on("login", () => void this.onLogin(), this.ended);
    app.on("logout", () => void this.onLogout(), this.ended);
    app.on("userchangeelsewhere", (user) => this.model.takeNames(user), this.ended);
    app.on("usersettingschange", () => this.#takeSettings(), this.ended);
    const fetchMissing = (isLoaded: boolean, forms: readonly FormIO[]) => {
      if (isLoaded) void ResourceService.syncFor(forms);
    };
    FormsRemote.events.on("load", fetchMissing, this.ended);
    const use = (work: (forms: FormSwitch) => Promise<unknown>) => void this.#withForms(work);
    app.on("openform", (...given) => use((forms) => forms.openForm(...given)), this.ended);
    app.on("opensavedform", (...given) => use((forms) => forms.openSavedForm(...given)), this.ended);
    app.on("opendesigner", (template) => use((forms) => forms.openDesigner(template)), this.ended);
    app.on("closeform", (...given) => use((forms) => forms.closeForm(...given)), this.ended);
  }

  /** Not before the portal is back: what is typed into a document is read with the separators that it was begun with. */
  #takeSettings(): void {
    const take = () => void this.updateUserState(Account.isLoggedIn());
    when(() => this.content?.alias === "portal", take, { signal: this.ended });
  }

  /** Most of the application's code is there for forms: it loads with the first one that is opened. */
  async #withForms(use: (forms: FormSwitch) => Promise<unknown>): Promise<void> {
    const owner = presentOwner();
    await this.underMask(async () => {
      this.#forms ??= new (await import("./FormSwitch")).FormSwitch(this);
      if (owner === presentOwner()) await use(this.#forms);
    });
  }

  @action
  #fail(): void {
    this.hasFailed = true;
  }
}

/** The document that was open when the page was closed. One that another tab shows is looked after there. */
async function findLeftOpen(): Promise<Form | undefined> {
  const { id } = openPlace.load();
  const last = Forms.shown.filter((form) => form.id === id);
  for (const form of [...last, ...Forms.shown.filter(({ editCached }) => editCached)])
    if (!(await isShownElsewhere(form))) return form;
  return undefined;
}

function isSame(before: CurrentUser, now: CurrentUser): boolean {
  return (
    before.userId === now.userId && before.tenantId === now.tenantId && before.partnerId === now.partnerId
  );
}

function writeNumbersFor({ decimalSeparator, thousandSeparator }: CurrentUser): void {
  runInAction(() => {
    if (decimalSeparator) separators.decimal = decimalSeparator;
    if (thousandSeparator) separators.thousands = thousandSeparator;
  });
}
