import type { Coordinates } from "../../base/numbers/coordinates";
import type { Cluster, MapControl, Pin, PinOptions } from "../../platform/map/MapControl";
import type { MapHostSettings, ReadyMap } from "./MapHost";
import { type ClusterState, MapView, type PinLook } from "./MapView";
import { type BadgeColors, badge, marker } from "./pinPictures";

/** A record with any number of places. */
export interface WithPoints {
  readonly location?: { coordinates?: unknown } | null;
}

const mapOptions = {
  disableStreetside: true,
  disableBirdseye: true,
  showLocateMeButton: false,
  enableCORS: false,
  enableClickableLogo: false,
  mapTypeId: "cg",
  supportedMapTypes: ["cg", "r"],
  allowHidingLabelsOfRoad: true,
  labelOverlay: 1,
  showTermsLink: false,
};

const RED = "rgba(231, 67, 61, 1)";
const DARK_RED = "rgba(149, 12, 18, 1)";
const looks: Record<PinLook | "partly", BadgeColors & { scale: number }> = {
  normal: { scale: 1, fill: RED, border: RED, font: "#fff" },
  hover: { scale: 1.2, fill: RED, border: "#fff", font: "#fff" },
  partly: { scale: 1.5, fill: RED, border: "#fff", font: "#fff" },
  selected: { scale: 1.5, fill: "rgba(234, 67, 53, 1)", border: "#fff", font: "#fff" },
};

// In pixels.
const PIN_SIZE = 35;
const BADGE_HEIGHT = 24;
const CLUSTER_PADDING = 100;
/** In degrees. A map of places that lie closer together still shows in which country they are. */
const SURROUNDINGS = 10;

const singlePins = { badges: eachLook((look) => badgeOf(1, look)), markers: eachLook(markerOf) };

/** A map of records that can have several points each. */
export class MultiPointsView<R extends WithPoints> extends MapView<R> {
  override clusterClickZoom = true;
  /** The map is fitted to its pins when new ones were made. */
  zoomOnAdd = true;
  protected override gridSize = 150;
  #pinsAsClusters = true;

  constructor(settings: MapHostSettings) {
    super(settings, mapOptions);
  }

  /** Single pins are drawn as badges of one, or else as markers. The map stays where the user has zoomed to. */
  setPinsAsClusters(asClusters: boolean): void {
    if (asClusters === this.#pinsAsClusters) return;
    this.#pinsAsClusters = asClusters;
    this.refresh({ fit: false });
  }

  /** Moves the map to the records. To a single point it comes no closer, unless it is to fit. */
  doEnsureVisible(records: readonly R[], { fit = false } = {}): void {
    this.host.ensureMap((ready) => {
      const pins = records.flatMap((record) => this.getNode(record));
      if (pins.length === 1 && !fit)
        ready.map.setView({ center: pins[0].getLocation(), zoom: ready.map.getZoom() });
      else zoomToPins(pins, ready);
    });
  }

  protected createPushPins({ location }: R, control: MapControl, options: PinOptions): Pin[] {
    const points = Array.isArray(location?.coordinates) ? location.coordinates.filter(isPlace) : [];
    return points.map(
      ([longitude, latitude]) => new control.Pushpin(new control.Location(latitude, longitude), options),
    );
  }

  protected pinOptions(look: PinLook): PinOptions {
    return singlePins[this.#pinsAsClusters ? "badges" : "markers"][look];
  }

  protected clusterOptions(count: number, state: ClusterState, isHovered: boolean): PinOptions {
    if (state === "none") return badgeOf(count, isHovered ? "hover" : "normal");
    return badgeOf(count, state === "all" ? "selected" : "partly");
  }

  protected fitTo(pins: Pin[], ready: ReadyMap): void {
    if (this.zoomOnAdd) zoomToPins(pins, ready, { around: SURROUNDINGS });
  }

  protected pinClicked(record: R): void {
    if (this.deselectOnClick) this.selection.deselect(this.selection.records, { silent: true });
    this.events.fire("itemclick", record);
  }

  protected clusterClicked(cluster: Cluster, ready: ReadyMap): void {
    if (this.clusterClickZoom || this.isZoomOnly(cluster))
      zoomToPins(cluster.containedPushpins, ready, { padding: CLUSTER_PADDING });
    else this.#toggle(this.recordsOf(cluster));
  }

  #toggle(records: R[]): void {
    const { selection } = this;
    if (records.some((record) => selection.isSelected(record))) selection.deselect(records);
    else selection.select(records, { keepExisting: !this.deselectOnClick });
    this.events.fire("itemclick", records);
  }
}

interface Room {
  /** In pixels. */
  padding?: number;
  /** In degrees, from the first pin on. */
  around?: number;
}

function zoomToPins(pins: Pin[], { control, map }: ReadyMap, { padding, around = 0 }: Room = {}): void {
  if (!pins.length) return;
  const places = pins.map((pin) => pin.getLocation());
  const [{ latitude, longitude }] = places;
  const corners = [-around, around].map((by) => new control.Location(latitude + by, longitude + by));
  map.setView({ bounds: control.LocationRect.fromLocations([...places, ...corners]), padding });
}

/** Positions can be typed into documents: not every pair lies on the earth. */
function isPlace(pair: unknown): pair is Coordinates {
  return (
    Array.isArray(pair) &&
    [180, 90].every((most, at) => typeof pair[at] === "number" && Math.abs(pair[at]) <= most)
  );
}

function badgeOf(count: number, look: keyof typeof looks): PinOptions {
  const { scale } = looks[look];
  const width = Math.log10(count) * 5 + (BADGE_HEIGHT * 4) / 3;
  return badge(count, width * scale, BADGE_HEIGHT * scale, looks[look]);
}

function markerOf(look: PinLook): PinOptions {
  return marker(PIN_SIZE * looks[look].scale, RED, DARK_RED);
}

function eachLook(draw: (look: PinLook) => PinOptions): Record<PinLook, PinOptions> {
  return { normal: draw("normal"), hover: draw("hover"), selected: draw("selected") };
}
