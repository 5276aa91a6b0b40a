import { plus, sumOf, times } from "../numbers/decimals";
import { nameEntries } from "../templates/nameEntries";
import type { StoredRow } from "./readRows";

/** What a size chart's settings say of its tolerances. */
interface Tolerances {
  /** What is entered is measured, and not how far it is off. */
  absoluteValues?: unknown;
  /** How many times the tolerance a value may be off. */
  outTolFactor?: unknown;
  /** The upper one counts for both directions. */
  singleTolerance?: unknown;
}

/** Whether a value is farther off than its point's tolerance. Where there is no tolerance, nothing is. */
export function isOutOfTolerance(
  value: unknown,
  spec: unknown,
  { lowTol, uppTol }: { lowTol?: unknown; uppTol?: unknown },
  { absoluteValues, outTolFactor, singleTolerance }: Tolerances,
): boolean {
  if (typeof value !== "number") return false;
  const off = absoluteValues && typeof spec === "number" ? plus(value, -spec) : value;
  const tolerance = off < 0 && !singleTolerance ? lowTol : uppTol;
  return typeof tolerance === "number" && Math.abs(off) > times(tolerance, Number(outTolFactor ?? 1));
}

/** Counts the samples in a chart's stored rows that are out of tolerance at any point. */
export function countDefects(stored: readonly StoredRow[], tolerances: Tolerances): number {
  const defective = new Set<string>();
  const rows = Array.from(stored, (row) => row ?? {});
  for (const { row, entries } of nameEntries(rows, "sizes")?.rows ?? [])
    for (const [name, { spec, measurements }] of entries)
      for (const [index, sample] of Array.isArray(measurements) ? measurements.entries() : [])
        if (isOutOfTolerance(sample?._, spec, row, tolerances)) defective.add(JSON.stringify([name, index]));
  return defective.size;
}

/**
 * Counts a chart's samples, also those without a value yet. All sizes have as many, unless a matrix asks for them.
 * @param before what the chart has counted so far: its user may have chosen it
 * @param planned how many the matrix asks for
 */
export function countSamples(
  stored: readonly StoredRow[],
  { blockSize, blockSizeAdjust }: { blockSize?: unknown; blockSizeAdjust?: unknown },
  before: unknown,
  planned: number,
): number {
  const sizes = new Map<string, number>();
  const rows = Array.from(stored, (row) => row ?? {});
  for (const { entries } of nameEntries(rows, "sizes")?.rows ?? [])
    for (const [name, { measurements }] of entries)
      sizes.set(name, Math.max(sizes.get(name) ?? 0, Array.isArray(measurements) ? measurements.length : 0));
  const measured = [...sizes.values()];
  if (planned) return Math.max(planned, sumOf(measured));
  const isChosen = blockSizeAdjust && typeof before === "number" && before > 0;
  const wanted = isChosen ? Math.ceil(before / Math.max(1, sizes.size)) : Number(blockSize ?? 3);
  return sizes.size * Math.max(wanted, ...measured);
}
