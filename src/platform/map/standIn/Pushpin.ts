import { type Icon, icon, type LayerGroup, type Marker, marker } from "leaflet";
import type { Cluster, Location, Pin, PinOptions } from "../MapControl";
import { Notifier } from "./Notifier";

/** A pin has an element only while it is drawn. */
export class Pushpin extends Notifier implements Pin {
  metadata?: unknown;
  /** Where the pin is in view, drawn or hidden under another one. */
  #group: LayerGroup | undefined;
  #marker: Marker | undefined;

  constructor(
    private readonly location: Location,
    private options: PinOptions,
  ) {
    super();
  }

  getLocation(): Location {
    return this.location;
  }

  /** A hidden pin comes to light when its look changes. */
  setOptions(options: Partial<PinOptions>): void {
    this.options = { ...this.options, ...options };
    if (this.#marker) this.#marker.setIcon(this.#icon).setZIndexOffset(this.#height);
    else this.#draw();
  }

  /** The size of its picture. Larger ones lie on top. */
  get size(): [width: number, height: number] {
    const [, width, height] = /width="([\d.]+)" height="([\d.]+)"/.exec(this.options.icon) ?? [];
    return [Number(width ?? 0), Number(height ?? 0)];
  }

  enterView(group: LayerGroup, isHidden: boolean): void {
    this.#group = group;
    if (!isHidden && !this.#marker) this.#draw();
  }

  leaveView(): void {
    if (this.#marker) this.#group?.removeLayer(this.#marker);
    this.#marker = undefined;
    this.#group = undefined;
  }

  #draw(): void {
    if (!this.#group) return;
    const { latitude, longitude } = this.location;
    const settings = { icon: this.#icon, alt: this.options.text || "Pin", zIndexOffset: this.#height };
    this.#marker = marker([latitude, longitude], settings)
      .on("mouseover mouseout click dblclick", ({ type }) => this.notify(type))
      .on("keypress", ({ originalEvent }) => originalEvent.key === "Enter" && this.notify("click"))
      .addTo(this.#group);
  }

  get #height(): number {
    return Math.round(this.size[1] * 100);
  }

  get #icon(): Icon {
    const { icon: picture, anchor, text } = this.options;
    return icon({
      iconUrl: `data:image/svg+xml,${encodeURIComponent(picture.replace("{text}", text))}`,
      iconSize: this.size,
      iconAnchor: [anchor.x, anchor.y],
    });
  }
}

/** Stands in the middle of its pins, with their number as its text. */
export class ClusterPushpin extends Pushpin implements Cluster {
  constructor(readonly containedPushpins: Pin[]) {
    const { length } = containedPushpins;
    const mean = (part: keyof Location) =>
      containedPushpins.reduce((sum, pin) => sum + pin.getLocation()[part], 0) / length;
    super(
      { latitude: mean("latitude"), longitude: mean("longitude") },
      { icon: "", anchor: { x: 0, y: 0 }, text: String(length) },
    );
  }
}
