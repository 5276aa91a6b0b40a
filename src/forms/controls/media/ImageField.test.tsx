/*
 * Checks that a vexo-image field cuts chosen and photographed pictures to its own size, and keeps
 * its value when a picture is unreadable, refused by a listener or not taken. Pictures are really
 * drawn, encoded and decoded, so a working canvas is needed; only the phone's camera and the
 * output of messages are replaced. Both tests get their source from picture(), hand it to the
 * field and judge the value with look().
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Info } from "../../../core/settings/Info";
import type { PhoneShell } from "../../../platform/phoneShell";
import { create } from "../../../ui/Component";
import { UI } from "../../../ui/UI";
import "./ImageField";

const ghost = vi.spyOn(UI, "ghostMsg").mockImplementation(() => undefined);
const limits = { imageMaxWidth: 40, imageMaxHeight: 40 };

// Clears the recorded calls but keeps the silent replacement, so that "exactly once" counts within
// one test.
beforeEach(() => void ghost.mockClear());
afterEach(() => {
  globalThis.vexoPhoneShell = undefined;
  Object.assign(Info, { camera: false });
});

/** Red, with a blue middle. */
function picture(): HTMLCanvasElement {
  const canvas = Object.assign(document.createElement("canvas"), { width: 300, height: 100 });
  const context = canvas.getContext("2d")!;
  context.fillStyle = "red";
  context.fillRect(0, 0, 300, 100);
  context.fillStyle = "blue";
  // Blue is the middle third. At a height of 40 the picture is 120 wide, and a centred cut keeps x
  // from 40 to 80, all blue; a merely squeezed picture would still begin with red.
  context.fillRect(100, 0, 100, 100);
  return canvas;
}

async function file(content?: string): Promise<File> {
  const blob = await new Promise<Blob | null>((resolve) => picture().toBlob(resolve));
  return new File([content ?? blob!], "me.png", { type: "image/png" });
}

async function look(address: unknown) {
  const image = new Image();
  image.src = String(address);
  await image.decode();
  const context = new OffscreenCanvas(image.width, image.height).getContext("2d")!;
  context.drawImage(image, 0, 0);
  // JPEG doesn't keep colours exactly, so the stronger channel decides.
  const [red, , blue] = context.getImageData(1, 1, 1, 1).data;
  return { size: [image.width, image.height], edge: red > blue ? "red" : "blue" };
}

test("a chosen picture is cut to the field's size; what is none, or a listener's, changes nothing", async () => {
  const field = create("vexo-image", limits);
  await field.choose([await file()]);
  const { value } = field;
  expect(await look(value)).toEqual({ size: [40, 40], edge: "blue" });
  await field.choose([await file("no picture")]);
  expect(ghost).toHaveBeenCalledExactlyOnceWith("This picture can't be read.");
  field.on("photochange", () => false);
  await field.choose([await file()]);
  expect(field.value).toBe(value);
});

test("a tap takes a photo in the phone application, unless that fails or the field is locked", async () => {
  Object.assign(Info, { camera: true });
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  // The camera answers with bare base64: the head of the data URL is split off.
  const takePicture = vi.fn().mockResolvedValue(picture().toDataURL("image/jpeg").split(",")[1]);
  const shell: object = { windows: true, camera: { takePicture } };
  globalThis.vexoPhoneShell = shell as PhoneShell;
  const field = create("vexo-image", { ...limits, photoQuality: 70 });
  await field.takePhoto();
  expect(await look(field.value)).toEqual({ size: [40, 40], edge: "blue" });
  expect(takePicture).toHaveBeenCalledWith(expect.objectContaining({ quality: 70, saveToPhotoAlbum: false }));

  const { value } = field;
  takePicture.mockRejectedValueOnce(new Error("No camera"));
  await field.takePhoto();
  expect(ghost).toHaveBeenCalledExactlyOnceWith("Could not save photo.");
  field.set({ readOnly: true });
  await field.takePhoto();
  // Two calls are the photo and the failed attempt; the locked field returns before it reaches the
  // camera.
  expect([field.value, takePicture.mock.calls.length]).toEqual([value, 2]);
});
