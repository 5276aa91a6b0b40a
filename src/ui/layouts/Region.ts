import { action, observable } from "mobx";
import { clamp } from "../../base/numbers/clamp";
import { viewState } from "../../base/page/viewState";

interface RegionSettings {
  /** Width or height in pixels, */
  size: number;
  min?: number;
  max?: number;
  collapsed?: boolean;
  /** Under this id, the device remembers the size. */
  stateId?: string;
}

interface RegionState {
  width: number;
  collapsed: boolean;
}

/** A part of a view whose size the user sets, or that he puts away. */
export class Region {
  readonly min: number;
  readonly max: number;
  readonly #stateId: string | undefined;
  @observable accessor size: number;
  @observable accessor collapsed: boolean;

  constructor({
    size,
    min = 48,
    max = Number.POSITIVE_INFINITY,
    collapsed = false,
    stateId,
  }: RegionSettings) {
    this.min = min;
    this.max = max;
    this.#stateId = stateId;
    const saved = stateId ? viewState.load<Partial<RegionState>>(stateId) : undefined;
    this.size = saved?.width ?? size;
    this.collapsed = saved?.collapsed ?? collapsed;
  }

  /** There may be less room than the region's own limit. */
  @action
  resize(size: number, room = Number.POSITIVE_INFINITY): void {
    this.size = Math.round(clamp(size, this.min, Math.min(this.max, room)));
  }

  @action
  toggle(collapsed = !this.collapsed): void {
    this.collapsed = collapsed;
    this.save();
  }

  save(): void {
    if (this.#stateId) viewState.save(this.#stateId, { width: this.size, collapsed: this.collapsed });
  }
}
