import { action, observable } from "mobx";
import { clock, type Timer } from "../../../../base/dates/clock";
import type { Size } from "../../../../base/numbers/scale";
import { blobToDataURL } from "../../../../base/transfer/files";
import type { DrawingField } from "./DrawingField";
import { drawTool, eraseAt, type Point } from "./drawTool";

interface Stroke {
  tool: string;
  pointer: number;
  start: Point;
  last: Point;
  /** What was there before, for shapes that follow the pointer. */
  before?: HTMLCanvasElement;
}

/** Strokes that follow one another so fast are stored together. In milliseconds. */
const PAUSE = 300;
const LINE_WIDTH = 5;
/** Finer than this, nobody sees a difference on the page. */
const FINEST = 2;
const shapes = new Set(["rectangle", "ellipse", "arrow", "doubleArrow"]);

/**
 * The drawn layer of a drawing while its window is open. The canvas keeps its pixels however the window changes:
 * it is only shown larger or smaller.
 */
export class Sketch {
  /** The stored layer is there: it can be drawn on. */
  @observable accessor isReady = false;
  #canvas: HTMLCanvasElement | undefined;
  #size: Size = { width: 0, height: 0 };
  #stroke: Stroke | undefined;
  /** Where the canvas lies, and how many of its units a pixel of the page has. */
  #view = { left: 0, top: 0, unit: 1 };
  #timer: Timer | undefined;
  #isUnsaved = false;
  #isErased = false;
  /** Counts what was pressed, so that no layer is stored that a newer one will replace. */
  #presses = 0;
  #loads = 0;

  constructor(readonly field: DrawingField) {}

  /** Draws on a canvas from now on, which is shown in this size. It begins with the layer that the field has. */
  @action async start(canvas: HTMLCanvasElement, size: Size): Promise<void> {
    this.#forget();
    this.isReady = false;
    this.#loads += 1;
    const load = this.#loads;
    const { canvasSrc } = this.field;
    const layer = canvasSrc ? await loadLayer(canvasSrc) : undefined;
    // A layer that can't be read now must not be replaced by a new one without it.
    if (load === this.#loads && (layer || !canvasSrc)) this.#take(canvas, size, layer);
  }

  /** Takes no more strokes; what is drawn goes to the field. */
  end(): void {
    this.flush();
    this.#loads += 1;
    this.#canvas = undefined;
  }

  press(event: PointerEvent): void {
    const { tool, color } = this.field;
    const context = this.#context;
    if (!context || !this.isReady || this.#stroke || event.button !== 0 || tool === "note") return;
    clock.clearTimeout(this.#timer);
    this.#presses += 1;
    this.#look();
    const start = this.#pointOf(event);
    const before = shapes.has(tool) ? copyOf(context.canvas) : undefined;
    this.#stroke = { tool, pointer: event.pointerId, start, last: start, before };
    Object.assign(context, {
      lineCap: "round",
      lineJoin: "round",
      lineWidth: LINE_WIDTH,
      strokeStyle: color,
      fillStyle: color,
    });
    if (tool === "eraser") {
      eraseAt(context, start);
      this.#isErased = this.#isUnsaved = true;
    }
  }

  move(event: PointerEvent): void {
    const stroke = this.#stroke;
    const context = this.#context;
    if (!stroke || !context || event.pointerId !== stroke.pointer) return;
    this.#isUnsaved = true;
    if (stroke.before) {
      this.#draw(context, stroke.before);
      drawTool(context, stroke.tool, { ...stroke, now: this.#pointOf(event) });
      return;
    }
    for (const step of stepsOf(event)) {
      const now = this.#pointOf(step);
      drawTool(context, stroke.tool, { ...stroke, now });
      stroke.last = now;
    }
  }

  release({ pointerId }: PointerEvent): void {
    if (pointerId !== this.#stroke?.pointer) return;
    this.#stroke = undefined;
    if (this.#isUnsaved) this.#timer = clock.setTimeout(() => void this.#store(), PAUSE);
  }

  /** Hands what was drawn to the field at once. */
  flush(): void {
    clock.clearTimeout(this.#timer);
    if (this.#canvas && this.#isUnsaved) this.#hand(this.#canvas, this.#canvas.toDataURL("image/png"));
  }

  wipe(): void {
    this.#forget();
    if (this.#context) this.#draw(this.#context);
  }

  get #context(): CanvasRenderingContext2D | null | undefined {
    return this.#canvas?.getContext("2d");
  }

  /** As `flush`, but the next stroke needn't wait for it. */
  async #store(): Promise<void> {
    const canvas = this.#canvas;
    const presses = this.#presses;
    if (!canvas) return;
    const picture = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve));
    const layer = picture && (await blobToDataURL(picture));
    if (layer && this.#isUnsaved && presses === this.#presses) this.#hand(canvas, layer);
  }

  #hand(canvas: HTMLCanvasElement, layer: string): void {
    this.#isUnsaved = false;
    // What was erased away counts as never drawn.
    if (this.#isErased && isBlank(canvas)) this.field.clearSrc("canvasSrc");
    else this.field.takeLayer(layer, canvas);
  }

  @action #take(canvas: HTMLCanvasElement, size: Size, layer?: HTMLImageElement): void {
    const density = Math.min(globalThis.devicePixelRatio || 1, FINEST);
    this.#canvas = canvas;
    this.#size = size;
    canvas.width = Math.round(size.width * density);
    canvas.height = Math.round(size.height * density);
    const context = this.#context;
    context?.scale(canvas.width / size.width, canvas.height / size.height);
    if (context && layer) this.#draw(context, layer);
    this.isReady = true;
  }

  #forget(): void {
    clock.clearTimeout(this.#timer);
    this.#stroke = undefined;
    this.#isUnsaved = this.#isErased = false;
  }

  /** Replaces all that is there. */
  #draw(context: CanvasRenderingContext2D, picture?: CanvasImageSource): void {
    const { width, height } = this.#size;
    context.clearRect(0, 0, width, height);
    if (picture) context.drawImage(picture, 0, 0, width, height);
  }

  #look(): void {
    const { left, top, width } = this.#canvas!.getBoundingClientRect();
    this.#view = { left, top, unit: this.#size.width / width };
  }

  #pointOf({ clientX, clientY }: PointerEvent): Point {
    const { left, top, unit } = this.#view;
    return { x: (clientX - left) * unit, y: (clientY - top) * unit };
  }
}

async function loadLayer(address: string): Promise<HTMLImageElement | undefined> {
  const image = new Image();
  image.crossOrigin = "anonymous"; // else what is drawn on it couldn't be read again
  image.src = address;
  return image.decode().then(
    () => image,
    () => undefined,
  );
}

/** Everywhere that a fast pointer has been since the last event. */
function stepsOf(event: PointerEvent): readonly PointerEvent[] {
  const steps = event.getCoalescedEvents?.() ?? [];
  return steps.length > 0 ? steps : [event];
}

function copyOf(canvas: HTMLCanvasElement): HTMLCanvasElement {
  const copy = document.createElement("canvas");
  copy.width = canvas.width;
  copy.height = canvas.height;
  copy.getContext("2d")?.drawImage(canvas, 0, 0);
  return copy;
}

function isBlank(canvas: HTMLCanvasElement): boolean {
  const pixels = canvas.getContext("2d")!.getImageData(0, 0, canvas.width, canvas.height).data;
  return !new Uint32Array(pixels.buffer).some((pixel) => pixel !== 0);
}
