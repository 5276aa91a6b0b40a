import { Account } from "../../core/session/Account";
import type { FormIO } from "../../data/remoteForms/FormIO";
import { FormsRemote } from "../../data/remoteForms/FormsRemote";
import { Region } from "../../ui/layouts/Region";
import { UI } from "../../ui/UI";
import type { RemoteFormsController } from "./RemoteFormsController";

/** The browser as the map beside its list sees it. Everything is observable, and held by the lists alone. */
export class MapLink {
  readonly region = new Region({ size: 480, min: 240, stateId: "rf-map" });

  constructor(private readonly browser: RemoteFormsController) {}

  get licenseKey(): string | undefined {
    return this.browser.inherited("mapsLicense") ?? undefined;
  }

  get mapAvailable(): boolean {
    return Boolean(this.licenseKey) && !this.browser.inherited("isSmallScreen");
  }

  get isShown(): boolean {
    return this.mapAvailable && this.browser.model.mapVisible;
  }

  /** What the map shows: the related documents while they are open, else the listed ones. */
  get mapStore(): readonly FormIO[] {
    const { tree } = this.browser;
    return tree.isShown ? tree.list.grid.rows.records : FormsRemote.records;
  }

  /** Where some are ticked, the map shows those only. */
  get filter(): readonly FormIO[] {
    return this.browser.selected;
  }

  /** The highlighted row is the selected pin. */
  get highlightMap(): FormIO | undefined {
    return this.browser.current.highlight;
  }

  set highlightMap(form: FormIO | undefined) {
    this.browser.current.setHighlight(form);
  }

  async toggle(): Promise<void> {
    const { model } = this.browser;
    const mapVisible = !model.mapVisible;
    if (mapVisible) await Account.ensureLogin();
    model.set({ mapVisible });
  }

  onMapLoad(success: boolean): void {
    if (success) return;
    this.browser.model.set({ mapVisible: false });
    UI.ghostMsg("Can't load map.<br>Are you online?");
  }

  onPinClick(form: FormIO): void {
    this.highlightMap = form;
    this.browser.current.grid.reveal(form, "auto", true);
  }
}
