/*
 * Drives the map screen in a real browser, with a simulated map control and a mocked script
 * loader. Each test opens the screen over observable inputs, then changes those inputs, clicks in
 * the page or plays the script's callback. What the map shows is read from its pictures, whose
 * text and height tell a badge from a marker and a selected pin from others. Map requests are
 * delayed and pins are made in portions, so those results are polled for, while a change of
 * selection shows at once.
 */
import { action, observable, when } from "mobx";
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { Account } from "../../core/session/Account";
import { CurrentUser } from "../../core/session/CurrentUser";
import { Config } from "../../core/settings/Config";
import { FormIO } from "../../data/remoteForms/FormIO";
import { loadScript } from "../../platform/loadScript";
import { standInControl } from "../../platform/map/standIn/standInControl";
import { drawScreen } from "../../ui/testing/draw";
import RemoteFormsMap from "./RemoteFormsMap";
import type { MapInputs } from "./RemoteFormsMapController";

vi.mock("../../platform/loadScript", () => ({ loadScript: vi.fn() }));
// Runs before the imports, so that the setting is there when they are evaluated.
vi.hoisted(() => {
  globalThis.vexoSettings = { chinaMapHost: "https://china.example" };
});

/**
 * Longitude comes first in a pair, then latitude. Without pairs a record gets no pins.
 */
const at = (formId: string, ...coordinates: number[][]) => new FormIO({ formId, location: { coordinates } });
const pictures = () => [...document.querySelectorAll<HTMLImageElement>(".remoteforms-map img")];
/** Each pin's text and height: 24 is a badge, 35 a marker, half as much again a selected one. */
const pins = () =>
  pictures()
    .map(({ alt, style }) => `${alt} ${Number.parseFloat(style.height)}`)
    .sort();
/**
 * One action, so that reactions run once, after all the values are in.
 */
const change = action((inputs: MapInputs, values: Partial<MapInputs>) => Object.assign(inputs, values));

/** The keys that maps were made with. */
let created: unknown[];

class NotedMap extends standInControl.Map {
  constructor(element: HTMLElement, options: { credentials?: string }) {
    super(element, options);
    created.push(options.credentials);
  }
}

const control = { Maps: { ...standInControl, Map: NotedMap } };

/**
 * Plays the loaded script: the control must be in place before the callback runs, and the callback
 * may be gone by a second call.
 */
function callBack(): void {
  globalThis.Microsoft = control;
  Reflect.get(globalThis, "AppuxmapView")?.();
}

function open(mapStore: FormIO[], { isLoaded = true } = {}) {
  const style = document.head.appendChild(document.createElement("style"));
  // A fixed size, since the zoom that fits the pins, and so their grouping, depends on it.
  style.textContent = ".remoteforms-map { width: 400px !important; height: 600px !important }";
  const script = vi.mocked(loadScript).mockReset().mockResolvedValue();
  created = [];
  globalThis.Microsoft = isLoaded ? control : undefined;
  onTestFinished(() => void vi.restoreAllMocks());
  const heard = { onMapLoad: vi.fn(), onPinClick: vi.fn() };
  const inputs = observable<MapInputs>(
    { licenseKey: "first", mapStore, filter: [], highlightMap: undefined, ...heard },
    { onMapLoad: false, onPinClick: false },
    { deep: false },
  );
  return { inputs, script, ...heard, ...drawScreen(RemoteFormsMap, inputs) };
}

test("list and map select each other, and a click on a badge zooms to markers", async () => {
  const [tour, visit] = [at("tour", [10, 60], [10.5, 60], [106, 11]), at("visit", [10, 60.3])];
  // Two points of the tour and the visit lie within half a degree and become a badge of 3, while
  // the tour's far point stands alone. The last two records give no pins: one has no points, the
  // other a longitude above 180.
  const { inputs, onPinClick } = open([tour, visit, at("nowhere"), at("typed", [500, 0])]);
  await expect.poll(pins).toEqual(["1 24", "3 24"]);
  change(inputs, { highlightMap: tour });
  // Only two of the badge's three pins are the tour's, but a partly selected badge is as large as
  // a full one: 24 * 1.5 = 36.
  expect(pins()).toEqual(["1 36", "3 36"]);
  change(inputs, { highlightMap: undefined });
  expect(pins()).toEqual(["1 24", "3 24"]);

  await page.getByAltText("3").click();
  // Takes the pointer off the pins, as a marker under it would be drawn larger: 35 * 1.2 = 42.
  await userEvent.hover(page.getByLabelText("Zoom out"));
  await expect.poll(pins).toEqual(["Pin 35", "Pin 35", "Pin 35"]);
  expect(inputs.highlightMap).toBeUndefined();
  // The last round clicks the visit's only pin again, which must keep it selected and not toggle
  // it.
  for (const [index, form] of [tour, tour, visit, visit].entries()) {
    await userEvent.click(pictures()[Math.min(index, 2)]);
    expect([inputs.highlightMap?.formId, onPinClick.mock.lastCall?.[0].formId]).toEqual([
      form.formId,
      form.formId,
    ]);
  }
  expect(pins()).toEqual(["Pin 35", "Pin 35", "Pin 52.5"]);
});

test("the map follows ticks and changes, and leaves the pins alone that didn't change", async () => {
  const [north, east, west] = [at("north", [10, 60]), at("east", [106, 11]), at("west", [-70, 0])];
  const { inputs } = open([north, east, west]);
  await expect.poll(pins).toEqual(["1 24", "1 24", "1 24"]);
  const [kept] = pictures();
  change(inputs, { mapStore: [north, east] });
  await expect.poll(pins).toEqual(["1 24", "1 24"]);
  expect(pictures()).toContain(kept);
  east.load({
    location: {
      coordinates: [
        [106, 11],
        [106, 12],
      ],
    },
  });
  await expect.poll(pins).toEqual(["1 24", "2 24"]);
  // A lone pin is fitted with 10 degrees around it, which keeps the zoom low enough for a badge.
  // Any closer, it would turn into a marker.
  change(inputs, { filter: [north] });
  await expect.poll(pins).toEqual(["1 24"]); // with its surroundings
  change(inputs, { filter: [] });
  await expect.poll(pins).toEqual(["1 24", "2 24"]);
});

// Zooming in past the clustered levels makes the pins anew as markers. If that also fitted the
// map, it would go back out to both records and their badges.
test("the map stays where the user has zoomed to, also among ticked documents", async () => {
  const ticked = [at("tour", [10, 60], [10.5, 60]), at("visit", [106, 11])];
  change(open(ticked).inputs, { filter: ticked });
  await page.getByAltText("2").click();
  await userEvent.hover(page.getByLabelText("Zoom out"));
  await expect.poll(pins).toEqual(["Pin 35", "Pin 35"]);
});

test("a new key while the script loads, and a second callback, make one map", async () => {
  const { inputs, script, controller } = open([at("a", [10, 60])], { isLoaded: false });
  await expect.poll(() => controller.isBusy).toBe(true);
  change(inputs, { licenseKey: "second" });
  // Idle when the first view ends, then busy when the second asks for the control. That request
  // joins the load under way, hence one script call.
  await when(() => !controller.isBusy);
  await when(() => controller.isBusy);
  callBack();
  callBack();
  await expect.poll(pins).toEqual(["1 24"]);
  expect([script.mock.calls.length, controller.isBusy]).toEqual([1, false]);
  expect(created).toEqual(["second"]);
});

test("a map that is closed before it is there never comes", async () => {
  const { onMapLoad, controller } = open([], { isLoaded: false });
  await expect.poll(() => controller.isBusy).toBe(true);
  controller.end();
  await expect.poll(() => controller.isBusy).toBe(false);
  callBack();
  // There is no change to poll for, so a frame gives the waiting start time to run on.
  await new Promise(requestAnimationFrame);
  expect([created, onMapLoad.mock.calls]).toEqual([[], []]);
});

// A country's code and its name lead to the same host. An unknown language leaves both of its
// parameters out.
test.each([
  ["CN", "de", "https://china.example", "&setLang=de&UR=DE"],
  ["China", "xx", "https://china.example", ""],
  ["NO", "xx", location.origin, ""],
])(
  "the script for %s and %s is asked for, and its failure is told",
  async (country, locale, host, language) => {
    vi.spyOn(Account, "getUser").mockReturnValue(new CurrentUser({ country }));
    Config.locale = locale;
    const { script, onMapLoad, controller } = open([], { isLoaded: false });
    // Comes after opening, which resets the mock, and still in time, because the start delay holds
    // the request back.
    script.mockRejectedValue(new Error("offline"));
    await expect.poll(() => onMapLoad.mock.calls).toEqual([[false]]);
    expect(script.mock.calls).toEqual([
      [`${host}/api/maps/mapcontrol?callback=AppuxmapView&setMkt=en-US${language}`],
    ]);
    expect(controller.isBusy).toBe(false);
  },
);
