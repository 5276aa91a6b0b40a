import { latLngBounds, Point } from "leaflet";
import type { Location, MapControl } from "../MapControl";
import { Notifier } from "./Notifier";
import { OutlineMap } from "./OutlineMap";
import { PinLayer } from "./PinLayer";
import { Pushpin } from "./Pushpin";

/** A map control that needs no service: it draws the outlines of the countries. */
export const standInControl: MapControl = {
  Map: OutlineMap,
  Location: class {
    constructor(
      readonly latitude: number,
      readonly longitude: number,
    ) {}
  },
  LocationRect: {
    fromLocations: (locations: Location[]) =>
      latLngBounds(locations.map(({ latitude, longitude }) => [latitude, longitude])),
  },
  Point,
  Pushpin,
  ClusterLayer: PinLayer,
  Events: {
    addHandler(target, name, handler) {
      if (target instanceof Notifier) target.on(name, handler);
    },
  },
  // Clustering is built into `PinLayer`, so there is nothing to fetch: the callback runs before
  // this returns, whatever the name.
  loadModule: (_name, loaded) => loaded(),
};
