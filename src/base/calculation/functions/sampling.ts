import { Data } from "../../reference/Data";
import type { Value } from "../values";

type Row = Record<string, Value>;

/** Acceptance sampling by lot size, inspection level and acceptable quality level. */
export const samplingFunctions = {
  aql_samplesize_single(...given: Value[]): Value {
    const [lot, level, aql] = given;
    if (given.length === 3 && typeof aql !== "string" && typeof aql !== "number") return null;
    const row = samplingRow("single", lot, level, given.length === 3 ? aql : undefined);
    return row ? atMost(row.size, lot) : null;
  },

  aql_allowed_single(lot: Value, level: Value, aql: Value): Value {
    if (columnOf(aql) === "0") return 0;
    return acceptanceNumber(lot, level, aql);
  },

  /** The size of each of the two samples. */
  aql_samplesize_double(lot: Value, level: Value, aql: Value): Value {
    const row = samplingRow("double", lot, level, aql ?? null);
    if (!row) return null;
    if (!isSingle(row, aql)) return atMost(row.size, lot);
    return atMost(samplingRow("single", lot, level, aql)?.size ?? null, lot);
  },

  aql_allowed_double(lot: Value, level: Value, aql: Value, sample: Value): Value {
    const row = samplingRow("double", lot, level, aql ?? null);
    if (!row || typeof sample !== "number") return null;
    if (isSingle(row, aql)) return acceptanceNumber(lot, level, aql);
    return Number.parseInt(limitsOf(row, aql)[sample === 1 ? 0 : sample] ?? "", 10);
  },

  /** How many samples must be taken, by the defects found in the first. */
  aql_double_rounds(lot: Value, level: Value, aql: Value, defects: Value): Value {
    const row = samplingRow("double", lot, level, aql ?? null);
    if (!row || typeof defects !== "number") return null;
    if (isSingle(row, aql)) return 1;
    const [accepted, rejected] = limitsOf(row, aql).map(Number);
    return defects > accepted && defects < rejected ? 2 : 1;
  },
};

function acceptanceNumber(lot: Value, level: Value, aql: Value): Value {
  const row = samplingRow("single", lot, level, aql ?? null);
  return row ? row[columnOf(aql)!] : null;
}

/** The plan for the lot's code letter; with a quality level, the plan that the arrows in its column lead to. */
function samplingRow(kind: "single" | "double", lot: Value, level: Value, aql?: Value): Row | null {
  const rows: readonly Row[] = Data[`aql_sampling_${kind}`];
  const letter = codeLetter(lot, level);
  let position = rows.findIndex((row) => row.letter === letter);
  if (position < 0) return null;
  if (aql === undefined) return rows[position];

  const column = columnOf(aql);
  if (column === null || !Object.hasOwn(rows[position], column)) return null;
  while (rows[position]?.[column] === "<") position -= 1;
  while (rows[position]?.[column] === ">") position += 1;
  return rows[position] ?? null;
}

function codeLetter(lot: Value, level: Value): Value {
  if (typeof lot !== "number" || typeof level !== "string") return null;
  const letters: Row = { ...Data.aql_codeletters.findLast(({ from }) => from <= lot) };
  return letters[level.slice(level.lastIndexOf(" ") + 1)] ?? null;
}

/** The column of a quality level: a number names the column of equal value, 1 means "1.0". */
function columnOf(aql: Value): string | null {
  const level = Data.aql_pct.find(({ t }) => t === aql || (typeof aql === "number" && Number(t) === aql));
  return level?.t ?? null;
}

function isSingle(row: Row, aql: Value): boolean {
  return row[columnOf(aql)!] === "single";
}

function limitsOf(row: Row, aql: Value): string[] {
  return String(row[columnOf(aql)!]).split(" ");
}

function atMost(size: Value, lot: Value): Value {
  return typeof size === "number" && typeof lot === "number" ? Math.min(size, lot) : null;
}
