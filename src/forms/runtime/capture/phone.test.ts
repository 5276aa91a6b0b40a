/*
 * Runs the capture buttons against a made-up phone: each test supplies the camera, album or
 * scanner answers it needs, then fires a control's event and reads the document. Storing is faked
 * so that a store id spells out the address it came from. Time is a manual clock, so work that
 * waits goes on only when a test advances it. Everything replaced globally is put back after each
 * test.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ManualClock, setClock } from "../../../base/dates/clock";
import { FileService } from "../../../data/files/FileService";
import type { PhoneShell } from "../../../platform/phoneShell";
import type { Component } from "../../../ui/Component";
import type { BaseField } from "../../../ui/fields/BaseField";
import { UI } from "../../../ui/UI";
import type { PhotoField } from "../../controls/media/PhotoField";
import type { VideoField } from "../../controls/media/video/VideoField";
import type { DynamicPanel } from "../../controls/rows/DynamicPanel";
import { openTestForm } from "../testing/openTestForm";

const clock = new ManualClock();
/**
 * The digits are picked for the rounding in the location formats; an accuracy of 12.4 is written
 * as 12m.
 */
const here = { latitude: 52.123456, longitude: 4.654321, accuracy: 12.4 };

/** A phone whose camera, album and scanner return what the test gives them. */
function phone(functions: object): void {
  // The given functions are spread last, so a test can also replace the defaults before them.
  globalThis.vexoPhoneShell = { windows: false, ready: Promise.resolve(), ...functions } as PhoneShell;
}

function sized(megabytes: number): File {
  // An own property hides the file's real size of 0, so large videos are tested without filling
  // memory.
  return Object.defineProperty(new File([], "long.mp4"), "size", { value: megabytes * 1024 * 1024 });
}

beforeEach(() => {
  setClock(clock);
  vi.spyOn(UI, "ghostMsg").mockImplementation(() => undefined);
  vi.spyOn(FileService, "saveFromFile").mockImplementation(async (_, address) => `stored ${address}`);
  // Any store id with "film" in it reads back as 120 MB, above the limit of 50; all others as 1
  // MB.
  vi.spyOn(FileService, "read").mockImplementation(async (storeId) =>
    sized(storeId.includes("film") ? 120 : 1),
  );
  vi.spyOn(FileService, "getURL").mockImplementation(async (storeId) => `blob:${storeId}`);
  // Both ways of asking for a position answer at once, so a photo's marker has its place without
  // waiting.
  vi.stubGlobal("navigator", {
    userAgent: "Android",
    geolocation: {
      getCurrentPosition: (tell: (position: object) => void) => tell({ coords: here }),
      watchPosition: (tell: (position: object) => void) => tell({ coords: here }),
      clearWatch: () => undefined,
    },
  });
});
afterEach(() => {
  setClock();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  globalThis.vexoPhoneShell = undefined;
});

/**
 * The long edge sits on the photo field inside the row, and the camera must be given it although
 * the event is fired on the panel.
 */
const album = {
  xtype: "dynamicpanel",
  key: "rows",
  burstMode: true,
  items: [{ xtype: "container", items: [{ xtype: "photofield", key: "photo", longEdge: 800 }] }],
};

test("the camera's photo comes with its place, one from the library without", async () => {
  const takePicture = vi.fn().mockResolvedValueOnce("file:///a").mockResolvedValueOnce("file:///b");
  phone({ camera: { takePicture } });
  const { document, find } = openTestForm([{ xtype: "photofield", key: "photo" }]);
  const field = find<PhotoField>("photo");
  field.fire("takephoto");
  await clock.advance(10);
  const location = { coordinates: [here.longitude, here.latitude] };
  expect(document.files).toMatchObject([{ storeId: "stored file:///a", location }]);
  // This field sets no long edge of its own, so the default width of 1000 is asked for.
  expect(takePicture).toHaveBeenCalledWith(
    expect.objectContaining({ source: "camera", quality: 50, targetWidth: 1000 }),
  );

  // Emptied by hand, so that the first entry is the second photo and can't be a leftover of the
  // first.
  document.files.length = 0;
  // The argument asks for the library instead of the camera. Such a picture may have been taken
  // anywhere, so it gets no location.
  field.fire("takephoto", true);
  await clock.advance(10);
  expect([document.files[0].storeId, document.files[0].location]).toEqual(["stored file:///b", undefined]);
  expect(field.src).toBe("blob:stored file:///b");
});

test("a series goes on until the user gives up, and each photo gets a row", async () => {
  const takePicture = vi
    .fn()
    .mockResolvedValueOnce("1")
    .mockResolvedValueOnce("2")
    .mockResolvedValue(undefined);
  phone({ camera: { takePicture } });
  const { document, find } = openTestForm([album], { data: { "rows.0.note": "filled" } });
  const panel = find<DynamicPanel>("rows");
  panel.fire("takephoto");
  // Two pictures and the empty answer that ends the series make three calls. Row 0 is filled
  // already, so the photos go to rows 1 and 2.
  await vi.waitFor(() => expect(takePicture).toHaveBeenCalledTimes(3));
  expect(document.files.map(({ key }) => key)).toEqual(["rows.1.photo", "rows.2.photo"]);
  expect(takePicture).toHaveBeenLastCalledWith(expect.objectContaining({ targetWidth: 800 }));
});

test("one picture of the album that fails doesn't keep the others out", async () => {
  // The failing picture is reported as an error too; the spy keeps that out of the test's output.
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  const compress = vi.fn(async ({ path, quality }: { path: string; quality: number }) => {
    if (path === "bad") throw new Error("unreadable");
    return `${path} ${quality}%`;
  });
  phone({ album: { pick: async () => [{ path: "a" }, { path: "bad" }, { path: "b" }], compress } });
  const { document, find } = openTestForm([album]);
  const panel = find<DynamicPanel>("rows");
  panel.fire("getphotoalbum");
  await clock.advance(10);
  // The failed picture takes no row: "b" follows directly in row 1, not in row 2.
  expect(document.files).toMatchObject([
    { key: "rows.0.photo", storeId: "stored a 50%" },
    { key: "rows.1.photo", storeId: "stored b 50%" },
  ]);
  expect(UI.ghostMsg).toHaveBeenCalledWith("Could not save all photos. Please try again.");
});

test("a recorded video takes the place of the old one and its picture; one too large and other files are refused", async () => {
  const recordVideo = vi.fn(async () => "/clip.mp4");
  phone({ camera: { recordVideo } });
  const alert = vi.spyOn(UI, "alert").mockResolvedValue();
  // The old video's still picture. It must be gone once a new video is kept, which the later match
  // on a single file proves.
  const files = [{ key: "clip", property: "thumbSrc", storeId: "old" }];
  const { document, find } = openTestForm([{ xtype: "video", key: "clip", duration: 5 }], {
    document: { files },
  });
  const field = find<VideoField>("clip");
  // The alert is expected without advancing the clock, so the size of a chosen file has to be
  // checked before anything is waited for.
  field.fire("videochange", [sized(60)]);
  expect(alert).toHaveBeenCalledWith(
    "File size too large",
    "Your file is 60.0 MB. 50 MB is currently supported.",
  );
  const notes = new File(["text"], "notes.txt", { type: "text/plain" });
  field.fire("videochange", [notes]);
  expect(UI.ghostMsg).toHaveBeenLastCalledWith("Invalid upload.");
  field.fire("takevideo");
  await clock.advance(10);
  expect(recordVideo).toHaveBeenCalledWith({ duration: 5 });
  expect(document.files).toMatchObject([
    { key: "clip", property: "src", storeId: "stored file:///clip.mp4" },
  ]);
  // A recorded video's size shows only when its stored file is read. This id contains "film" and
  // reads as 120 MB, so it is refused and the clip from before stays in the field.
  recordVideo.mockResolvedValue("/film.mp4");
  field.fire("takevideo");
  await clock.advance(10);
  expect(alert).toHaveBeenLastCalledWith("File size too large", expect.stringContaining("120.0 MB"));
  expect([field.src, field.thumbSrc]).toEqual(["blob:stored file:///clip.mp4", undefined]);
});

const scan = {
  xtype: "barcode",
  itemId: "_scan",
  destination: "rows.code",
  delimiter: ", ",
  resultFormat: true,
};
const scanned = {
  xtype: "dynamicpanel",
  key: "rows",
  items: [{ xtype: "container", items: [{ xtype: "textfield", key: "code" }, scan] }],
};

test("a scanned code joins those in the button's own row", async () => {
  const answers = [
    { text: "123", format: "EAN_8" },
    { text: "", format: "", cancelled: true },
  ];
  phone({ barcodeScanner: { scan: async () => answers.shift() } });
  const data = { "rows.0.code": "a", "rows.1.code": "b" };
  const { document, find } = openTestForm([scanned], { data });
  const button = find<Component>("rows.1._scan");
  for (let times = 0; times < 2; times += 1) {
    button.fire("click");
    await clock.advance(20);
  }
  // Row 1 held "b", so the delimiter, the code and its format in brackets follow it. Row 0 has the
  // same field and stays as it was.
  expect([document.getValue("rows.0.code"), document.getValue("rows.1.code")]).toEqual([
    "a",
    "b, 123 (EAN_8)",
  ]);

  find<BaseField>("rows.1.code").set({ readOnly: true });
  answers.push({ text: "456", format: "EAN_8" });
  button.fire("click");
  await clock.advance(20);
  // The answer is still in the queue: for a read-only field the scanner isn't even opened.
  expect(answers).toHaveLength(1);
});

test("a scanned code is an item's value, or entered like a pasted text: what doesn't fit leaves the field", async () => {
  // One code is used up per click, so this order has to match the order of the buttons clicked
  // below.
  const codes = ["12", "LOT-5", "h2", "Cotton", "Cotton"];
  phone({ barcodeScanner: { scan: async () => ({ text: codes.shift()!, format: "EAN_8" }) } });
  const items = [
    { v: "h2", t: "Medium" },
    { v: "co", t: "Cotton" },
  ];
  const into = (destination: string, delimiter?: string) => ({
    ...{ xtype: "barcode", itemId: `_${destination}`, destination, delimiter },
  });
  const { document, find } = openTestForm([
    ...[{ xtype: "numberfield", key: "count" }, into("count")],
    ...[
      { xtype: "vexo-tagfield", key: "tags", valueField: "v", store: { records: items } },
      into("tags", ", "),
    ],
  ]);
  for (const name of ["_count", "_count", "_tags", "_tags", "_tags"]) {
    find<Component>(name).fire("click");
    await clock.advance(20);
  }
  const stored = ["count", "tags.0._", "tags.1._", "tags.2._"].map((key) => document.getValue(key));
  // "LOT-5" is no number, so the count stays 12. "h2" is an item's value and "Cotton" an item's
  // text, stored as its value "co". The second "Cotton" adds nothing, hence the null.
  expect(stored).toEqual([12, "h2", "co", null]);
});

// Degrees are split by sixties: 0.123456 of a degree is 7.407 minutes, and 0.407 of a minute is
// 24.4 seconds. Only "dd" and "dms" leave out the accuracy.
test.each([
  ["dd", "52.123456, 4.654321"],
  ["dd(a)", "52.123456, 4.654321 (12m)"],
  ["dms", "52°07'24.4\"N 4°39'15.6\"E"],
  [undefined, "52°07'24.4\"N 4°39'15.6\"E (12m)"],
])("a place is written as %s, with one marker", async (locationFormat, text) => {
  const { document, find } = openTestForm(
    [
      { xtype: "textfield", key: "place" },
      { xtype: "location", itemId: "_locate", destination: "place", locationFormat },
    ],
    { template: { locationSettings: { saveFromKeys: ["place"] } } },
  );
  const button = find<Component>("_locate");
  button.fire("click");
  // Just beyond the 3000 ms that the button passes on when it asks for the position.
  await clock.advance(3100);
  expect(document.getValue("place")).toBe(text);
  expect(document.locationMarkers).toMatchObject([{ key: "place", type: 1 }]);
});

test("a position that is typed with pauses has one marker, and another one has its own", async () => {
  const { document, form, find } = openTestForm([{ xtype: "textfield", key: "place" }], {
    template: { locationSettings: { saveFromKeys: ["place"] } },
  });
  const place = find<BaseField>("place");
  // Each inner list is one visit to the field, typed with half a second between the texts. The
  // unfinished positions of the first visit must not leave markers behind.
  for (const texts of [["47.37, 8", "47.37, 8.5", "47.37, 8.54"], ["-33.86, 151.2"]]) {
    place.enter();
    for (const text of texts) {
      place.enterText(text);
      await clock.advance(500);
    }
    // The last digit is typed right before leaving, giving 8.541 and 151.21, and only these final
    // positions count.
    place.enterText(`${texts.at(-1)}1`);
    place.leave();
  }
  // Writes out what is still pending, so that the second position has its marker too. Coordinates
  // have the longitude first, the reverse of the typed order.
  form.values.flush();
  expect(document.locationMarkers.map(({ location }) => location.coordinates)).toEqual([
    [8.541, 47.37],
    [151.21, -33.86],
  ]);
});
