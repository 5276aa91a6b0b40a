import { type Owner, runApart } from "../apart/runApart.ts";

/** So many lines share a transaction; other requests and a cancel get their turn in between. */
export const LINES_AT_ONCE = 25;
export const MOST_LINES = 100_000;
export const TOO_LARGE =
  "The file is too large: it may have 100,000 lines, 10,000 columns and a million cells.";

export interface Lines {
  header: unknown[];
  /** The lines below the header in serialized portions: all of them at once would take a while to read. */
  portions: Uint8Array[];
  /** What separates the cells of a CSV file. */
  delimiter?: string;
  /** What of the file is doubtful or was left out, for people. */
  notes?: string[];
  /** Why the file can't be read, for people. */
  refusal?: string;
}

/** A workbook's number of which the sheet shows only so many decimals. */
export interface RoundedCell {
  value: number;
  places: number;
}

/** The cells of a file, line by line. */
export interface Table extends Pick<Lines, "delimiter" | "notes"> {
  rows: unknown[][];
}

/** The cells of an uploaded file, read in another process: small files can unpack to enormous ones. */
export function readLines({ bytes, caller }: { bytes: Uint8Array; caller: Owner }): Promise<Lines> {
  const module = new URL("./parseFile.ts", import.meta.url);
  return runApart<Lines>({ module, input: bytes, owner: caller }).catch(() => ({
    header: [],
    portions: [],
    refusal: "The file can't be read: it takes too much memory or time.",
  }));
}
