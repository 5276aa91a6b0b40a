/*
 * Pins down the states that media fields derive from their settings and from reports of loaded or
 * missing files, and what Clear takes from a canvas, in which order and after which question. The
 * fields are created but not drawn here, so the tests report to them directly through pictureCame
 * and setLoadingFailed. Messages are silenced, and questions are answered with yes.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Info } from "../../../core/settings/Info";
import { create, type Settings } from "../../../ui/Component";
import { UI } from "../../../ui/UI";
import "../types";
import { eraseDrawing } from "./drawing/eraseDrawing";

const ghost = vi.spyOn(UI, "ghostMsg").mockImplementation(() => undefined);
const confirm = vi.spyOn(UI, "confirmWarning").mockResolvedValue(true);
const size = { width: 40, height: 20 };
const note = { title: 1, value: "crack", x: 0, y: 0, h: 0, w: 0 };

// Only the recorded calls go, the answer yes stays. A test in which nothing is asked therefore
// finds no last call.
beforeEach(() => {
  ghost.mockClear();
  confirm.mockClear();
});
afterEach(() => {
  Object.assign(Info, { camera: false });
});

test("a press chooses a file while a photo is empty in a browser, and opens its window otherwise", () => {
  const states = (settings: Settings) => {
    const { takesFiles, opens } = create("photofield", settings);
    return [takesFiles, opens];
  };
  expect(states({})).toEqual([true, true]);
  expect(states({ src: "a" })).toEqual([false, true]);
  // Without a camera, a field closed to the album can't be filled at all, so an empty one has
  // nothing to open.
  expect(states({ disableAlbum: true })).toEqual([false, false]);
  expect(states({ readOnly: true })).toEqual([false, false]);
  expect(states({ readOnly: true, src: "a" })).toEqual([false, true]);
  expect(states({ isDesigned: true, src: "a" })).toEqual([false, false]);
  // The camera gives the same setting a way in again: the window opens, and no file chooser is
  // offered.
  Object.assign(Info, { camera: true });
  expect(states({ disableAlbum: true })).toEqual([false, true]);
});

test("a photo is loaded once its own picture has come", () => {
  const field = create("photofield", { src: "a" });
  field.pictureCame("src", "a", size);
  expect([field.loaded, field.naturalWidth]).toEqual([true, 40]);
  // The outcome of "a" is kept but no longer matches the address, so the field is loading while
  // the width stays 40. The late report for "a" is then ignored.
  field.setSrc("b");
  field.pictureCame("src", "a", size);
  expect([field.loaded, field.isLoading, field.naturalWidth]).toEqual([false, true, 40]);
  field.pictureCame("src", "b");
  expect([field.loaded, field.isLoading, field.isUnreadable]).toEqual([false, false, true]);
});

test("a required photo, and any whose file is missing, is marked until there is one", () => {
  const field = create("photofield", { allowBlank: false });
  const heard = vi.fn();
  field.on("validitychange", heard);
  expect([field.validate(), field.isInvalid]).toEqual([false, true]);
  field.setSrc("a");
  expect([field.validate(), field.isInvalid]).toEqual([true, false]);
  // Setting the source validates a field that is marked invalid, so the event has fired before
  // validate() is called again, which finds no change.
  expect(heard.mock.calls.map(([, isValid]) => isValid)).toEqual([false, true]);

  const optional = create("photofield");
  optional.setLoadingFailed();
  expect(optional.validate()).toBe(false);
  optional.set({ src: undefined }); // its reference was taken out of the document
  expect(optional.validate()).toBe(true);

  const video = create("video", { src: "a" });
  // The base class counts any missing file as incomplete; a video has to stay valid without this
  // one.
  video.setLoadingFailed("thumbSrc");
  expect(video.validate()).toBe(true);
});

test.each([
  [
    "the layer first, and the notes stay",
    { src: "a", canvasSrc: "b", notes: [note] },
    undefined,
    { src: "a", notes: 1 },
  ],
  ["the layer with its notes", { canvasSrc: "b", notes: [note] }, "Erase sketch and notes?", { notes: 0 }],
  ["the photo with its notes", { src: "a", notes: [note] }, "Erase photo and notes?", { notes: 0 }],
  ["the photo", { src: "a" }, "Erase photo?", { notes: 0 }],
  ["nothing of the template", { src: "a", srcLock: true }, undefined, { src: "a", notes: 0 }],
])("Clear takes %s", async (_, settings, question, left) => {
  const field = create("canvas", settings);
  await eraseDrawing(field);
  // Undefined stands for no question at all.
  expect(confirm.mock.lastCall?.[1]).toBe(question);
  const { src, canvasSrc, notes } = field;
  expect({ src, canvasSrc, notes: notes.length }).toEqual({ src: undefined, canvasSrc: undefined, ...left });
});

test("Clear takes missing files without a question, one after the other", async () => {
  const field = create("canvas");
  for (const property of ["src", "canvasSrc"]) field.setLoadingFailed(property);
  await eraseDrawing(field);
  // The first Clear took only the sketch, so the photo is still missing.
  expect(field.loadFailed).toBe(true);
  await eraseDrawing(field);
  expect(field.loadFailed).toBe(false);
  expect(ghost.mock.calls).toEqual([["Missing sketch erased."], ["Missing photo erased."]]);
});
