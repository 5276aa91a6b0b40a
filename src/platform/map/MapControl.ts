// What Vexo uses of the map service's web control, under the service's own names.

export interface Location {
  latitude: number;
  longitude: number;
}

interface Point {
  x: number;
  y: number;
}

/** A part of the world. Only the control looks into it. */
type LocationRect = object;

export interface PinOptions {
  /** An SVG picture, in which the control puts the pin's text in place of "{text}". */
  icon: string;
  /** The point of the picture that stands on the location. */
  anchor: Point;
  text: string;
}

export interface Pin {
  /** Whatever its maker wants to find at it again. */
  metadata?: unknown;
  getLocation(): Location;
  setOptions(options: Partial<PinOptions>): void;
}

/** Stands for several pins that lie close together. */
export interface Cluster extends Pin {
  containedPushpins: Pin[];
}

export interface ClusterOptions {
  /** Dresses each cluster before it is drawn. */
  clusteredPinCallback(cluster: Cluster): void;
  /** In pixels. */
  gridSize: number;
  clusteringEnabled: boolean;
}

export interface ClusterLayer {
  getOptions(): ClusterOptions;
  setOptions(options: Partial<ClusterOptions>): void;
  setPushpins(pins: Pin[]): void;
  /** The clusters and the single pins that are drawn. */
  getPrimitives(): (Pin | Cluster)[];
  clear(): void;
}

export type MapViewOptions = { bounds: LocationRect; padding?: number } | { center: Location; zoom: number };

export interface WorldMap {
  readonly layers: { insert(layer: ClusterLayer): void; clear(): void };
  getZoom(): number;
  setView(view: MapViewOptions): void;
  dispose(): void;
}

export type PinEventName = "mouseover" | "mouseout" | "click" | "dblclick";

export interface MapEvent<Target> {
  target: Target;
}

export interface MapControl {
  Map: new (element: HTMLElement, options: { credentials?: string }) => WorldMap;
  Location: new (latitude: number, longitude: number) => Location;
  LocationRect: { fromLocations(locations: Location[]): LocationRect };
  Point: new (x: number, y: number) => Point;
  Pushpin: new (location: Location, options: PinOptions) => Pin;
  /** Comes with the module "Microsoft.Maps.Clustering". */
  ClusterLayer: new (
    pins: Pin[],
    options: ClusterOptions,
  ) => ClusterLayer;
  Events: {
    addHandler<Target extends Pin | WorldMap>(
      target: Target,
      name: Target extends Pin ? PinEventName : "viewchangeend",
      handler: (event: MapEvent<Target>) => void,
    ): void;
  };
  loadModule(name: string, loaded: () => void): void;
}

declare global {
  /** Set by the control's script. */
  var Microsoft: { Maps?: MapControl } | undefined;
}
