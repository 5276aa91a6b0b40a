import { expect, test, vi } from "vitest";
import { getMarkerFromEXIF, resizeAndCrop, resizeImage } from "./images";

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

async function measure(source: string): Promise<[width: number, height: number, leftEdge: number[]]> {
  const image = new Image();
  image.src = source;
  await image.decode();
  const canvas = document.createElement("canvas");
  const context = canvas.getContext("2d")!;
  context.drawImage(image, 0, 0);
  return [image.naturalWidth, image.naturalHeight, [...context.getImageData(0, 0, 1, 1).data]];
}

test("a picture is reduced to fit; one that fits comes back as it is", async () => {
  const source = picture(400, 200);
  const resize = (limit: number, format?: string) =>
    new Promise<string>((success, failure) => resizeImage(source, limit, limit, format, success, failure));
  expect(await resize(400)).toBe(source);
  const small = await resize(100, "jpg");
  expect(small).toMatch(/^data:image\/jpeg;/);
  expect((await measure(small)).slice(0, 2)).toEqual([100, 50]);
});

test("a cropped picture shows the middle", async () => {
  const cropped = await new Promise<string>((success, failure) =>
    resizeAndCrop(picture(400, 200), 50, 50, "png", success, failure),
  );
  expect(await measure(cropped)).toEqual([50, 50, [0, 0, 255, 255]]);
});

test("what is no picture fails", async () => {
  const success = vi.fn();
  await new Promise<void>((failure) =>
    resizeImage("data:image/png;base64,AAAA", 10, 10, "png", success, failure),
  );
  expect(success).not.toHaveBeenCalled();
});

test("a photo tells where it was taken", async () => {
  const marker = (image: string) => new Promise((resolve) => getMarkerFromEXIF(image, resolve));
  const plain = picture(8, 8, "image/jpeg");
  expect(await marker(plain)).toEqual({});
  expect(await marker(withPosition(plain))).toEqual({ location: { coordinates: [-8.5, 47.25] } });
  expect(await marker("data:image/png;base64,AAAA")).toBeUndefined();
});

/** Puts 47°15'0"N 8°30'0"W into a JPEG, as a camera does. */
function withPosition(jpeg: string): string {
  const tiff = new DataView(new ArrayBuffer(128));
  const entry = (at: number, tag: number, type: number, count: number, value: number) => {
    tiff.setUint16(at, tag);
    tiff.setUint16(at + 2, type);
    tiff.setUint32(at + 4, count);
    tiff.setUint32(at + 8, value);
  };
  const [ascii, long, rational] = [2, 4, 5];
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
  [47, 1, 15, 1, 0, 1, 8, 1, 30, 1, 0, 1].forEach((number, index) => {
    tiff.setUint32(80 + index * 4, number);
  });
  const segment = `\xff\xe1\0\x88Exif\0\0${String.fromCharCode(...new Uint8Array(tiff.buffer))}`;
  const bytes = atob(jpeg.split(",")[1]);
  return `data:image/jpeg;base64,${btoa(bytes.slice(0, 2) + segment + bytes.slice(2))}`;
}
