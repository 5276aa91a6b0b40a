/** A text that is written as a number, as one; anything else as it is. */
export function asNumber(value: unknown): unknown {
  const isNumeric = typeof value === "string" && value.trim() !== "" && Number.isFinite(Number(value));
  return isNumeric ? Number(value) : value;
}
