import { compareStructural } from "mobx";
import { groupBy } from "../../../base/values/groupBy";

/** Where a sample stands in a chart, or the first one of several. */
export interface SamplePlace {
  readonly block: string;
  readonly index: number;
}

/** Where the samples of each cell of a matrix begin, in their order. */
export type CellPlaces = ReadonlyMap<string, SamplePlace>;

/**
 * Tells where each sample goes when cells have got other places; nothing when none has. A sample that its cell doesn't
 * count any more, or whose cell is gone, gives way to those of other cells.
 */
export function sampleMover(
  before: CellPlaces,
  after: CellPlaces,
): ((sample: SamplePlace) => SamplePlace | undefined) | undefined {
  const hasMoved = ([cell, place]: [string, SamplePlace]) =>
    after.has(cell) && !compareStructural(after.get(cell), place);
  if (![...before].some(hasMoved)) return undefined;

  const [cellBefore, cellAfter] = [cellFinder(before), cellFinder(after)];
  return (sample) => {
    const cell = cellBefore(sample);
    const [first, now] = cell ? [before.get(cell), after.get(cell)] : [];
    if (!first || !now) return cellAfter({ ...sample, index: Number.POSITIVE_INFINITY }) ? undefined : sample;
    const place = { block: now.block, index: now.index + sample.index - first.index };
    return cellAfter(place) === cell ? place : undefined;
  };
}

/** Finds the cell that a sample belongs to: the last one that begins before it. */
function cellFinder(places: CellPlaces): (sample: SamplePlace) => string | undefined {
  const cells = groupBy([...places], ([, { block }]) => block);
  return ({ block, index }) =>
    cells
      .get(block)
      ?.filter(([, first]) => first.index <= index)
      .at(-1)?.[0];
}
