/*
 * Decides which pins and clusters a Leaflet map shows. A draw groups the pins by their distance in
 * pixels, picks the groups near the view, and in each overlapping pile holds back all but the
 * largest picture. The grouping is kept until the zoom level, the pins or the options change.
 * Until `addTo` has given the layer a map, drawing does nothing.
 */
import { LayerGroup, type Map as Leaflet, type Point } from "leaflet";
import type { ClusterLayer, ClusterOptions, Pin } from "../MapControl";
import { ClusterPushpin, Pushpin } from "./Pushpin";

/** Pins that are closer than so many pixels hide each other. */
const OVERLAP = 8;

/** Groups the pins for the zoom level, and draws those that are near the view. */
export class PinLayer implements ClusterLayer {
  readonly #group = new LayerGroup();
  #map: Leaflet | undefined;
  #pins: Pushpin[] = [];
  #grouped: { zoom: number; primitives: Pushpin[] } | undefined;
  #inView = new Set<Pushpin>();

  constructor(
    pins: Pin[],
    private options: ClusterOptions,
  ) {
    this.setPushpins(pins);
  }

  getOptions(): ClusterOptions {
    return this.options;
  }

  setOptions(options: Partial<ClusterOptions>): void {
    this.options = { ...this.options, ...options };
    this.setPushpins(this.#pins);
  }

  setPushpins(pins: Pin[]): void {
    this.#pins = pins.filter((pin) => pin instanceof Pushpin);
    this.#grouped = undefined;
    this.draw();
  }

  getPrimitives(): Pin[] {
    // Empty until a draw on a map has grouped the current pins.
    return this.#grouped?.primitives ?? [];
  }

  clear(): void {
    this.setPushpins([]);
  }

  addTo(map: Leaflet): void {
    this.#map = map;
    this.#group.addTo(map);
    this.draw();
  }

  remove(): void {
    this.#show(new Set());
    this.#group.remove();
    this.#map = undefined;
  }

  draw(): void {
    const map = this.#map;
    if (!map) return;
    const zoom = map.getZoom();
    if (this.#grouped?.zoom !== zoom) this.#grouped = { zoom, primitives: this.#primitivesOn(map) };
    // Reaches 30% of the view's size beyond each edge, so that pins just outside are already there
    // when the map is dragged.
    const near = map.getBounds().pad(0.3);
    const shown = this.#grouped.primitives.filter((pin) => near.contains(placeOf(pin)));
    this.#show(new Set(shown));
    for (const pile of gather(shown, map, OVERLAP)) {
      const top = pile.reduce((largest, pin) => (pin.size[1] > largest.size[1] ? pin : largest));
      for (const pin of pile) pin.enterView(this.#group, pin !== top);
    }
  }

  #show(pins: Set<Pushpin>): void {
    // A single pin stays the same object after regrouping and keeps its marker, while clusters are
    // made anew, so the old ones leave here.
    for (const pin of this.#inView) if (!pins.has(pin)) pin.leaveView();
    this.#inView = pins;
  }

  #primitivesOn(map: Leaflet): Pushpin[] {
    const { clusteringEnabled, gridSize, clusteredPinCallback } = this.options;
    if (!clusteringEnabled) return this.#pins;
    return gather(this.#pins, map, gridSize / 2).map((pins) => {
      if (pins.length === 1) return pins[0];
      const cluster = new ClusterPushpin(pins);
      // The cluster isn't in view yet, so setting its options here creates no marker.
      clusteredPinCallback(cluster);
      return cluster;
    });
  }
}

/** Each pin joins a group whose first pin is within reach, in pixels, or begins one. */
function gather(pins: Pushpin[], map: Leaflet, reach: number): Pushpin[][] {
  const cells = new Map<number, { at: Point; pins: Pushpin[] }>();
  for (const pin of pins) {
    const at = map.project(placeOf(pin));
    // With a reach of 30, a pin at (95, 40) gets cell 3 * 65536 + 1 = 196609. A pin in an occupied
    // cell joins without a distance check; only groups in neighboring cells are measured.
    const cell = Math.floor(at.x / reach) * ROW + Math.floor(at.y / reach);
    const group =
      cells.get(cell) ??
      neighbors
        .map((step) => cells.get(cell + step))
        .find((other) => other && other.at.distanceTo(at) < reach);
    if (group) group.pins.push(pin);
    else cells.set(cell, { at, pins: [pin] });
  }
  return Array.from(cells.values(), (group) => group.pins);
}

/** More cells than the world is high, so that one number names a cell. */
const ROW = 2 ** 16;
/** The steps from a cell to those around it. */
const neighbors = [-1, 1, -ROW, ROW, -ROW - 1, -ROW + 1, ROW - 1, ROW + 1];

function placeOf(pin: Pin): [latitude: number, longitude: number] {
  const { latitude, longitude } = pin.getLocation();
  return [latitude, longitude];
}
