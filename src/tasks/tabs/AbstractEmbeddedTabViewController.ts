import { observable, reaction, runInAction } from "mobx";
import { app } from "../../core/app";
import { Account } from "../../core/session/Account";
import { ViewController } from "../../ui/screens";

/** A tab of the portal that shows an embedded page, which can hold the user there while it has unsaved edits. */
export abstract class AbstractEmbeddedTabViewController extends ViewController {
  /** The user has signed in, and the page is drawn. */
  @observable accessor hasPage = false;

  /** The tab's id in the portal. */
  protected abstract readonly alias: string;

  get isActive(): boolean {
    return this.inherited("activeTab") === this.alias;
  }

  /** Another user, or another company, gets a page of its own. The same one finds it again after signing in anew. */
  get pageKey(): string {
    const { tenantId, partnerId, userId } = this.inherited("currentUser") ?? {};
    return [tenantId, partnerId, userId].join();
  }

  /** Takes the page's question. The portal stays on this tab until it is answered with yes. */
  setBeforeTabChangeCallback = (callback: () => Promise<boolean>): void => {
    this.inherited("tabGuards")?.set(this.alias, callback);
  };

  /** To be called by the subclass, once its members exist. */
  protected followTabs(): void {
    const follow = (isActive: boolean) => (isActive ? void this.#activate() : this.deactivate());
    reaction(() => this.isActive, follow, { fireImmediately: true, signal: this.ended });
    this.whenEnded(() => this.inherited("tabGuards")?.delete(this.alias));
    app.on("login", () => void (this.isActive && !this.hasPage && this.#activate()), this.ended);
  }

  protected deactivate(): void {}

  protected setHasPage(hasPage: boolean): void {
    runInAction(() => {
      this.hasPage = hasPage;
    });
    if (!hasPage) this.inherited("tabGuards")?.delete(this.alias);
  }

  /**
   * A refused sign-in leaves the tab empty until it is activated again, or the user signs in. Without a line, the page
   * itself says what is missing.
   */
  async #activate(): Promise<void> {
    if (!Account.isLoggedIn()) await Account.ensureLogin().catch(() => undefined);
    if (Account.isLoggedIn() && this.isActive) this.setHasPage(true);
  }
}
