import { observable, runInAction } from "mobx";
import { test } from "vitest";
import { ManualClock, setClock } from "../../src/base/dates/clock";
import { FormIO } from "../../src/data/remoteForms/FormIO";
import type { WorldMap } from "../../src/platform/map/MapControl";
import { standInControl } from "../../src/platform/map/standIn/standInControl";
import { badge, marker } from "../../src/portal/map/pinPictures";
import { type MapInputs, RemoteFormsMapController } from "../../src/portal/map/RemoteFormsMapController";
import { compare } from "../compare";

/** Spread over Europe. */
const points = Array.from({ length: 10_000 }, (_, index) => [
  10 + 20 * Math.sin(index),
  50 + 10 * Math.cos(index * 0.37),
]);
const colors = { fill: "red", border: "red", font: "white" };
const clock = new ManualClock();
const center = { latitude: 50, longitude: 10 };

test("10,000 documents on the map", async () => {
  setClock(clock); // the view's wait for further requests is no work
  const forms = points.map(
    (point, index) => new FormIO({ formId: String(index), location: { coordinates: [point] } }),
  );
  await compare("show", {
    "bare control": () => showBare().close(),
    portal: async () => (await showPortal(forms)).close(),
  });

  const bare = showBare();
  const portal = await showPortal(forms);
  // The large look of a pressed row, then the small one of a row let go. The small one is also
  // what the pins have at the start.
  const looks = [badge(1, 48, 36, colors), badge(1, 32, 24, colors)];
  await compare("press one row and let go, ten times", {
    "bare control": tenTimes((turn) => {
      // For each look, both the row's own pin and the first primitive of the layer are set.
      for (const look of looks)
        for (const pin of [bare.pins[turn], bare.layer.getPrimitives()[0]]) pin.setOptions(look);
    }),
    portal: tenTimes((turn) => {
      // The bare side sets two looks; here a document is highlighted and then none, and the
      // controller has to react to each change.
      for (const highlightMap of [forms[turn], undefined])
        runInAction(() => Object.assign(portal.inputs, { highlightMap }));
    }),
  });

  await compare("zoom across level 6 and back", {
    "bare control": () => {
      // At 7 the pins get the marker and clustering is off. At 6 they get the small badge and
      // clustering is on again, so each run ends as the next one expects.
      for (const zoom of [7, 6]) {
        const look = zoom > 6 ? marker(35, "red", "red") : looks[1];
        bare.map.setView({ center, zoom });
        for (const pin of bare.pins) pin.setOptions(look);
        bare.layer.setOptions({ clusteringEnabled: zoom <= 6 });
        layOut();
      }
    },
    portal: async () => {
      for (const zoom of [7, 6]) {
        // Must listen before the view moves and the clock advances, or a refresh sent in between
        // would be missed and the wait would never end.
        const shown = new Promise<void>((resolve) => portal.view?.events.once("refresh", () => resolve()));
        portal.map.setView({ center, zoom });
        await clock.advance(300);
        await shown;
        layOut();
      }
    },
  });
  bare.close();
  portal.close();
});

function showBare() {
  const { Location, LocationRect, Pushpin, ClusterLayer } = standInControl;
  const element = newBox();
  const map = new standInControl.Map(element, {});
  const look = badge(1, 32, 24, colors);
  // The points hold the longitude first, as the documents do, while `Location` takes the latitude
  // first.
  const pins = points.map(([longitude, latitude]) => new Pushpin(new Location(latitude, longitude), look));
  // Fits the view to all pins: longitudes from about -10 to 30 and latitudes from about 40 to 60.
  map.setView({ bounds: LocationRect.fromLocations(pins.map((pin) => pin.getLocation())) });
  const layer = new ClusterLayer(pins, {
    gridSize: 150,
    clusteringEnabled: true,
    clusteredPinCallback: (cluster) =>
      cluster.setOptions(badge(cluster.containedPushpins.length, 40, 24, colors)),
  });
  map.layers.insert(layer);
  layOut();
  return { map, layer, pins, close: () => [map.dispose(), element.remove()] };
}

async function showPortal(mapStore: FormIO[]) {
  const maps: WorldMap[] = [];
  // Notes each map that is created from the global, since the controller makes its map itself. The
  // field is set right after the parent's constructor, so `maps[0]` is the first one made in this
  // call.
  class NotedMap extends standInControl.Map {
    readonly noted = maps.push(this);
  }
  // Has to be in place before the panel is shown, which is when the map is needed.
  globalThis.Microsoft = { Maps: { ...standInControl, Map: NotedMap } };
  // Not deep: replacing a property such as `highlightMap` is noticed, but the 10,000 documents
  // aren't wrapped.
  const inputs = observable<MapInputs>(
    { licenseKey: "any", mapStore, filter: [], highlightMap: undefined, onMapLoad() {}, onPinClick() {} },
    {},
    { deep: false },
  );
  const element = newBox();
  const controller = new RemoteFormsMapController(inputs);
  const hide = controller.panel.show(element, "any");
  // Listens before the clock is advanced, so the event can't pass unheard.
  const ready = new Promise((resolve) => controller.panel.view?.events.on("viewready", () => resolve(true)));
  await clock.advance(300);
  await ready;
  layOut();
  return {
    map: maps[0],
    view: controller.panel.view,
    inputs,
    close: () => [hide(), controller.end(), element.remove()],
  };
}

function newBox(): HTMLElement {
  const box = document.body.appendChild(document.createElement("div"));
  box.style.cssText = "position: fixed; inset: 0; display: grid; width: 480px; height: 650px";
  return box;
}

/**
 * Lays out after each turn, or the browser could put off the layout of all ten until after the
 * measured time.
 */
function tenTimes(work: (turn: number) => void): () => void {
  return () => {
    for (let turn = 0; turn < 10; turn++) {
      work(turn);
      layOut();
    }
  };
}

/**
 * Reading the height forces a pending layout to be done now.
 */
function layOut(): number {
  return document.body.offsetHeight;
}
