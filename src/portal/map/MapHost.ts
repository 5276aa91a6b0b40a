import { Delay } from "../../base/dates/Delay";
import { reportFailure } from "../../base/events/reportFailure";
import { Config } from "../../core/settings/Config";
import { deployment } from "../../core/settings/deployment";
import { Languages } from "../../data/languages/Languages";
import { loadMapControl, loadMapModules } from "../../platform/map/loadMapControl";
import type { MapControl, WorldMap } from "../../platform/map/MapControl";
import type { LoadMask } from "../../ui/windows/LoadMask";

export interface ReadyMap {
  control: MapControl;
  map: WorldMap;
}

export interface MapHostSettings {
  element: HTMLElement;
  licenseKey: string;
  mask: LoadMask;
  getUrlResolver(): UrlResolver;
  until: AbortSignal;
}

interface MapWishes {
  /** Options of the map control. */
  mapOptions: object;
  onLoad(success: boolean): void;
  /** The map is there, and no task has run yet. */
  onCreate(ready: ReadyMap): void;
}

const modules = ["Microsoft.Maps.SpatialMath", "Microsoft.Maps.Clustering"];
/** Requests within so many milliseconds of each other are served together. */
const START_DELAY = 300;

/** Brings up one map in an element: script, modules, map. Whoever needs it waits in a queue. */
export class MapHost {
  readonly #tasks: ((ready: ReadyMap) => unknown)[] = [];
  #ready: ReadyMap | undefined;
  #isRequested = false;
  readonly #serving = new Delay();

  constructor(
    private readonly settings: MapHostSettings,
    private readonly wishes: MapWishes,
  ) {
    settings.until.addEventListener("abort", () => this.#end());
  }

  /** Runs a task once, when the map is ready, and the next when it has ended. After a failed start it waits for the next request. */
  ensureMap(task: (ready: ReadyMap) => unknown): void {
    if (this.settings.until.aborted) return;
    this.#tasks.push(task);
    this.#serving.start(() => this.#serve().catch(reportFailure), START_DELAY);
  }

  async #serve(): Promise<void> {
    if (!this.#ready && !this.#isRequested) await this.#create();
    const ready = this.#ready;
    if (ready) for (const task of this.#tasks.splice(0)) await task(ready);
  }

  async #create(): Promise<void> {
    const { element, licenseKey, until } = this.settings;
    this.#setRequested(true);
    const control = await this.#loadControl().catch(() => undefined); // `onLoad` reports the failure
    if (until.aborted) return;
    this.#setRequested(false);
    this.wishes.onLoad(Boolean(control));
    if (!control) return;
    const map = new control.Map(element, { ...this.wishes.mapOptions, credentials: licenseKey });
    this.#ready = { control, map };
    this.wishes.onCreate(this.#ready);
  }

  async #loadControl(): Promise<MapControl> {
    const control = await loadMapControl((callback) => this.settings.getUrlResolver().resolve(callback));
    await loadMapModules(control, modules);
    return control;
  }

  #setRequested(isRequested: boolean): void {
    if (isRequested) this.settings.mask.add("Loading...");
    else if (this.#isRequested) this.settings.mask.remove();
    this.#isRequested = isRequested;
  }

  #end(): void {
    this.#serving.cancel();
    this.#tasks.length = 0;
    this.#setRequested(false);
    this.#ready?.map.dispose();
    this.#ready = undefined;
  }
}

/** Where the map control's script is, for a language and a country. */
export class UrlResolver {
  constructor(
    /** A language's code; the application's when not given. */
    readonly language?: string,
    /** A country's name, in capitals. */
    readonly country?: string,
  ) {}

  resolve(callback: string): string {
    const host = this.country === "CHINA" ? deployment.chinaMapHost : deployment.mapHost;
    const language = Languages.find(this.language ?? Config.locale ?? undefined);
    const query = new URLSearchParams({ callback, setMkt: "en-US" });
    if (language?.code) query.set("setLang", language.code);
    if (language?.region) query.set("UR", language.region);
    return `${host}/api/maps/mapcontrol?${query}`;
  }
}
