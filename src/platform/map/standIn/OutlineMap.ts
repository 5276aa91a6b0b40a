import { LatLngBounds, Map as Leaflet } from "leaflet";
import leafletStyles from "leaflet/dist/leaflet.css?inline";
import type { ClusterLayer, MapViewOptions, WorldMap } from "../MapControl";
import { drawCountries } from "./drawCountries";
import { Notifier } from "./Notifier";
import ownStyles from "./outlineMap.css?inline";
import { PinLayer } from "./PinLayer";

/** Outlines show nothing worth seeing from nearer. */
const MAX_ZOOM = 9;
/** What a view of bounds leaves free at least, in pixels: a pin at their edge is seen whole. */
const MARGIN = 50;

export class OutlineMap extends Notifier implements WorldMap {
  readonly #map: Leaflet;
  readonly #layers = new Set<PinLayer>();
  readonly #size: ResizeObserver;
  readonly #disposal = new AbortController();

  readonly layers = {
    insert: (layer: ClusterLayer) => {
      if (!(layer instanceof PinLayer)) return;
      this.#layers.add(layer);
      layer.addTo(this.#map);
    },
    clear: () => {
      for (const layer of this.#layers) layer.remove();
      this.#layers.clear();
    },
  };

  constructor(element: HTMLElement) {
    super();
    element.append(
      Object.assign(document.createElement("style"), { textContent: leafletStyles + ownStyles }),
    );
    element.classList.add("outline-map");
    this.#map = new Leaflet(element, {
      center: [25, 10],
      zoom: 1,
      maxZoom: MAX_ZOOM,
      attributionControl: false,
      trackResize: false,
      zoomAnimation: false, // one that is under way would swallow the next view, and outlive the map
    });
    void drawCountries(this.#map, this.#disposal.signal);
    this.#map.on("moveend", () => {
      this.notify("viewchangeend");
      for (const layer of this.#layers) layer.draw();
    });
    this.#size = new ResizeObserver(() => this.#map.invalidateSize());
    this.#size.observe(element);
  }

  getZoom(): number {
    return this.#map.getZoom();
  }

  setView(view: MapViewOptions): void {
    if ("center" in view) this.#map.setView([view.center.latitude, view.center.longitude], view.zoom);
    else if (view.bounds instanceof LatLngBounds) {
      const { x, y } = this.#map.getSize();
      const padding = Math.min(view.padding ?? MARGIN, x / 4, y / 4);
      this.#map.fitBounds(view.bounds, { padding: [padding, padding], animate: false });
    }
  }

  dispose(): void {
    this.#disposal.abort();
    this.#size.disconnect();
    this.layers.clear();
    // The library may have a redraw waiting for the next frame, which fails on a removed map.
    requestAnimationFrame(() => this.#map.remove());
  }
}
