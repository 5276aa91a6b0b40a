import { action, compareStructural, computed, observable, observableRef } from "mobx";
import { clamp } from "../../../../base/numbers/clamp";
import { type Size, scale } from "../../../../base/numbers/scale";
import type { Pinch } from "../../../../ui/gestures/watchPress";

/** Where the picture lies on its stage, in pixels. */
export interface Place extends Size {
  left: number;
  top: number;
}

/** Fits a picture into the middle of its stage, and lets fingers enlarge and move it from there. */
export class PictureZoom {
  @observableRef accessor stage: Size = { width: 0, height: 0 };
  /** The picture slides to its place instead of following a finger. */
  @observable accessor isSettling = false;
  /** Where fingers have brought the picture; that holds as long as it would still fit in the same way. */
  @observableRef accessor #moved: { from: Place; to: Place } | undefined;
  #pinch: Pinch | undefined;

  /** @param size the picture's own size, only ever reduced to fit */
  constructor(
    readonly size: () => Size,
    readonly maxZoom: (fitted: Size) => number = () => Number.POSITIVE_INFINITY,
  ) {}

  @computed get fitted(): Place {
    const { width, height } = this.size();
    return this.#centered(scale(width, height, this.stage.width, this.stage.height));
  }

  get place(): Place {
    const { fitted } = this;
    return this.#moved && compareStructural(this.#moved.from, fitted) ? this.#moved.to : fitted;
  }

  /** How much larger the picture is than when it fits. */
  get scale(): number {
    return this.place.width / this.fitted.width;
  }

  @action reset(): void {
    this.#moved = undefined;
  }

  /** The point between the fingers stays there. The first sample only says where they are. */
  pinch(sample: Pinch): void {
    const before = this.#pinch;
    this.#pinch = sample;
    if (!before) return;
    const { place, fitted } = this;
    const largest = fitted.width * Math.max(1, this.maxZoom(fitted));
    const width = clamp(place.width * (sample.scale / before.scale), fitted.width, largest);
    const ratio = width / place.width;
    this.#moveTo({
      left: sample.x - (before.x - place.left) * ratio,
      top: sample.y - (before.y - place.top) * ratio,
      width,
      height: place.height * ratio,
    });
  }

  drag(byX: number, byY: number): void {
    const { left, top, width, height } = this.place;
    this.#moveTo({ left: left + byX, top: top + byY, width, height });
  }

  /** The fingers are gone: where the picture is smaller than its stage, it slides back to the middle. */
  @action settle(): void {
    this.#pinch = undefined;
    const { place, stage } = this;
    const centered = this.#centered(place);
    this.#moveTo({
      ...place,
      left: place.width <= stage.width ? centered.left : place.left,
      top: place.height <= stage.height ? centered.top : place.top,
    });
    this.isSettling = true;
  }

  /** The picture neither leaves its stage nor uncovers it. */
  @action #moveTo({ left, top, width, height }: Place): void {
    const { stage } = this;
    this.isSettling = false;
    const to = {
      left: within(stage.width, left, width),
      top: within(stage.height, top, height),
      width,
      height,
    };
    this.#moved = { from: this.fitted, to };
  }

  #centered({ width, height }: Size): Place {
    const { stage } = this;
    return {
      left: Math.round((stage.width - width) / 2),
      top: Math.round((stage.height - height) / 2),
      width,
      height,
    };
  }
}

function within(room: number, start: number, length: number): number {
  return clamp(start, Math.min(0, room - length), Math.max(0, room - length));
}
