import type { GridModel } from "../../../ui/grid/GridModel";
import { GridSurface } from "../../../ui/grid/GridSurface";
import type { BlockRow } from "./BlockRow";

type BlockGrid = GridModel<BlockRow>;

/** The grids of a table of blocks. There can be thousands: each is made when it is first needed. */
export class BlockSurface extends GridSurface<BlockRow> {
  readonly #made = new Map<number, BlockGrid>();
  #count = 0;

  /** @param update makes the grid of a place, or gives the one that is there the columns that it needs now */
  constructor(readonly update: (place: number, grid?: BlockGrid) => BlockGrid) {
    super();
  }

  /** There are so many places now. The first one always has its grid. */
  resize(count: number): void {
    this.#count = count;
    for (const [place, grid] of this.#made) {
      if (place < count) this.update(place, grid);
      else {
        grid.editing.reset();
        this.#made.delete(place);
      }
    }
    this.gridAt(0);
    this.#list();
  }

  gridAt(place: number): BlockGrid | undefined {
    if (place < 0 || place >= this.#count) return undefined;
    if (!this.#made.has(place)) {
      this.#made.set(place, this.update(place));
      this.#list();
    }
    return this.#made.get(place);
  }

  /** The grid of a place, if it has been made. */
  madeAt(place: number): BlockGrid | undefined {
    return this.grids.find((grid) => grid === this.#made.get(place));
  }

  override neighborOf(grid: BlockGrid, step: 1 | -1): BlockGrid | undefined {
    const [place] = [...this.#made].find(([, made]) => made === grid) ?? [];
    return place === undefined ? undefined : this.gridAt(place + step);
  }

  #list(): void {
    this.set([...this.#made].sort(([one], [other]) => one - other).map(([, grid]) => grid));
  }
}
