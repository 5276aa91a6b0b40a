/** Decodes, draws and encodes pictures away from the page, one after the other: a photo takes 50 MB meanwhile. */
import { type Redrawing, redraw } from "./redraw";

export interface PictureJob {
  picture: Blob;
  redrawing: Redrawing;
}

/** Without a picture, it stays as it is. */
export type PictureAnswer = { picture?: Blob } | { hasFailed: true };

let last = Promise.resolve();

self.addEventListener("message", ({ data, ports: [port] }: MessageEvent<PictureJob>) => {
  last = last.then(async () => port.postMessage(await work(data).catch(() => ({ hasFailed: true }))));
});

async function work({ picture, redrawing }: PictureJob): Promise<PictureAnswer> {
  const bitmap = await createImageBitmap(picture);
  try {
    const canvas = redraw(bitmap, bitmap, redrawing, new OffscreenCanvas(1, 1));
    return { picture: await canvas?.convertToBlob(redrawing) };
  } finally {
    bitmap.close();
  }
}
