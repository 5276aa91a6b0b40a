import { type NumberMarks, parseNumber, plainNumber } from "./numberFormat";

export const plainMarks: NumberMarks = { decimal: ".", thousands: "" };

/** Which limit a number lies beyond, if any. */
export function limitError(
  value: unknown,
  limits: { minValue?: unknown; maxValue?: unknown },
): string | undefined {
  if (typeof value !== "number") return undefined;
  const [least, most] = [readLimit(limits.minValue), readLimit(limits.maxValue)];
  if (least !== undefined && value < least) return `At least ${plainNumber(least)}`;
  return most !== undefined && value > most ? `At most ${plainNumber(most)}` : undefined;
}

/** A limit that a rule of the template works out can be a text. */
export function readLimit(limit: unknown): number | undefined {
  return typeof limit === "string" ? parseNumber(limit, plainMarks) : ((limit as number | null) ?? undefined);
}
