import { computed, observable, observableRef } from "mobx";
import { html } from "../../base/text/html";
import { accentNames } from "../../ui/theme/accentColors";
import { UI } from "../../ui/UI";
import { app } from "../app";
import type { AppService, EmbeddedComponent, EmbeddedExports, EmbeddedLayer } from "./EmbeddedLayer";

/** Loads the embedded page layer and hands out what it offers. */
export class EmbeddedLayerLoader {
  @observableRef private accessor accents: Record<string, { main: string }> = {};
  @observable accessor isLoaded = false;
  /** The layer couldn't be loaded: there is no task management. */
  @observable accessor isMissing = false;
  #settle: ((layer: Promise<EmbeddedLayer>) => void) | undefined;
  readonly #layer = new Promise<EmbeddedLayer>((resolve) => {
    this.#settle = resolve;
  });

  /** Called once, at start. Whoever asks before the layer is there waits for it. */
  async load(loader: () => Promise<EmbeddedLayer>): Promise<void> {
    this.#settle?.(loader());
    try {
      await this.#layer;
    } catch (error) {
      this.isMissing = true;
      throw error;
    }
    this.isLoaded = true;
    await Promise.all([this.#listenToMessages(), this.#readAccentColors(), this.#applyTheme()]);
  }

  /** Fails when the layer couldn't be loaded. */
  async get<Name extends keyof EmbeddedExports>(name: Name): Promise<EmbeddedExports[Name]> {
    return (await this.#layer).get(name) as EmbeddedExports[Name];
  }

  async getComponent(name: string): Promise<EmbeddedComponent | undefined> {
    return (await this.#layer).get(name) as EmbeddedComponent | undefined;
  }

  getAppService(): Promise<AppService> {
    return this.get("app");
  }

  async resetStore(): Promise<void> {
    (await this.get("resetStore"))();
    app.fire("layerreset");
  }

  /** The theme's accent colours as six hexadecimal digits; none until the layer is there. */
  @computed get accentColorsValues(): readonly string[] {
    return accentNames.filter((name) => name in this.accents).map((name) => this.accents[name].main.slice(1));
  }

  async #listenToMessages(): Promise<void> {
    const { triggerGhostMessage } = await this.get("EventName");
    const show = (event: Event) => UI.ghostMsg(html`${(event as CustomEvent).detail.message}`);
    window.addEventListener(triggerGhostMessage, show, { capture: true });
  }

  async #readAccentColors(): Promise<void> {
    const getTheme = await this.get("getTheme");
    this.accents = getTheme().palette.accent;
  }

  async #applyTheme(): Promise<void> {
    (await this.get("applyThemeToPage"))();
  }
}

/** The way from the main layer to the embedded one. */
export const ZaduVoz = new EmbeddedLayerLoader();
