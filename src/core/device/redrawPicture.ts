import type { PictureAnswer, PictureJob } from "./pictureWorker";
import { type Redrawing, redraw } from "./redraw";

/** Started at the first use. `failed` resolves if it can't run. */
let running: { worker: Worker; failed: Promise<PictureAnswer> } | undefined;

/**
 * Makes another picture of one, away from the main thread where the browser can. Returns the very same one when there
 * is nothing to do; rejects when it is no picture.
 */
export async function redrawPicture(picture: Blob, redrawing: Redrawing): Promise<Blob> {
  const answer = await inWorker({ picture, redrawing });
  // Workers can't read SVG, and those of older browsers can't draw.
  return ("hasFailed" in answer ? await onPage(picture, redrawing) : answer.picture) ?? picture;
}

function inWorker(job: PictureJob): Promise<PictureAnswer> {
  running ??= startWorker();
  const { port1, port2 } = new MessageChannel();
  const answered = new Promise<PictureAnswer>((resolve) => {
    port1.onmessage = ({ data }) => resolve(data);
  });
  running.worker.postMessage(job, [port2]);
  return Promise.race([answered, running.failed]).finally(() => port1.close());
}

function startWorker() {
  const worker = new Worker(new URL("./pictureWorker.ts", import.meta.url), { type: "module" });
  const failed = new Promise<PictureAnswer>((resolve) => {
    worker.onerror = (event) => {
      event.preventDefault(); // the page does the work instead
      running = undefined;
      resolve({ hasFailed: true });
    };
  });
  return { worker, failed };
}

async function onPage(picture: Blob, redrawing: Redrawing): Promise<Blob | undefined> {
  const image = new Image();
  image.src = URL.createObjectURL(picture);
  await image.decode().finally(() => URL.revokeObjectURL(image.src));
  const natural = { width: image.naturalWidth, height: image.naturalHeight };
  const canvas = redraw(image, natural, redrawing, document.createElement("canvas"));
  if (!canvas) return undefined;
  const drawn = await new Promise<Blob | null>((resolve) =>
    canvas.toBlob(resolve, redrawing.type, redrawing.quality),
  );
  if (!drawn) throw new Error("The picture can't be drawn."); // too large for this browser
  return drawn;
}
