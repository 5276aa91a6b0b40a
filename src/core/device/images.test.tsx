/*
 * Runs the picture functions on small pictures made in the browser and measures what comes out.
 * Size and top left pixel are enough to tell reducing, cropping and turning apart, because the
 * pictures have a blue middle between red edges. The last test writes a position into a JPEG byte
 * by byte and reads it back.
 */
import { expect, onTestFinished, test } from "vitest";
import { ManualClock, setClock } from "../../base/dates/clock";
import { getMarkerFromEXIF, resizeAndCrop, resizeImage, turnImage } from "./images";

function picture(width: number, height: number, type = "image/png"): string {
  const canvas = document.createElement("canvas");
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext("2d")!;
  context.fillStyle = "red";
  context.fillRect(0, 0, width, height);
  context.fillStyle = "blue";
  context.fillRect(width / 4, 0, width / 2, height);
  return canvas.toDataURL(type);
}

/**
 * The canvas keeps its default size, as only the first pixel is read.
 */
async function measure(source: Blob): Promise<[width: number, height: number, leftEdge: number[]]> {
  const image = new Image();
  image.src = URL.createObjectURL(source);
  await image.decode();
  const canvas = document.createElement("canvas");
  const context = canvas.getContext("2d")!;
  context.drawImage(image, 0, 0);
  return [image.naturalWidth, image.naturalHeight, [...context.getImageData(0, 0, 1, 1).data]];
}

test("a picture is reduced to fit; one that fits comes back as it is", async () => {
  const source = await (await fetch(picture(400, 200))).blob();
  // The very same object, not an equal copy: a fitting picture isn't encoded again.
  expect(await resizeImage(source, { width: 400, height: 400 })).toBe(source);
  const small = await resizeImage(source, { width: 100, height: 100 }, "jpg");
  expect([small.type, ...(await measure(small)).slice(0, 2)]).toEqual(["image/jpeg", 100, 50]);
});

test("a cropped picture shows the middle, a turned one stands upright", async () => {
  const cropped = await resizeAndCrop(picture(400, 200), { width: 50, height: 50 }, "png");
  // To fill 50 × 50, the picture is drawn at 100 × 50 and moved 25 to the left. Its blue part,
  // from 25 to 75, then covers the whole frame, so the left edge is blue.
  expect(await measure(cropped)).toEqual([50, 50, [0, 0, 255, 255]]);
  const turned = await turnImage(picture(40, 20), { width: 40, height: 20 });
  // After a quarter to the left, the source's top right corner is at the top left, and that is
  // red.
  expect(await measure(turned)).toEqual([20, 40, [255, 0, 0, 255]]);
});

// Both are 300 × 150, a canvas by default, and so become 100 × 50. The SVG also takes the way over
// the page, since the worker can't decode it.
test.each([
  ["a PNG", document.createElement("canvas").toDataURL()],
  ["an SVG", 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="300" height="150"/>'],
])("what is transparent in %s becomes white in a JPEG", async (_kind, source) => {
  const reduced = await resizeImage(source, { width: 100, height: 100 }, "jpeg");
  expect(await measure(reduced)).toEqual([100, 50, [255, 255, 255, 255]]);
});

test("what is no picture fails", async () => {
  await expect(resizeImage("data:image/png;base64,AAAA", { width: 10, height: 10 })).rejects.toThrow();
});

test("a photo tells where it was taken", async () => {
  setClock(new ManualClock()); // a busy machine can be slower than users wait
  onTestFinished(() => setClock());
  const marker = (image: string) => new Promise((resolve) => getMarkerFromEXIF(image, resolve));
  const plain = picture(8, 8, "image/jpeg");
  expect(await marker(plain)).toEqual({});
  // Longitude comes first, and west is negative: 8 + 30/60 gives -8.5, and 47 + 15/60 gives 47.25.
  expect(await marker(withPosition(plain))).toEqual({ location: { coordinates: [-8.5, 47.25] } });
  expect(await marker("data:image/png;base64,AAAA")).toBeUndefined();
});

/** Puts 47°15'0"N 8°30'0"W into a JPEG, as a camera does. */
function withPosition(jpeg: string): string {
  // Offsets in this block: header at 0, first directory at 8, position directory at 26, latitude
  // at 80, longitude at 104. DataView writes big-endian by default, which the header's "MM"
  // announces.
  const tiff = new DataView(new ArrayBuffer(128));
  const entry = (at: number, tag: number, type: number, count: number, value: number) => {
    tiff.setUint16(at, tag);
    tiff.setUint16(at + 2, type);
    tiff.setUint32(at + 4, count);
    tiff.setUint32(at + 8, value);
  };
  const [ascii, long, rational] = [2, 4, 5];
  // A text this short stands in the value field itself, from its first byte on; the zero after the
  // letter ends it, hence a count of 2.
  const letter = (text: string) => text.charCodeAt(0) << 24;
  tiff.setUint32(0, 0x4d4d002a);
  tiff.setUint32(4, 8);
  tiff.setUint16(8, 1);
  entry(10, 0x8825, long, 1, 26);
  tiff.setUint16(26, 4);
  entry(28, 1, ascii, 2, letter("N"));
  entry(40, 2, rational, 3, 80);
  entry(52, 3, ascii, 2, letter("W"));
  entry(64, 4, rational, 3, 104);
  // Pairs of numerator and denominator, 4 bytes each: the first six numbers fill 80 to 103, the
  // others 104 to 127.
  [47, 1, 15, 1, 0, 1, 8, 1, 30, 1, 0, 1].forEach((number, index) => {
    tiff.setUint32(80 + index * 4, number);
  });
  // The length 0x88 is 136: 2 bytes for itself, 6 for the Exif mark and 128 for the block. Another
  // block size needs another length.
  const segment = `\xff\xe1\0\x88Exif\0\0${String.fromCharCode(...new Uint8Array(tiff.buffer))}`;
  const bytes = atob(jpeg.split(",")[1]);
  // The segment goes right behind the two bytes that start a JPEG.
  return `data:image/jpeg;base64,${btoa(bytes.slice(0, 2) + segment + bytes.slice(2))}`;
}
