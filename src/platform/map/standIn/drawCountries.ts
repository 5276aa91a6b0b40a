import type { FeatureCollection, MultiPolygon, Polygon, Position } from "geojson";
import {
  CRS,
  canvas,
  divIcon,
  type LatLngTuple,
  type Map as Leaflet,
  latLngBounds,
  layerGroup,
  marker,
  PolyUtil,
  polygon,
} from "leaflet";
import { feature } from "topojson-client";
import atlas from "world-atlas/countries-50m.json?raw";

const land = { color: "#b5b9ad", weight: 0.8, fillColor: "#f4f2e9", fillOpacity: 1, interactive: false };
/** A country is named where it has so many pixels for each letter. */
const LETTER_WIDTH = 9;

/** Draws the land with its borders, and the names of the countries that have room for theirs. */
export function drawCountries(map: Leaflet): void {
  const renderer = canvas({ padding: 0.5 });
  const names = layerGroup().addTo(map);
  const pane = "overlayPane"; // under the pins
  const labels = countries.map(({ name, parts }) => {
    polygon(parts, { ...land, renderer }).addTo(map);
    const [mainland] = parts.reduce((longest, part) => (part[0].length > longest[0].length ? part : longest));
    const html = Object.assign(document.createElement("span"), { textContent: name });
    const icon = divIcon({ html, className: "country-name", iconSize: [0, 0] });
    const label = marker(PolyUtil.polygonCenter(mainland, CRS.EPSG3857), {
      icon,
      pane,
      interactive: false,
      keyboard: false,
      zIndexOffset: 1000,
    });
    return { label, bounds: latLngBounds(mainland), needs: Math.max(name.length, 6) * LETTER_WIDTH };
  });
  const name = () => {
    for (const { label, bounds, needs } of labels) {
      const width = map.project(bounds.getNorthEast()).x - map.project(bounds.getSouthWest()).x;
      if (width >= needs) names.addLayer(label);
      else names.removeLayer(label);
    }
  };
  map.on("zoomend", name);
  name();
}

const countries = readCountries();

/** Each part of a country is a list of rings: its coast or border, then its holes. */
function readCountries(): { name: string; parts: LatLngTuple[][][] }[] {
  const topology = JSON.parse(atlas);
  const outlines: unknown = feature(topology, topology.objects.countries);
  return (outlines as FeatureCollection<Polygon | MultiPolygon>).features
    .filter(({ properties }) => properties?.name !== "Antarctica") // it has no end in this projection
    .map(({ properties, geometry }) => {
      const parts = geometry.type === "Polygon" ? [geometry.coordinates] : geometry.coordinates;
      return { name: String(properties?.name), parts: parts.map((rings) => rings.map(unbroken)) };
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
