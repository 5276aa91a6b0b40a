/** A block in one grid: all its values, or those from `start` up to `end`. */
export interface BlockPart {
  readonly block: string;
  readonly start: number;
  readonly end: number;
}

interface Blocks {
  readonly blocks: readonly string[];
  readonly sizeOf: (block: string) => number;
  /** The size of all blocks, unless they differ. */
  readonly commonSize: number | undefined;
  /** How many values of one block a grid shows at the most. */
  readonly limit: number;
  /** What a grid has for its blocks, in pixels. */
  readonly room: number;
  readonly widthOf: (size: number) => number;
}

/** Spreads blocks evenly over as many grids as they need: wide tables go on below, not to the side. */
export function layOutBlocks(all: Blocks): readonly (readonly BlockPart[])[] {
  const { blocks, sizeOf, limit, room, widthOf } = all;
  const grids: BlockPart[][] = [[]];
  const most = mostPerGrid(all);
  let free = room;
  const goOn = () => {
    grids.push([]);
    free = room;
  };

  for (const [place, block] of blocks.entries()) {
    const size = sizeOf(block);
    const started = grids[grids.length - 1].length;
    if (started > 0 && (free < widthOf(size) || started >= most)) goOn();

    const parts = cut(block, size, limit);
    for (const [index, part] of parts.entries()) {
      grids[grids.length - 1].push(part);
      free -= widthOf(part.end - part.start);
      const isLast = index === parts.length - 1 && place === blocks.length - 1;
      if (parts.length > 1 && !isLast) goOn();
    }
  }
  return grids;
}

function mostPerGrid({ blocks, commonSize, limit, room, widthOf }: Blocks): number {
  if (commonSize === undefined) return limit;
  const fitting = Math.max(1, Math.floor(room / widthOf(commonSize)));
  return Math.ceil(blocks.length / Math.ceil(blocks.length / fitting));
}

/** Parts of the same length; the last one takes what is left. */
function cut(block: string, size: number, limit: number): BlockPart[] {
  const count = Math.max(1, Math.ceil(size / limit));
  const length = Math.ceil(size / count);
  return Array.from({ length: count }, (_, part) => ({
    block,
    start: part * length,
    end: Math.min((part + 1) * length, size),
  }));
}
