import type { Feature, MultiPolygon, Polygon, Position } from "geojson";
import {
  type Bounds,
  bounds,
  type Coords,
  CRS,
  type DoneCallback,
  divIcon,
  GridLayer,
  type LatLng,
  type LatLngTuple,
  type Map as Leaflet,
  layerGroup,
  type Marker,
  marker,
  type PointTuple,
  PolyUtil,
  point,
} from "leaflet";
import { feature } from "topojson-client";
import atlas from "world-atlas/countries-50m.json?raw";
import { inPortions } from "../../inPortions";

const LAND = "#f4f2e9";
const BORDER = "#b5b9ad";
/** In pixels. */
const BORDER_WIDTH = 0.8;
/** The width of the world at zoom 0. */
const WORLD = 256;
/** A country is named where it has so many pixels for each letter. */
const LETTER_WIDTH = 9;

/** Its shape is in pixels of zoom 0. */
interface Country {
  shape: Path2D;
  extent: Bounds;
  /** Of its mainland. */
  center: LatLng;
  mainlandWidth: number;
  name: string;
}

/** Read once, for all maps. */
let reading: Promise<Country[]> | undefined;

/** Draws the land with its borders, and the names of the countries that have room for theirs. */
export async function drawCountries(map: Leaflet, until: AbortSignal): Promise<void> {
  reading ??= readCountries();
  const countries = await reading;
  if (until.aborted) return;
  new Land(countries).addTo(map);
  const names = layerGroup().addTo(map);
  const labels = new Map<Country, Marker>();
  const label = () => {
    const scale = 2 ** map.getZoom();
    for (const country of countries) {
      const hasRoom = country.mainlandWidth * scale >= Math.max(country.name.length, 6) * LETTER_WIDTH;
      const known = labels.get(country);
      if (!hasRoom) known?.remove();
      else if (known) names.addLayer(known);
      else labels.set(country, labelOf(country).addTo(names));
    }
  };
  map.on("zoomend", label);
  label();
}

/** Draws the map's tiles one by one, the middle first, so that the page responds in between. */
class Land extends GridLayer {
  constructor(private readonly countries: readonly Country[]) {
    super({ noWrap: true });
  }

  protected override createTile({ x, y, z }: Coords, done: DoneCallback): HTMLElement {
    const tile = document.createElement("canvas");
    setTimeout(() => {
      this.#draw(tile, x, y, 2 ** z);
      done(undefined, tile);
    });
    return tile;
  }

  #draw(tile: HTMLCanvasElement, x: number, y: number, scale: number): void {
    tile.width = WORLD * devicePixelRatio;
    tile.height = tile.width;
    const context = tile.getContext("2d");
    if (!context) return;
    Object.assign(context, { fillStyle: LAND, strokeStyle: BORDER, lineWidth: BORDER_WIDTH / scale });
    context.scale(scale * devicePixelRatio, scale * devicePixelRatio);
    const size = WORLD / scale;
    // What reaches beyond the date line is seen at the other end of the world, too.
    for (const left of [x * size, x * size + WORLD]) {
      const view = bounds([left, y * size], [left + size, (y + 1) * size]);
      context.save();
      context.translate(-left, -y * size);
      for (const { shape, extent } of this.countries) {
        if (!view.intersects(extent)) continue;
        context.fill(shape, "evenodd");
        context.stroke(shape);
      }
      context.restore();
    }
  }
}

async function readCountries(): Promise<Country[]> {
  const topology = JSON.parse(atlas);
  const countries: Country[] = [];
  const places: string[] = Object.keys(topology.objects.countries.geometries);
  await inPortions(places, (place) => {
    const read: unknown = feature(topology, topology.objects.countries.geometries[place]);
    const { properties, geometry } = read as Feature<Polygon | MultiPolygon>;
    const name = String(properties?.name);
    if (name !== "Antarctica") countries.push(countryOf(name, geometry)); // it has no end in this projection
  });
  return countries;
}

function countryOf(name: string, geometry: Polygon | MultiPolygon): Country {
  // Each part is a list of rings: its coast or border, then its holes.
  const parts = geometry.type === "Polygon" ? [geometry.coordinates] : geometry.coordinates;
  const [coast] = parts.reduce((longest, part) => (part[0].length > longest[0].length ? part : longest));
  const shape = new Path2D();
  const boxes = parts.flat().map((ring) => ({ ring, box: trace(shape, unbroken(ring)) }));
  const extent = bounds(boxes.flatMap(({ box }) => box.map(([x, y]) => point(x, y))));
  const [from, to] = boxes.find(({ ring }) => ring === coast)?.box ?? [];
  const mainlandWidth = from && to ? to[0] - from[0] : 0;
  const center = PolyUtil.polygonCenter(unbroken(coast), CRS.EPSG3857);
  return { name, shape, extent, center, mainlandWidth };
}

/** Adds a ring to a shape, and returns its upper left and lower right corners. */
function trace(shape: Path2D, ring: LatLngTuple[]): [PointTuple, PointTuple] {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const [latitude, longitude] of ring) {
    const x = ((longitude + 180) / 360) * WORLD;
    const y = ((1 - Math.asinh(Math.tan((latitude * Math.PI) / 180)) / Math.PI) / 2) * WORLD;
    if (left === Infinity) shape.moveTo(x, y);
    else shape.lineTo(x, y);
    left = Math.min(left, x);
    right = Math.max(right, x);
    top = Math.min(top, y);
    bottom = Math.max(bottom, y);
  }
  shape.closePath();
  return [
    [left, top],
    [right, bottom],
  ];
}

function labelOf({ name, center }: Country): Marker {
  const html = Object.assign(document.createElement("span"), { textContent: name });
  return marker(center, {
    icon: divIcon({ html, className: "country-name", iconSize: [0, 0] }),
    pane: "overlayPane", // under the pins
    interactive: false,
    keyboard: false,
    zIndexOffset: 1000,
  });
}

/** A ring that crosses the date line goes on beyond it, in place of jumping across the world. */
function unbroken(ring: Position[]): LatLngTuple[] {
  const crosses = ring.some(([longitude]) => longitude > 170) && ring.some(([longitude]) => longitude < -170);
  return ring.map(([longitude, latitude]) => [
    latitude,
    crosses && longitude < 0 ? longitude + 360 : longitude,
  ]);
}
