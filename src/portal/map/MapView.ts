import { compareStructural } from "mobx";
import { Emitter } from "../../base/events/Emitter";
import { inPortions } from "../../platform/inPortions";
import type {
  Cluster,
  ClusterLayer,
  MapControl,
  MapEvent,
  Pin,
  PinEventName,
  PinOptions,
} from "../../platform/map/MapControl";
import { DataMapModel, MapNav } from "./DataMapModel";
import type { MapEvents } from "./MapEvents";
import { MapHost, type MapHostSettings, type ReadyMap } from "./MapHost";

export type PinLook = "normal" | "hover" | "selected";
/** How many of a cluster's records are selected. */
export type ClusterState = "none" | "some" | "all";

/** A record whose `location` is replaced, never changed in place. */
export interface Located {
  readonly location?: unknown;
}

/** Shows records as pins in one layer, and keeps them in step with the records and the selection. */
export abstract class MapView<R extends Located> {
  readonly events: MapEvents<R> = new Emitter();
  readonly navigation: MapNav<R>;
  readonly selection: DataMapModel<R>;
  /** A click on a cluster zooms to it. Otherwise it selects, unless it holds `zoomClusterSize` pins or more. */
  clusterClickZoom = false;
  zoomClusterSize = 30;
  /** A click clears the selection first. */
  deselectOnClick = true;
  /** In pixels. */
  protected gridSize = 60;
  protected readonly host: MapHost;

  #records: readonly R[] = [];
  /** Each record's pins, and the location that they were made of. */
  readonly #nodes = new Map<R, { location: unknown; pins: Pin[] }>();
  readonly #clusterStates = new WeakMap<Cluster, ClusterState>();
  #layer: ClusterLayer | undefined;
  #clusteringEnabled = true;
  /** The rebuild that waits for the map. */
  #pending: { fit: boolean } | undefined;
  /** Ends the rebuild that is making its pins. */
  #making = new AbortController();

  constructor(settings: MapHostSettings, mapOptions: object = defaultMapOptions) {
    this.navigation = new MapNav(this.events, settings.until);
    this.selection = new DataMapModel(this.events, (records) => this.#redraw(records), settings.until);
    settings.until.addEventListener("abort", () => this.#making.abort());
    this.host = new MapHost(settings, {
      mapOptions,
      onLoad: (success) => this.events.fire("mapload", success),
      onCreate: (ready) => this.#followZoom(ready),
    });
  }

  /** Shows these records. Only the pins of those that have come, gone or moved are touched. */
  setRecords(records: readonly R[]): void {
    this.#records = records;
    if (this.#pending || !records.some((record) => this.#nodes.has(record))) this.refresh();
    else this.host.ensureMap((ready) => this.#pending || this.#update(ready));
  }

  /** Makes all pins anew when the map is ready, once for all requests until then. */
  refresh({ fit = true } = {}): void {
    if (!this.events.fire("beforerefresh")) return;
    this.#pending = { fit: fit || Boolean(this.#pending?.fit) };
    this.#making.abort(); // what it would show is outdated
    this.host.ensureMap((ready) => this.#rebuild(ready));
  }

  setClusteringEnabled(clusteringEnabled: boolean): void {
    this.#clusteringEnabled = clusteringEnabled;
    if (this.#layer?.getOptions().clusteringEnabled !== clusteringEnabled)
      this.#layer?.setOptions({ clusteringEnabled });
  }

  /** A record's pins. */
  getNode(record: R): Pin[] {
    return this.#nodes.get(record)?.pins ?? [];
  }

  protected abstract createPushPins(record: R, control: MapControl, options: PinOptions): Pin[];
  protected abstract pinOptions(look: PinLook): PinOptions;
  protected abstract clusterOptions(count: number, state: ClusterState, isHovered: boolean): PinOptions;
  /** Pins were made, and the map may be fitted to all that it has. */
  protected abstract fitTo(pins: Pin[], ready: ReadyMap): void;
  protected abstract pinClicked(record: R): void;
  protected abstract clusterClicked(cluster: Cluster, ready: ReadyMap): void;

  protected recordOf(pin: Pin): R {
    return pin.metadata as R;
  }

  protected recordsOf({ containedPushpins }: Cluster): R[] {
    return [...new Set(containedPushpins.map((pin) => this.recordOf(pin)))];
  }

  /** Among clusters that select, one that is too large for it. */
  protected isZoomOnly({ containedPushpins }: Cluster): boolean {
    return !this.clusterClickZoom && containedPushpins.length >= this.zoomClusterSize;
  }

  #followZoom({ control, map }: ReadyMap): void {
    let seen: number | undefined;
    control.Events.addHandler(map, "viewchangeend", () => {
      if (map.getZoom() === seen) return;
      seen = map.getZoom();
      this.events.fire("zoomchange", seen);
    });
  }

  async #rebuild(ready: ReadyMap): Promise<void> {
    if (!this.#pending) return;
    this.#making = new AbortController();
    const { signal } = this.#making;
    const isFirst = !this.#layer;
    this.#layer?.clear();
    ready.map.layers.clear();
    this.#nodes.clear();
    await inPortions(this.#records, (record) => this.#addPins(record, ready.control), signal);
    if (signal.aborted) return;
    const { fit } = this.#pending;
    this.#pending = undefined;
    const pins = this.#allPins;
    this.#layer = undefined;
    if (fit) this.fitTo(pins, ready); // first, so that the pins are grouped for one zoom level only
    this.#layer = new ready.control.ClusterLayer(pins, {
      clusteredPinCallback: (cluster) => this.#dress(cluster, ready),
      gridSize: this.gridSize,
      clusteringEnabled: this.#clusteringEnabled,
    });
    ready.map.layers.insert(this.#layer);
    this.events.fire("refresh");
    if (isFirst) this.events.fire("viewready");
  }

  #update(ready: ReadyMap): void {
    const kept = new Set(this.#records);
    const gone = [...this.#nodes.keys()].filter((record) => !kept.has(record));
    const added = this.#records.filter((record) => !this.#nodes.has(record));
    const renewed = this.#records.filter((record) => !this.#isCurrent(record));
    if (!gone.length && !renewed.length) return;
    for (const record of gone) this.#nodes.delete(record);
    for (const record of renewed) this.#addPins(record, ready.control);
    const pins = this.#allPins;
    this.#layer?.setPushpins(pins);
    if (renewed.some((record) => this.getNode(record).length)) this.fitTo(pins, ready);
    if (gone.length) this.events.fire("itemremove", gone);
    if (added.length) this.events.fire("itemadd", added);
  }

  #isCurrent(record: R): boolean {
    const node = this.#nodes.get(record);
    return node !== undefined && compareStructural(node.location, record.location);
  }

  get #allPins(): Pin[] {
    return [...this.#nodes.values()].flatMap(({ pins }) => pins);
  }

  #addPins(record: R, control: MapControl): void {
    const pins = this.createPushPins(record, control, this.#optionsOf(record));
    this.#nodes.set(record, { location: record.location, pins });
    for (const pin of pins) {
      pin.metadata = record;
      for (const [name, handler] of this.#pinHandlers) control.Events.addHandler(pin, name, handler);
    }
  }

  /** One set of handlers serves all pins. */
  readonly #pinHandlers: [PinEventName, (event: MapEvent<Pin>) => void][] = [
    ["mouseover", ({ target }) => target.setOptions(this.#optionsOf(this.recordOf(target), "hover"))],
    ["mouseout", ({ target }) => target.setOptions(this.#optionsOf(this.recordOf(target)))],
    ["click", ({ target }) => this.pinClicked(this.recordOf(target))],
    ["dblclick", ({ target }) => this.events.fire("itemdblclick", [this.recordOf(target)])],
  ];

  #optionsOf(record: R, unselected: PinLook = "normal"): PinOptions {
    return this.pinOptions(this.selection.isSelected(record) ? "selected" : unselected);
  }

  #dress(cluster: Cluster, ready: ReadyMap): void {
    const { Events } = ready.control;
    this.#drawCluster(cluster);
    Events.addHandler(cluster, "mouseover", () => this.#drawCluster(cluster, !this.isZoomOnly(cluster)));
    Events.addHandler(cluster, "mouseout", () => this.#drawCluster(cluster));
    Events.addHandler(cluster, "click", () => this.clusterClicked(cluster, ready));
    Events.addHandler(cluster, "dblclick", () => this.events.fire("itemdblclick", this.recordsOf(cluster)));
  }

  #drawCluster(cluster: Cluster, isHovered = false): void {
    const state = this.#stateOf(cluster);
    this.#clusterStates.set(cluster, state);
    cluster.setOptions(this.clusterOptions(cluster.containedPushpins.length, state, isHovered));
  }

  #stateOf(cluster: Cluster): ClusterState {
    const pins = cluster.containedPushpins;
    // From the selection's side: it holds a few records, a cluster thousands.
    const selected = this.selection.records
      .flatMap((record) => this.getNode(record))
      .filter((pin) => pins.includes(pin));
    if (this.isZoomOnly(cluster) || !selected.length) return "none";
    return selected.length === pins.length ? "all" : "some";
  }

  /** Draws the records' pins again, and the clusters whose state has changed with them. */
  #redraw(records: R[]): void {
    for (const record of records)
      for (const pin of this.getNode(record)) pin.setOptions(this.#optionsOf(record));
    for (const drawn of this.#layer?.getPrimitives() ?? [])
      if ("containedPushpins" in drawn && this.#clusterStates.get(drawn) !== this.#stateOf(drawn))
        this.#drawCluster(drawn);
  }
}

const defaultMapOptions = { showLocateMeButton: false, enableCORS: true, enableClickableLogo: false };
