/** Decodes, draws and encodes pictures away from the page. */
import { type Redrawing, redraw } from "./redraw";

export interface PictureJob {
  picture: Blob;
  redrawing: Redrawing;
}

/** Without a picture, it stays as it is. */
export type PictureAnswer = { picture?: Blob } | { hasFailed: true };

/** A few at a time: each photo takes 50 MB meanwhile. */
const lanes = Array.from({ length: 4 }, () => Promise.resolve());
let jobs = 0;

self.addEventListener("message", ({ data, ports: [port] }: MessageEvent<PictureJob>) => {
  const lane = jobs++ % lanes.length;
  lanes[lane] = lanes[lane].then(async () =>
    port.postMessage(await work(data).catch(() => ({ hasFailed: true }))),
  );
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
